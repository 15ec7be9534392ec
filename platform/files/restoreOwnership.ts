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
import { expectNotPossible } from './syncToDisk';

const ADMINISTRATOR = 0;

function giveTo({ uid, gid }: Stats, path: string): void {
  try {
    lchownSync(path, uid, gid);
  } catch (error) {
    expectNotPossible(error);
  }
}

/**
 * Runs work on what lies in a folder, and on nothing else: its owner may put a link in its place meanwhile. Only Linux has a path for a
 * folder that is open.
 */
function withNames(folder: string, work: (path: string) => void): void {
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
 * What a start with the administrator's rights has left in a folder goes to the user in whose folder that lies: he could not even read his
 * own letters and keys otherwise.
 */
export function restoreOwnership(folder: string): void {
  if (process.getuid?.() !== ADMINISTRATOR) return;
  const owner = statSync(dirname(folder));
  if (owner.uid === ADMINISTRATOR) return;
  const give = (path: string): void => {
    const found = lstatSync(path, { throwIfNoEntry: false });
    if (!found) return;
    // A file with a second name may be one of the system's.
    const isOwn = found.isDirectory() || found.nlink === 1;
    if (found.uid === ADMINISTRATOR && isOwn) giveTo(owner, path);
    if (found.isDirectory()) withNames(path, give);
  };
  give(folder);
}
