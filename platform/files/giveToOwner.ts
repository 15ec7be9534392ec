import { lchownSync, lstatSync, readdirSync, statSync, type Stats } from 'node:fs';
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
 * What a start with the administrator's rights has left in a folder goes to the user in whose folder that lies: he could not even read his
 * own letters and keys otherwise.
 */
export function giveToOwner(folder: string): void {
  if (process.getuid?.() !== ADMINISTRATOR) return;
  const owner = statSync(dirname(folder));
  if (owner.uid === ADMINISTRATOR) return;
  const give = (path: string): void => {
    const found = lstatSync(path, { throwIfNoEntry: false });
    if (!found) return;
    if (found.uid === ADMINISTRATOR) giveTo(owner, path);
    if (found.isDirectory()) for (const name of readdirSync(path)) give(join(path, name));
  };
  give(folder);
}
