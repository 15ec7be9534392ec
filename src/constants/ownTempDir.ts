import { lstatSync } from 'node:fs';
import { join } from 'node:path';

/**
 * The shared temp folder is open to every user of the machine. Whoever came first may hold the plain name,
 * so a second user gets a name of his own instead of decrypting into a stranger's folder.
 */
export function ownTempDir(shared: string, name: string): string {
  const plain = join(shared, name);
  return isFreeOrOwn(plain) ? plain : join(shared, `${name}-${process.getuid?.() ?? 'own'}`);
}

/** False for a link and for a folder or file of somebody else. */
export function isFreeOrOwn(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found) return true;
  return found.isDirectory() && (process.getuid === undefined || found.uid === process.getuid());
}
