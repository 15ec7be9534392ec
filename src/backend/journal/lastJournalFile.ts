/*
 * Finds the file in the journal folder that was modified last; getLastJournalFilename turns a
 * missing result into an error.
 */
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { PATH_TO_LOG_DIR } from '../../constants/paths';

export async function findMostRecentFile(folder = PATH_TO_LOG_DIR): Promise<string | undefined> {
  const paths = (await readdir(folder)).map((name) => join(folder, name));
  const times = await Promise.all(
    paths.map(async (path) => {
      const found = await stat(path);
      // Zero keeps folders out, since a result needs a time above zero.
      return found.isFile() ? found.mtimeMs : 0;
    }),
  );
  const newest = Math.max(0, ...times);
  return newest > 0 ? paths[times.indexOf(newest)] : undefined;
}

export async function getLastJournalFilename(folder?: string): Promise<string> {
  const path = await findMostRecentFile(folder);
  if (path === undefined) throw new Error('Не найден файл журнала');
  return path;
}
