import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { PATH_TO_LOG_DIR, PATH_TO_LOG_FILE } from '../../constants/paths';
import { currentFileOf } from './JournalWriter';

/** The file of the journal folder that was changed last; of equal ones the first listed. */
export async function findMostRecentFile(folder = PATH_TO_LOG_DIR): Promise<string | undefined> {
  const paths = (await readdir(folder)).map((name) => join(folder, name));
  const times = await Promise.all(
    paths.map(async (path) => {
      const found = await stat(path);
      return found.isFile() ? found.mtimeMs : 0;
    }),
  );
  const newest = Math.max(0, ...times);
  return newest > 0 ? paths[times.indexOf(newest)] : undefined;
}

export async function getLastJournalFilename(folder = PATH_TO_LOG_DIR): Promise<string> {
  // Its number tells the present file also after the clock was set back.
  const current = currentFileOf(join(folder, basename(PATH_TO_LOG_FILE)));
  if (existsSync(current)) return current;
  const path = await findMostRecentFile(folder);
  if (path === undefined) throw new Error('Не найден файл журнала');
  return path;
}
