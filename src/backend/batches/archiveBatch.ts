import { resolve } from 'node:path';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo } from '../../types/processing';
import { encryptFile } from '../crypto/encryptFile';
import { copyWithSignatures, getFileInfo } from '../files';
import { report } from '../report';
import type { Batch } from './Batch';
import { archiveSignedDocuments } from './archiveSignedDocuments';
import { journalStep, withResultFolderCheck, stepOf } from './steps';

interface BatchArchive {
  /** The created archives: plain, encrypted, and a copy in `pathCopy`, depending on the settings of the batch. */
  readonly archives: readonly ResultFileInfo[];
  readonly errors: readonly ErrorMsg[];
  /** Whether the archive was created, and also encrypted if the batch encrypts. */
  readonly isMade: boolean;
  /** The plain archive, if only the encrypted one is wanted. */
  readonly toDelete: readonly string[];
}

export const NO_ARCHIVE: BatchArchive = { archives: [], errors: [], isMade: false, toDelete: [] };

interface ToArchive {
  /** Maps each file to the path that it would have beside its source. Its name in the archive is derived from that path. */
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
      // After the user has stopped the batch, errors are expected and not reported.
      if (!stop?.aborted) errors.push(report(error, stepOf(operation, title)));
      return undefined;
    }
  };

  const folder = batch.encrypt ? batch.tmpDir : batch.folder;
  // The power of attorney is left out if each file has an archive of its own, which already contains it. The `Set` removes
  // duplicates, because the power of attorney may be one of the files, too.
  const attorney = batch.isEachArchived ? [] : batch.powersOfAttorney.map(({ path }) => path);
  const paths = [...new Set([...attorney, ...files.keys()])];
  const plain = await attempt('Архивирование', 'Не удалось выполнить архивирование', () =>
    archiveSignedDocuments(paths, [...(batch.sign ? originals : []), ...batch.powersOfAttorney], folder, {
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
  // `isMade` is false if the archive could not be encrypted. The plain archive must not be copied in its place.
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
