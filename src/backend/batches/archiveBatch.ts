import { resolve } from 'node:path';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo } from '../../types/processing';
import { encryptFile } from '../crypto/encryptFile';
import { copyWithSignatures, getFileInfo } from '../files';
import { report } from '../report';
import type { Batch } from './Batch';
import { archiveAsSigned } from './originals';
import { journalStep, withResultFolderCheck, stepOf } from './steps';

interface BatchArchive {
  /** The plain, the encrypted and the copied archive, as far as they are wanted. */
  readonly archives: readonly ResultFileInfo[];
  readonly errors: readonly ErrorMsg[];
  /** Whether the archive was created, and also encrypted if the batch encrypts. */
  readonly isMade: boolean;
  /** The plain archive, if only the encrypted one is wanted. */
  readonly toDelete: readonly string[];
}

export const NO_ARCHIVE: BatchArchive = { archives: [], errors: [], isMade: false, toDelete: [] };

interface ToArchive {
  /** Maps each file to a path that determines its name in the archive, see `resolveFileNames`. */
  readonly files: ReadonlyMap<string, string>;
  /** State of the user's own files when they were signed, to detect later changes. */
  readonly originals: readonly FileInfo[];
  readonly stop?: AbortSignal;
}

/** Packs the results of all files into one archive, then encrypts and copies it as required. Never rejects. */
export async function archiveBatch(
  batch: Batch,
  { files, originals, stop }: ToArchive,
): Promise<BatchArchive> {
  const errors: ErrorMsg[] = [];
  const attempt = async (operation: string, title: string, make: () => Promise<string>) => {
    try {
      return await getFileInfo(await withResultFolderCheck(batch, make));
    } catch (error) {
      // An error after the user has stopped the batch is not reported.
      if (!stop?.aborted) errors.push(report(error, stepOf(operation, title)));
      return undefined;
    }
  };

  const folder = batch.encrypt ? batch.tmpDir : batch.folder;
  // The power of attorney is left out if each file has an archive of its own, which already contains it. The `Set` removes
  // duplicates, because a document may belong to several signatures.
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
  // If the archive is to be encrypted, only the encrypted one may be copied.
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
