import { randomUUID } from 'node:crypto';
import { dirname } from 'node:path';
import { type pki, ServiceCircuitBreaker } from '../../../platform/crypto';
import { isPast } from '../../shared/text/isPast';
import type { ProcessFileRequest } from '../../types/batches';
import type { FileInfo } from '../../types/fileInfo';
import { expectUnchanged, getFileInfo, makeTempSubfolder } from '../files';
import { certStore } from '../singletons';

/** What holds for all files of a batch. */
export interface Batch {
  readonly sign: boolean;
  readonly archiving: boolean;
  readonly encrypt: boolean;
  readonly signer?: pki.Certificate;
  /** Whoever begins with a certificate that has expired was asked about it. */
  readonly hasSignerExpired: boolean;
  readonly recipients: readonly pki.Certificate[];
  /** Takes what is made on the way. */
  readonly tmpDir: string;
  /** Empty: the results lie beside each source. */
  readonly selectedPath: string;
  /** Where the batch's own results go. */
  readonly folder: string;
  /** Empty: no copies. */
  readonly pathCopy: string;
  readonly isDeleting: boolean;
  /** Documents that are deleted with their detached signatures; any other document is deleted only by its own request. */
  readonly signedDocuments: ReadonlySet<string>;
  /** What signing makes of a file goes into an archive of its own. */
  readonly isEachArchived: boolean;
  /** The signature is not all that is wanted: something is made of it in turn. */
  readonly hasSteps: boolean;
  /** Each document is encrypted in one archive with its signature. */
  readonly isDetachedSignAndEncrypt: boolean;
  /** The power of attorney and its signatures. */
  readonly powersOfAttorney: readonly FileInfo[];
  readonly services: ServiceCircuitBreaker;
  readonly settings: ProcessFileRequest;
}

const ATTORNEY_CHANGED = 'Доверенность изменилась после проверки. Проверьте её и запустите операцию ещё раз';

/** Each document of the batch says why it has failed: it must not seem to be missing itself. */
const readAttorney = (path: string): Promise<FileInfo> =>
  getFileInfo(path).catch(() => {
    throw new Error(`Нет доступа к файлу доверенности: ${path}`);
  });

/** Fails when anything is missing that some file will need: then nothing is written at all. */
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
    // A missing certificate ends the batch: otherwise fewer people than chosen could read the files.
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
