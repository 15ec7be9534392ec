import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { sortList } from '../shared/lists';
import type { ErrorMsg } from '../types/errors';
import { asErrorMsg, failure } from './failure';
import { isUnfinished } from './files';

/** `errorMsgs` contains an error for each dropped folder without files, and for each folder that cannot be read. */
interface Found {
  readonly files: ReadonlySet<string>;
  readonly errorMsgs: readonly ErrorMsg[];
}

const AT_ONCE = 2000;

/**
 * Sorts in chunks, so that other requests are answered in between. The final sort is fast, because the chunks are sorted already.
 */
async function byName(entries: readonly Dirent[]): Promise<Dirent[]> {
  const sort = (data: readonly Dirent[]) => sortList({ data, sortBy: 'name', sortDirection: 'ASC' });
  const pieces: Dirent[][] = [];
  for (let start = 0; start < entries.length; start += AT_ONCE, await nextTurn())
    pieces.push(sort(entries.slice(start, start + AT_ONCE)));
  return pieces.length > 1 ? sort(pieces.flat()) : pieces.flat();
}

/**
 * Returns the dropped files. A folder is replaced by all files in it, at any depth and sorted by name. `goesOn` is called after
 * each response of the drive, so that the caller can tell a slow drive from one that does not respond.
 */
export async function droppedFiles(paths: readonly string[], goesOn = () => {}): Promise<Found> {
  const files = new Set<string>();
  const errorMsgs: ErrorMsg[] = [];
  let found = 0;
  const walk = async (folder: string): Promise<void> => {
    try {
      const entries = await readdir(folder, { withFileTypes: true });
      goesOn();
      for (const entry of await byName(entries)) {
        const path = join(folder, entry.name);
        // Links are skipped: they may form a loop or lead out of the dropped folder.
        if (entry.isDirectory()) await walk(path);
        else if (entry.isFile() && !isUnfinished(entry.name)) {
          files.add(path);
          found++;
        }
      }
    } catch (error) {
      errorMsgs.push(asErrorMsg(error, 'droppedFiles', { title: `Не удалось открыть папку ${folder}` }));
    }
  };
  for (const path of paths) {
    const isFolder = await stat(path).then(
      (found) => found.isDirectory(),
      () => false,
    );
    goesOn();
    if (!isFolder) {
      files.add(path);
      continue;
    }
    const before = found + errorMsgs.length;
    await walk(path);
    if (found + errorMsgs.length === before) errorMsgs.push(failure({ title: `В папке ${path} нет файлов` }));
  }
  return { files, errorMsgs };
}
