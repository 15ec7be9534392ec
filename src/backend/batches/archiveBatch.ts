import { resolve } from 'node:path';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo } from '../../types/processing';
import { encryptFile } from '../crypto/encryptFile';
import { copyWithSignatures, getFileInfo } from '../files';
import { report } from '../report';
import type { Batch } from './Batch';
import { archiveAsSigned } from './originals';
import { journalStep, saving, stepOf } from './steps';

interface BatchArchive {
  /** The archive in its forms: plain, encrypted, copied. */
  readonly archives: readonly ResultFileInfo[];
  readonly errors: readonly ErrorMsg[];
  /** In the form that was asked for: a web service gets the last one. */
  readonly isMade: boolean;
  /** The plain archive when only the encrypted one is wanted. */
  readonly toDelete: readonly string[];
}

export const NO_ARCHIVE: BatchArchive = { archives: [], errors: [], isMade: false, toDelete: [] };

interface ToArchive {
  /** Each with the place that tells its name and what belongs to it. */
  readonly files: ReadonlyMap<string, string>;
  /** The user's own files among them, as they were signed. */
  readonly originals: readonly FileInfo[];
  readonly stop?: AbortSignal;
}

/** Gathers the results of all files in one archive, encrypts and copies it. Never fails. */
export async function archiveBatch(
  batch: Batch,
  { files, originals, stop }: ToArchive,
): Promise<BatchArchive> {
  const errors: ErrorMsg[] = [];
  const attempt = async (operation: string, title: string, make: () => Promise<string>) => {
    try {
      return await getFileInfo(await saving(batch, make));
    } catch (error) {
      // The user has stopped the batch: that is no failure to report.
      if (!stop?.aborted) errors.push(report(error, stepOf(operation, title)));
      return undefined;
    }
  };

  const folder = batch.encrypt ? batch.tmpDir : batch.folder;
  // A document may belong to several signatures, and each file's own archive has the power of attorney in it.
  const attorney = batch.isEachArchived ? [] : batch.powersOfAttorney.map(({ path }) => path);
  const paths = [...new Set([...attorney, ...files.keys()])];
  const plain = await attempt('Архивирование', 'Не удалось выполнить архивирование', () =>
    archiveAsSigned(paths, [...(batch.sign ? originals : []), ...batch.powersOfAttorney], folder, {
      placeOf: (path) => files.get(path) ?? path,
      stop,
    }),
  );
  if (!plain) return { ...NO_ARCHIVE, errors };
  journalStep({ operation: 'Архивирование', title: plain.path });

  const encrypted =
    batch.encrypt &&
    (await attempt('Шифрование', `Не удалось зашифровать файл ${plain.path}`, () =>
      encrypt(batch, plain.path),
    ));
  if (encrypted) journalStep({ operation: 'Шифрование', title: encrypted.path });
  const isMade = !batch.encrypt || encrypted !== undefined;
  const isPlainUnwanted = batch.isDeleting && isMade;
  const archives: (ResultFileInfo | undefined)[] = [
    isPlainUnwanted ? undefined : plain,
    encrypted || undefined,
  ];
  // Whoever wants the archive encrypted wants no readable one anywhere.
  if (batch.pathCopy && resolve(batch.pathCopy) !== resolve(batch.folder) && isMade && !stop?.aborted) {
    const { path } = encrypted || plain;
    const title = `Не удалось скопировать файл ${path}`;
    const copy = async () => (await copyWithSignatures([path], batch.pathCopy, (own) => own))[0]!;
    const copied = await attempt('Копирование', title, copy);
    archives.push(copied && { ...copied, isCopy: true });
  }
  return {
    archives: archives.filter((archive) => archive !== undefined),
    errors,
    isMade,
    toDelete: isPlainUnwanted ? [plain.path] : [],
  };
}

async function encrypt(batch: Batch, filePath: string): Promise<string> {
  const { files } = await encryptFile({
    certPkiObjects: batch.recipients,
    filePath,
    selectedPath: batch.folder,
    encryptParams: batch.settings.encryptParams,
    deleteSourceFiles: batch.isDeleting,
    signOperation: false,
  });
  return files[0]!.path;
}
