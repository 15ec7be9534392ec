import { stat } from 'node:fs/promises';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/**
 * Whether a drive stood in the place of a folder when this was last asked, and stands there no more. What is put into the folder
 * then lies hidden under the drive once it is back.
 */
export async function isMountPointAway(store: Store, path: string): Promise<boolean> {
  // The system follows links before it goes up; joined paths would not.
  const [own, around] = await Promise.all([path, `${path}/..`].map((place) => stat(place, { bigint: true })));
  if (own!.dev === around!.dev) return hasRow(store, 'SELECT 1 FROM MountPoint WHERE path = ?', path);
  if (!hasRow(store, 'SELECT 1 FROM MountPoint WHERE path = ?', path))
    store.run('INSERT OR IGNORE INTO MountPoint (path) VALUES (?)', path);
  return false;
}
