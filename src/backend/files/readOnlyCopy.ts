import { chmod, copyFile, mkdtemp } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { MAIL_TEMP_DIRS } from './tempFolders';

/** A copy in a folder of its own, for reading: what somebody writes into a file that is going to vanish would go with it. */
export async function readOnlyCopy(path: string): Promise<string> {
  const copy = join(await mkdtemp(MAIL_TEMP_DIRS), basename(path));
  await copyFile(path, copy);
  await chmod(copy, 0o400);
  return copy;
}
