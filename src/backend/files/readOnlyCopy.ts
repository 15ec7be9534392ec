import { chmod, copyFile, mkdtemp } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { MAIL_TEMP_DIRS } from './tempFolders';

/**
 * Copies a file to a new temporary folder, for opening in another program. The copy is read-only, because changes to it would be
 * lost when the folder is deleted.
 */
export async function readOnlyCopy(path: string): Promise<string> {
  const copy = join(await mkdtemp(MAIL_TEMP_DIRS), basename(path));
  await copyFile(path, copy);
  await chmod(copy, 0o400);
  return copy;
}
