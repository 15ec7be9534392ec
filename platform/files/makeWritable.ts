import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { closeToOthers } from './closeToOthers';

const WRITABLE = 0o200;

/**
 * A backup on a disc comes back as a folder in which nothing can be written, down to the last file: all of it is given to its owner
 * again. Costs one look at any other folder.
 */
export function makeWritable(folder: string): void {
  if ((statSync(folder).mode & WRITABLE) === 0) openWhole(folder);
}

/** The folder itself comes last: what a sudden end leaves is done by the next start. */
function openWhole(folder: string): void {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    try {
      if (entry.isDirectory()) openWhole(path);
      else if (entry.isFile()) closeToOthers(path);
    } catch (error) {
      // Another start was quicker, and its program removes files already.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  }
  closeToOthers(folder, 0o700);
}
