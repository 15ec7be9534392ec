import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { sortList } from '../shared/lists';
import type { ErrorMsg } from '../types/errors';
import { asErrorMsg, failure } from './failure';
import { isUnfinished } from './files';

/** The paths of files, and a record for each folder that could not be read or holds none. */
interface Found {
  readonly files: ReadonlySet<string>;
  readonly errorMsgs: readonly ErrorMsg[];
}

const AT_ONCE = 2000;

/** Others get their answers while tens of thousands are sorted: lists that are sorted already are soon put together. */
async function byName(entries: readonly Dirent[]): Promise<Dirent[]> {
  const sort = (data: readonly Dirent[]) => sortList({ data, sortBy: 'name', sortDirection: 'ASC' });
  const pieces: Dirent[][] = [];
  for (let start = 0; start < entries.length; start += AT_ONCE, await nextTurn())
    pieces.push(sort(entries.slice(start, start + AT_ONCE)));
  return pieces.length > 1 ? sort(pieces.flat()) : pieces.flat();
}

/**
 * What was dropped, in that order; in the place of a folder all files in it, at any depth and sorted by name. `goesOn` hears of
 * each answer of the disk.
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
        // Links could lead round in a circle, or out of what the user has chosen.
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
