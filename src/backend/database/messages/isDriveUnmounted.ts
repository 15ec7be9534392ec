import { stat } from 'node:fs/promises';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/**
 * Remembers `path` if a drive is mounted there. Returns true if one was mounted at an earlier call, but is not now: files saved
 * there would be hidden as soon as the drive is mounted again.
 */
export async function isDriveUnmounted(store: Store, path: string): Promise<boolean> {
  // Not `join(path, '..')`: if `path` is a symbolic link, the parent of its target is needed.
  const [own, around] = await Promise.all([path, `${path}/..`].map((place) => stat(place, { bigint: true })));
  if (own!.dev === around!.dev) return hasRow(store, 'SELECT 1 FROM MountPoint WHERE path = ?', path);
  if (!hasRow(store, 'SELECT 1 FROM MountPoint WHERE path = ?', path))
    store.run('INSERT OR IGNORE INTO MountPoint (path) VALUES (?)', path);
  return false;
}
