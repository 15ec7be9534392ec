import { access, constants, lstat, opendir, stat } from 'node:fs/promises';
import { SIGNATURE_EXTENSIONS } from '../../shared/files/extensions';
import { isUnfinished } from '../../../platform/crypto/cms/partialFilePath';
import { failure, messageOf } from '../failure';

const canReach = (path: string, mode: number) =>
  access(path, mode).then(
    () => true,
    () => false,
  );

/**
 * Also returns false if the path cannot be accessed, for example on a disconnected drive. To tell the difference, call `stat` and
 * pass its error to `isNotFoundError`.
 */
export const isFileExists = (path: string): Promise<boolean> => canReach(path, constants.F_OK);

export const isFileExistsAndReadable = (path: string): Promise<boolean> => canReach(path, constants.R_OK);

export const isNotFoundError = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code!);

/** Whether a file name is taken, even by a broken link. */
export const isTaken = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

/**
 * Returns the existing files that count as detached signatures of a document at this path, such as "договор.pdf.sig" for
 * "договор.pdf". If another document were saved under this path, they would seem broken.
 */
export async function signaturesBeside(path: string): Promise<string[]> {
  const signatures = SIGNATURE_EXTENSIONS.map((extension) => path + extension);
  const areThere = await Promise.all(signatures.map(isTaken));
  return signatures.filter((_, index) => areThere[index]);
}

export const hasSignatureBeside = async (path: string): Promise<boolean> =>
  (await signaturesBeside(path)).length > 0;

/** Ignores files that are still being written. Returns false if the folder cannot be read. */
export async function isEmptyFolder(path: string): Promise<boolean> {
  try {
    for await (const { name } of await opendir(path)) if (!isUnfinished(name)) return false;
    return true;
  } catch {
    return false;
  }
}

export async function isDirectory(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isDirectory();
  } catch (cause) {
    const text = `isDirectory: ${messageOf(cause)}`;
    throw failure({ ...(cause as object), title: `Не удалось открыть файл ${path}`, text });
  }
}
