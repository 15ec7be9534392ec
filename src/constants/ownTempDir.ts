import { existsSync, lstatSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Returns a temp folder that no other user controls, because files are decrypted there: `name` in the shared folder, or else
 * `name` with the user id, or else `own`. If `own` exists, it is always used, so that all processes agree on one folder.
 */
export function ownTempDir(shared: string, name: string, own: string): string {
  if (existsSync(own)) return own;
  const names = [name, `${name}-${process.getuid?.() ?? 'own'}`];
  return names.map((one) => join(shared, one)).find(isFreeOrOwn) ?? own;
}

/** Returns false for files, links, and folders of other users. */
export function isFreeOrOwn(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found) return true;
  return found.isDirectory() && (process.getuid === undefined || found.uid === process.getuid());
}
