import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isFreeOrOwn } from '../../constants/ownTempDir';
import { TEMP_DIR } from '../../constants/paths';
import { cleanFileName } from './plainNames';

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

export const removeTempSubfolder = async (name: string): Promise<void> =>
  rm(tempSubfolder(name), { recursive: true, force: true });

/** Removes what a crash left behind. Only for the instance that holds the lock. */
export async function emptyTempDir(): Promise<void> {
  if (!isFreeOrOwn(TEMP_DIR)) return;
  const names = await readdir(TEMP_DIR).catch(() => []);
  await Promise.all(names.map((name) => rm(join(TEMP_DIR, name), { recursive: true, force: true })));
}

export async function removeTempDir(): Promise<void> {
  if (isFreeOrOwn(TEMP_DIR)) await rm(TEMP_DIR, { recursive: true, force: true });
}
