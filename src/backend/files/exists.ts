import { access, constants, lstat, opendir, stat } from 'node:fs/promises';
import { SIGNATURE_EXTENSIONS } from '../../shared/files/extensions';
import { isUnfinished } from '../../../platform/crypto/cms/unfinishedFile';
import { failure, messageOf } from '../failure';

const canReach = (path: string, mode: number) =>
  access(path, mode).then(
    () => true,
    () => false,
  );

/** False on any failure to reach the path: use the error itself where "not there" must be told from "away". */
export const isFileExists = (path: string): Promise<boolean> => canReach(path, constants.F_OK);

export const isFileExistsAndReadable = (path: string): Promise<boolean> => canReach(path, constants.R_OK);

/** Whether a failure says that there is nothing at the path. */
export const isGone = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code!);

/** Whether a name stands for anything, be it a link that leads nowhere. */
export const isTaken = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

/** The signatures that are checked against the document of this path: another one there would make them look broken. */
export async function signaturesBeside(path: string): Promise<string[]> {
  const signatures = SIGNATURE_EXTENSIONS.map((extension) => path + extension);
  const areThere = await Promise.all(signatures.map(isTaken));
  return signatures.filter((_, index) => areThere[index]);
}

export const hasSignatureBeside = async (path: string): Promise<boolean> =>
  (await signaturesBeside(path)).length > 0;

/** Files that have no names yet do not count. False also for what cannot be read. */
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
