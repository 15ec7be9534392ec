import { readFile, stat } from 'node:fs/promises';

/** Even the largest CRLs in use are smaller. */
const MAX_BYTES = 256 * 1024 * 1024;

/** Reads a file of certificates, CRLs or keys. Asynchronous, because its network drive may not respond. */
export async function readObjectFile(path: string): Promise<Uint8Array> {
  const found = await stat(path);
  // Reading from a pipe or a device may never end.
  if (!found.isFile()) throw new Error('Это не файл');
  if (found.size > MAX_BYTES) throw new Error('Файл слишком велик');
  return readFile(path);
}
