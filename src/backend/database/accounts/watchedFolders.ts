import { readdir, stat } from 'node:fs/promises';
import type { Store } from '../Store';

/**
 * Whether the drive of a watched folder is not connected: the system has an empty folder in its place, and the files are not
 * gone. Fails when nothing is there at all.
 */
export async function isDriveAway(store: Store, path: string): Promise<boolean> {
  // Numbers of Windows are too long for a plain number.
  const number = String((await stat(path, { bigint: true })).ino);
  const isEmpty = (await readdir(path)).length === 0;
  const query = 'SELECT number FROM WatchedFolder WHERE path = ?';
  const known = store.row<{ readonly number: string }>(query, path)?.number;
  if (known === number) return false;
  if (known && isEmpty) return true;
  store.run('INSERT OR REPLACE INTO WatchedFolder (path, number) VALUES (?, ?)', path, number);
  return false;
}
