import { randomUUID } from 'node:crypto';
import type { Dirent } from 'node:fs';
import { mkdir, readdir, rm, utimes } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { ONE_HOUR } from '../../constants';
import { isFreeOrOwn } from '../../constants/ownTempDir';
import { DEFAULT_ATTACHMENTS_DIR, TEMP_DIR } from '../../constants/paths';
import { cleanFileName } from './plainNames';

/** Prefix of temporary folders for attachments that the user opens or adds to a tab. */
export const MAIL_TEMP_DIRS = `${TEMP_DIR}Mail-`;

const PASSING_FOLDERS = [TEMP_DIR + sep, DEFAULT_ATTACHMENTS_DIR + sep, MAIL_TEMP_DIRS];

/** Whether the file is temporary or a stored attachment of a letter. The program deletes both without asking. */
export const isInTempFolder = (path: string): boolean =>
  PASSING_FOLDERS.some((folder) => resolve(path).startsWith(folder));

/**
 * Returns the path of a temporary folder for one operation. Throws if `name` is no valid file name, because it may come from a
 * web service.
 */
export function tempSubfolder(name: string): string {
  if (name === '' || cleanFileName(name) !== name) throw new Error(`Недопустимое имя папки: ${name}`);
  return join(TEMP_DIR, name);
}

export async function makeTempSubfolder(name: string): Promise<string> {
  const folder = tempSubfolder(name);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return folder;
}

const AT_ONCE = 200;

/**
 * Deletes the files in batches. `rm` would start all deletions at once, and tens of thousands of them would block other requests.
 */
async function removeFolder(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const remove = (entry: Dirent): Promise<void> => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? removeFolder(path) : rm(path, { force: true });
  };
  for (let start = 0; start < entries.length; start += AT_ONCE)
    await Promise.allSettled(entries.slice(start, start + AT_ONCE).map(remove));
  // Throws an error for anything that could not be deleted above.
  await rm(folder, { recursive: true, force: true });
}

export const removeTempSubfolder = async (name: string): Promise<void> => removeFolder(tempSubfolder(name));

/** Runs `work` with a new temporary folder, which is deleted afterwards, even if `work` fails. */
export async function inTempSubfolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const name = `${process.pid}-${randomUUID()}`;
  try {
    return await work(await makeTempSubfolder(name));
  } finally {
    // Not an error for the caller: the next start deletes the folder.
    await removeTempSubfolder(name).catch((error: unknown) => console.error(error));
  }
}

/** Deletes the temporary folders of a process that has crashed. They may contain decrypted letters. */
export async function removeTempSubfoldersOf(pid: number): Promise<void> {
  const names = await readdir(TEMP_DIR).catch(() => []);
  await Promise.all(names.filter((name) => name.startsWith(`${pid}-`)).map(removeTempSubfolder));
}

/** Deletes copies of attachments, including those of encrypted letters. */
async function removeMailTempDirs(): Promise<void> {
  const [shared, start] = [dirname(MAIL_TEMP_DIRS), basename(MAIL_TEMP_DIRS)];
  const names = await readdir(shared).catch(() => []);
  const own = names.filter((name) => name.startsWith(start)).map((name) => join(shared, name));
  // A file that another program has open is deleted next time.
  await Promise.allSettled(
    own.filter(isFreeOrOwn).map((folder) => rm(folder, { recursive: true, force: true })),
  );
}

/**
 * Deletes temporary files that a crash has left behind. Only for the main process, after `claimInstance` has reserved the data
 * folder.
 */
export async function emptyTempDir(): Promise<void> {
  await removeMailTempDirs();
  if (!isFreeOrOwn(TEMP_DIR)) return;
  const names = await readdir(TEMP_DIR).catch(() => []);
  await Promise.allSettled(names.map((name) => rm(join(TEMP_DIR, name), { recursive: true, force: true })));
}

/**
 * Touches the temp folder every hour, because the system deletes temp folders that are unused for days. Another user could then
 * create a folder with the same name, and nothing could be decrypted until the next start.
 */
export function keepTempDirAlive(): void {
  const touch = (): void => void utimes(TEMP_DIR, new Date(), new Date()).catch(() => {});
  touch();
  setInterval(touch, ONE_HOUR).unref();
}

/**
 * Deletes all temporary folders. Call this after all drafts are saved, because files attached to them may be in these folders.
 */
export async function removeTempDir(): Promise<void> {
  await removeMailTempDirs();
  if (isFreeOrOwn(TEMP_DIR)) await rm(TEMP_DIR, { recursive: true, force: true });
}
