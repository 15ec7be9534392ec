import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { restrictToOwner } from './restrictToOwner';

const WRITABLE = 0o200;

/** Also returns false if another process has deleted the file. */
const isReadOnly = (path: string): boolean => {
  const found = statSync(path, { throwIfNoEntry: false });
  return found !== undefined && (found.mode & WRITABLE) === 0;
};

/**
 * Makes a read-only folder writable, with everything in it: that is how folders arrive when copied
 * from a CD or DVD. For other folders, this costs a single `stat`.
 */
export function makeWritable(folder: string): void {
  if (isReadOnly(folder)) makeTreeWritable(folder);
}

/**
 * Like `makeWritable`, but also checks the files directly in the folder: some file managers copy from
 * a disc into a writable folder, but leave the files read-only.
 */
export function makeFilesWritable(folder: string): void {
  const files = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isFile());
  if ([folder, ...files.map(({ name }) => join(folder, name))].some(isReadOnly)) makeTreeWritable(folder);
}

/**
 * Changes subfolders first, then files, then the folder itself. If the process is killed halfway, the
 * next start still finds something read-only and repeats this.
 */
function makeTreeWritable(folder: string): void {
  const entries = readdirSync(folder, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory());
  for (const entry of [...folders, ...entries.filter((one) => one.isFile())]) {
    const path = join(folder, entry.name);
    try {
      if (entry.isDirectory()) makeTreeWritable(path);
      else restrictToOwner(path);
    } catch (error) {
      // Another process may have made the folder writable already and be deleting files in it.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  }
  restrictToOwner(folder, 0o700);
}
