import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { sortList } from '../shared/lists';
import type { ErrorMsg } from '../types/errors';
import { asErrorMsg } from './failure';
import { isUnfinished } from './files';

/** The paths of files, and a record for each folder that could not be read. */
interface Found {
  readonly files: ReadonlySet<string>;
  readonly errorMsgs: readonly ErrorMsg[];
}

/**
 * What was dropped, in that order; in the place of a folder all files in it, at any depth and sorted by name. `goesOn` hears of
 * each answer of the disk.
 */
export async function droppedFiles(paths: readonly string[], goesOn = () => {}): Promise<Found> {
  const files = new Set<string>();
  const errorMsgs: ErrorMsg[] = [];
  const walk = async (folder: string): Promise<void> => {
    try {
      const entries = await readdir(folder, { withFileTypes: true });
      goesOn();
      for (const entry of sortList({ data: entries, sortBy: 'name', sortDirection: 'ASC' })) {
        const path = join(folder, entry.name);
        // Links could lead round in a circle, or out of what the user has chosen.
        if (entry.isDirectory()) await walk(path);
        else if (entry.isFile() && !isUnfinished(entry.name)) files.add(path);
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
    if (isFolder) await walk(path);
    else files.add(path);
  }
  return { files, errorMsgs };
}
