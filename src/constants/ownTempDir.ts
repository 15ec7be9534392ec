import { existsSync, lstatSync } from 'node:fs';
import { join } from 'node:path';

/**
 * The shared temp folder is open to every user of the machine. Whoever came first may hold the plain name, so a second user
 * gets a name of his own instead of decrypting into a stranger's folder. When somebody holds that, too, `own` is left, which
 * nobody else can make. Once it is there it stays the choice of every process, and of the start after a crash.
 */
export function ownTempDir(shared: string, name: string, own: string): string {
  if (existsSync(own)) return own;
  const names = [name, `${name}-${process.getuid?.() ?? 'own'}`];
  return names.map((one) => join(shared, one)).find(isFreeOrOwn) ?? own;
}

/** False for a link and for a folder or file of somebody else. */
export function isFreeOrOwn(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found) return true;
  return found.isDirectory() && (process.getuid === undefined || found.uid === process.getuid());
}
