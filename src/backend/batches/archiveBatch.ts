import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import { encryptFile } from '../crypto/encryptFile';
import { copyFilePromise, getFileInfo } from '../files';
import { reporting } from '../report';
import type { Batch } from './Batch';
import { archiveAsSigned } from './originals';
import { journalStep, stepOf } from './steps';

interface BatchArchive {
  /** The archive in its forms: plain, encrypted, copied. */
  readonly archives: readonly FileInfo[];
  readonly errors: readonly ErrorMsg[];
  readonly isMade: boolean;
  /** The plain archive when only the encrypted one is wanted. */
  readonly toDelete: readonly string[];
}

export const NO_ARCHIVE: BatchArchive = { archives: [], errors: [], isMade: false, toDelete: [] };

/** Gathers the results of all files in one archive, encrypts and copies it. Never fails. */
export async function archiveBatch(
  batch: Batch,
  files: readonly string[],
  originals: readonly FileInfo[],
): Promise<BatchArchive> {
  const archives: FileInfo[] = [];
  const errors: ErrorMsg[] = [];
  const attempt = async (operation: string, title: string, make: () => Promise<string>) => {
    try {
      return await reporting(stepOf(operation, title), async () => getFileInfo(await make()));
    } catch (error) {
      errors.push(error as ErrorMsg);
      return undefined;
    }
  };

  const folder = (batch.encrypt && batch.tmpDir) || batch.folder;
  // A document may belong to several signatures, and each file's own archive has the power of attorney in it.
  const attorney = batch.isEachArchived ? [] : batch.powersOfAttorney.map(({ path }) => path);
  const plain = await attempt('Архивирование', 'Не удалось выполнить архивирование', () =>
    archiveAsSigned([...new Set([...attorney, ...files])], batch.sign ? originals : [], folder),
  );
  if (!plain) return { ...NO_ARCHIVE, errors };
  if (!batch.isDeleting) archives.push(plain);
  journalStep({ operation: 'Архивирование', title: plain.path });

  const encrypted =
    batch.encrypt &&
    (await attempt('Шифрование', `Не удалось зашифровать файл ${plain.path}`, () =>
      encrypt(batch, plain.path),
    ));
  if (encrypted) {
    archives.push(encrypted);
    journalStep({ operation: 'Шифрование', title: encrypted.path });
  }
  if (batch.pathCopy) {
    const { path } = encrypted || plain;
    const title = `Не удалось скопировать файл ${path}`;
    const copy = await attempt('Копирование', title, () => copyFilePromise(path, batch.pathCopy));
    if (copy) archives.push(copy);
  }
  return { archives, errors, isMade: true, toDelete: batch.isDeleting ? [plain.path] : [] };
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
