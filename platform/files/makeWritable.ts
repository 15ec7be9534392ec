import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { restrictToOwner } from './restrictToOwner';

const WRITABLE = 0o200;

/** False also for what another process has removed since. */
const isReadOnly = (path: string): boolean => {
  const found = statSync(path, { throwIfNoEntry: false });
  return found !== undefined && (found.mode & WRITABLE) === 0;
};

/**
 * A backup on a disc comes back as a folder in which nothing can be written, down to the last file: all of it is given to its owner
 * again. Costs one look at any other folder.
 */
export function makeWritable(folder: string): void {
  if (isReadOnly(folder)) openWhole(folder);
}

/**
 * The same for a folder that has few files of its own, and looks at them, too: some file managers make folders writable that they
 * copy from a disc, and leave the files as they are.
 */
export function makeFilesWritable(folder: string): void {
  const files = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isFile());
  if ([folder, ...files.map(({ name }) => join(folder, name))].some(isReadOnly)) openWhole(folder);
}

/** What tells comes last, the files after the folders beside them: what a sudden end leaves is done by the next start. */
function openWhole(folder: string): void {
  const entries = readdirSync(folder, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory());
  for (const entry of [...folders, ...entries.filter((one) => one.isFile())]) {
    const path = join(folder, entry.name);
    try {
      if (entry.isDirectory()) openWhole(path);
      else restrictToOwner(path);
    } catch (error) {
      // Another start was quicker, and its program removes files already.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  }
  restrictToOwner(folder, 0o700);
}
