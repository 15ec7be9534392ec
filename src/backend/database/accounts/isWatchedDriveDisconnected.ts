import { readdir, stat } from 'node:fs/promises';
import type { Store } from '../Store';

/**
 * Whether the drive of a watched folder is not connected, so that an empty folder is in its place. Otherwise stores the folder's
 * file id for later calls. Rejects if there is no folder at all.
 */
export async function isWatchedDriveDisconnected(store: Store, path: string): Promise<boolean> {
  // Windows file ids exceed `MAX_SAFE_INTEGER`.
  const number = String((await stat(path, { bigint: true })).ino);
  const isEmpty = (await readdir(path)).length === 0;
  const query = 'SELECT number FROM WatchedFolder WHERE path = ?';
  const known = store.row<{ readonly number: string }>(query, path)?.number;
  if (known === number) return false;
  if (known && isEmpty) return true;
  store.run('INSERT OR REPLACE INTO WatchedFolder (path, number) VALUES (?, ?)', path, number);
  return false;
}
