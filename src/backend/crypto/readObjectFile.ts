import { readFile, stat } from 'node:fs/promises';

/** Larger than the largest revocation lists in use. */
const MAX_BYTES = 256 * 1024 * 1024;

/** Reads a file of certificates, revocation lists or keys, which may lie on a silent network drive. */
export async function readObjectFile(path: string): Promise<Uint8Array> {
  const { size } = await stat(path);
  if (size > MAX_BYTES) throw new Error('Файл слишком велик');
  return readFile(path);
}
