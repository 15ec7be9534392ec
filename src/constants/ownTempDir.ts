import { existsSync, lstatSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Returns a temp folder that no other user controls, because decrypted files are written there. In the folder `shared`, it is
 * called `name` or, if that is taken, `name` with the user id. If both are taken, `own` is used. Once `own` exists, all processes
 * use it, so that they share one folder.
 */
export function ownTempDir(shared: string, name: string, own: string): string {
  if (existsSync(own)) return own;
  const names = [name, `${name}-${process.getuid?.() ?? 'own'}`];
  return names.map((one) => join(shared, one)).find(isFreeOrOwn) ?? own;
}

/**
 * Returns true if `path` is unused or a folder of the current user (on Windows, any folder). Returns false for files and links.
 */
export function isFreeOrOwn(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found) return true;
  return found.isDirectory() && (process.getuid === undefined || found.uid === process.getuid());
}
