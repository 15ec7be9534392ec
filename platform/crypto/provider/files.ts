import { randomBytes } from 'node:crypto';
import {
  closeSync,
  linkSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  rmSync,
  statSync,
  writeSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { restrictToOwner } from '../../files/restrictToOwner';
import { renameFileSync } from '../../files/renameFile';
import { syncFolder, syncToDisk } from '../../files/syncToDisk';

/** Name prefix of files that are still being written. Readers skip them. */
export const UNFINISHED = '.new-';

const DAY_MS = 24 * 60 * 60_000;

/**
 * Creates the folder, or makes an existing one private to its owner. Deletes partial files that a crash has left: those
 * older than a day, as others may still be written.
 */
export function makePrivateFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  const found = lstatSync(path);
  if (!found.isDirectory()) throw new Error(`${path} is no folder`);
  if (process.platform !== 'win32' && (found.mode & 0o777) !== 0o700) restrictToOwner(path, 0o700);
  for (const name of readdirSync(path)) {
    const file = join(path, name);
    if (!name.startsWith(UNFINISHED)) continue;
    const age = Date.now() - (statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Infinity);
    if (age > DAY_MS) rmSync(file, { force: true });
  }
}

/** Writes a temporary file in the same folder. `finish` moves it to `path`. */
function writeBeside(
  path: string,
  content: Uint8Array,
  mode: number,
  finish: (written: string) => void,
): void {
  const beside = join(dirname(path), `${UNFINISHED}${randomBytes(8).toString('hex')}`);
  try {
    const file = openSync(beside, 'wx', mode);
    try {
      for (let at = 0; at < content.length;) at += writeSync(file, content, at);
      syncToDisk(file);
    } finally {
      closeSync(file);
    }
    finish(beside);
  } finally {
    rmSync(beside, { force: true });
  }
  syncFolder(dirname(path));
}

/** Writes or replaces a file; readers see the old content or the new one, never a part. */
export function replaceFile(path: string, content: Uint8Array, mode = 0o600): void {
  writeBeside(path, content, mode, (written) => renameFileSync(written, path));
}

/** Creates a file. Throws EEXIST if it exists, also when another process creates it at the same moment. */
export function createFile(path: string, content: Uint8Array): void {
  writeBeside(path, content, 0o600, (written) => {
    try {
      linkSync(written, path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') throw error;
      // The file system has no hard links, like FAT on a USB stick: reserve the name with an empty file.
      closeSync(openSync(path, 'wx', 0o600));
      renameFileSync(written, path);
    }
  });
}
