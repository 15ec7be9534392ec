import {
  closeSync,
  constants,
  lchownSync,
  lstatSync,
  openSync,
  readdirSync,
  statSync,
  type Stats,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { rethrowUnlessUnsupported } from './syncToDisk';

const ADMINISTRATOR = 0;

function giveTo({ uid, gid }: Stats, path: string): void {
  try {
    lchownSync(path, uid, gid);
  } catch (error) {
    rethrowUnlessUnsupported(error);
  }
}

/**
 * Calls `work` with the path of each entry. On Linux, the paths go through the opened folder, so that
 * its owner cannot replace it by a link to a system folder in the meantime.
 */
function forEachEntry(folder: string, work: (path: string) => void): void {
  if (process.platform !== 'linux') return readdirSync(folder).forEach((name) => work(join(folder, name)));
  const opened = openSync(folder, constants.O_DIRECTORY | constants.O_NOFOLLOW);
  try {
    const held = `/proc/self/fd/${opened}`;
    for (const name of readdirSync(held)) work(join(held, name));
  } finally {
    closeSync(opened);
  }
}

/**
 * After a start as root, gives the files that root created in `folder` to the owner of its parent
 * folder. Otherwise users could not read their own letters and keys.
 */
export function restoreOwnership(folder: string): void {
  if (process.getuid?.() !== ADMINISTRATOR) return;
  const owner = statSync(dirname(folder));
  if (owner.uid === ADMINISTRATOR) return;
  const give = (path: string): void => {
    const found = lstatSync(path, { throwIfNoEntry: false });
    if (!found) return;
    // A file with several hard links may be a system file, so its owner is not changed.
    const isOwn = found.isDirectory() || found.nlink === 1;
    if (found.uid === ADMINISTRATOR && isOwn) giveTo(owner, path);
    if (found.isDirectory()) forEachEntry(path, give);
  };
  give(folder);
}
