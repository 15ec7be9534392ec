import { randomUUID } from 'node:crypto';
import type { Dirent } from 'node:fs';
import { mkdir, readdir, rm, utimes } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { ONE_HOUR } from '../../constants';
import { isFreeOrOwn } from '../../constants/ownTempDir';
import { DEFAULT_ATTACHMENTS_DIR, TEMP_DIR } from '../../constants/paths';
import { cleanFileName } from './plainNames';

/** The beginning of the folders for attachments that are opened, or go into a tab. Another edition has others. */
export const MAIL_TEMP_DIRS = `${TEMP_DIR}Mail-`;

const PASSING_FOLDERS = [TEMP_DIR + sep, DEFAULT_ATTACHMENTS_DIR + sep, MAIL_TEMP_DIRS];

/** Whether a file lies where it will vanish, and all beside it, without the user's doing. */
export const isInTempFolder = (path: string): boolean =>
  PASSING_FOLDERS.some((folder) => resolve(path).startsWith(folder));

/** The path of one operation's own folder; the name may come from a web service and must be a plain one. */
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

/** `rm` begins with all files at once: while tens of thousands go that were in an archive, nobody else would get an answer. */
async function removeFolder(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const remove = (entry: Dirent): Promise<void> => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? removeFolder(path) : rm(path, { force: true });
  };
  for (let start = 0; start < entries.length; start += AT_ONCE)
    await Promise.allSettled(entries.slice(start, start + AT_ONCE).map(remove));
  // This tells what cannot be removed.
  await rm(folder, { recursive: true, force: true });
}

export const removeTempSubfolder = async (name: string): Promise<void> => removeFolder(tempSubfolder(name));

/** Runs work that needs a folder for a while; whatever comes of it, the folder goes afterwards. */
export async function inTempSubfolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const name = `${process.pid}-${randomUUID()}`;
  try {
    return await work(await makeTempSubfolder(name));
  } finally {
    // The work is done all the same; the next start removes what is left.
    await removeTempSubfolder(name).catch((error: unknown) => console.error(error));
  }
}

/** What a process was working in that has died: letters may lie there in the clear. */
export async function removeTempSubfoldersOf(pid: number): Promise<void> {
  const names = await readdir(TEMP_DIR).catch(() => []);
  await Promise.all(names.filter((name) => name.startsWith(`${pid}-`)).map(removeTempSubfolder));
}

/** Copies of attachments, also of encrypted letters. */
async function removeMailTempDirs(): Promise<void> {
  const [shared, start] = [dirname(MAIL_TEMP_DIRS), basename(MAIL_TEMP_DIRS)];
  const names = await readdir(shared).catch(() => []);
  const own = names.filter((name) => name.startsWith(start)).map((name) => join(shared, name));
  // A file that another program holds open goes the next time.
  await Promise.allSettled(
    own.filter(isFreeOrOwn).map((folder) => rm(folder, { recursive: true, force: true })),
  );
}

/** Removes what a crash left behind, but for what another program holds open. Only for the instance that holds the lock. */
export async function emptyTempDir(): Promise<void> {
  await removeMailTempDirs();
  if (!isFreeOrOwn(TEMP_DIR)) return;
  const names = await readdir(TEMP_DIR).catch(() => []);
  await Promise.allSettled(names.map((name) => rm(join(TEMP_DIR, name), { recursive: true, force: true })));
}

/**
 * The system clears away what has lain in its temp folder untouched for days, and another user may then take the name: nothing could be
 * decrypted until the next start.
 */
export function keepTempDir(): void {
  const touch = (): void => void utimes(TEMP_DIR, new Date(), new Date()).catch(() => {});
  touch();
  setInterval(touch, ONE_HOUR).unref();
}

/** To be called when all drafts are stored: files that were taken into them lie there, too. */
export async function removeTempDir(): Promise<void> {
  await removeMailTempDirs();
  if (isFreeOrOwn(TEMP_DIR)) await rm(TEMP_DIR, { recursive: true, force: true });
}
