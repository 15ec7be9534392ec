import { randomUUID } from 'node:crypto';
import { dirname } from 'node:path';
import { type pki, ServiceCircuitBreaker } from '../../../platform/crypto';
import { isPast } from '../../shared/text/isPast';
import type { ProcessFileRequest } from '../../types/batches';
import type { FileInfo } from '../../types/fileInfo';
import { expectUnchanged, getFileInfo, makeTempSubfolder } from '../files';
import { certStore } from '../singletons';

/** Settings and objects that all files of a batch share. */
export interface Batch {
  readonly sign: boolean;
  readonly archiving: boolean;
  readonly encrypt: boolean;
  readonly signer?: pki.Certificate;
  /** The signer's certificate had expired before the batch started. The user has confirmed that, so it is no error. */
  readonly hasSignerExpired: boolean;
  readonly recipients: readonly pki.Certificate[];
  /** Folder for intermediate files. */
  readonly tmpDir: string;
  /** If empty, each result is saved beside its source file. */
  readonly selectedPath: string;
  /** Folder for results of the whole batch, such as its archive. */
  readonly folder: string;
  /** Folder for additional copies of the results. If empty, no copies are made. */
  readonly pathCopy: string;
  readonly isDeleting: boolean;
  /**
   * Documents that are not signed themselves, because the new signature is added to their detached signature files. If the batch
   * deletes its source files, it deletes these documents too. Documents of other signature files are kept.
   */
  readonly signedDocuments: ReadonlySet<string>;
  /** Each signed file is packed into an archive of its own, together with its signature. */
  readonly isEachArchived: boolean;
  /** Signing is followed by archiving or encryption, which need a folder for intermediate files. */
  readonly hasSteps: boolean;
  /**
   * Detached signatures are encrypted together with their documents: each pair in an archive of its own, or with `archiving`, all
   * in one.
   */
  readonly isDetachedSignAndEncrypt: boolean;
  /** The power of attorney and its signatures. */
  readonly powersOfAttorney: readonly FileInfo[];
  readonly services: ServiceCircuitBreaker;
  readonly settings: ProcessFileRequest;
}

const ATTORNEY_CHANGED = 'Доверенность изменилась после проверки. Проверьте её и запустите операцию ещё раз';

/** The error is shown for each document of the batch, so it must name the power of attorney as the missing file. */
const readAttorney = (path: string): Promise<FileInfo> =>
  getFileInfo(path).catch(() => {
    throw new Error(`Нет доступа к файлу доверенности: ${path}`);
  });

/** Collects what all files of the batch need. If anything is missing, throws before any result is written. */
export async function openBatch(settings: ProcessFileRequest, stop?: AbortSignal): Promise<Batch> {
  const { processOperations, signCert, encryptCerts = [], tmpDirName, selectedPath = '' } = settings;
  const { sign = false, archiving = false, encrypt = false } = processOperations;
  if (sign && !signCert) throw new Error('Не выбран сертификат подписи');
  if (encrypt && encryptCerts.length === 0) throw new Error('Не выбраны получатели');
  for (const checked of sign || archiving ? (settings.checkedMCHD ?? []) : []) {
    await expectUnchanged(checked, ATTORNEY_CHANGED);
  }
  const signer = sign ? certStore.getCertificate(signCert!) : undefined;
  const isEachArchived = sign && settings.separateArchivesForSignResults === true;
  const attorney = [settings.pathToMCHD, ...(settings.pathsToMCHDSigns ?? [])].filter((path) => !!path);
  return {
    sign,
    archiving,
    encrypt,
    signer,
    hasSignerExpired: signer !== undefined && isPast(signer.notAfter),
    // Throws if a certificate is missing. Otherwise, not all chosen recipients could read the files.
    recipients: encrypt ? encryptCerts.map((item) => certStore.getCertificate(item)) : [],
    tmpDir: await makeTempSubfolder(tmpDirName || randomUUID()),
    selectedPath,
    folder: selectedPath || dirname(settings.filePath),
    pathCopy: settings.pathCopy ?? '',
    isDeleting: encrypt && settings.deleteSourceFiles === true,
    signedDocuments: new Set(settings.signedDocuments),
    isEachArchived,
    hasSteps: sign && (archiving || encrypt || isEachArchived),
    isDetachedSignAndEncrypt: sign && encrypt && settings.signParams.signType === 'detached',
    powersOfAttorney: await Promise.all(
      (sign || archiving ? attorney : []).map((path) => readAttorney(path!)),
    ),
    services: new ServiceCircuitBreaker(stop),
    settings,
  };
}

export const isResultAnArchive = (batch: Batch): boolean =>
  batch.archiving || batch.isEachArchived || batch.isDetachedSignAndEncrypt;
