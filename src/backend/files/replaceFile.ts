import { open, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { renameFile } from '../../../platform/files/renameFile';
import { flushFolder, flushToDisk } from './flushToDisk';
import { partialPathFor } from './partialPathFor';

/**
 * Writes a file so that a crash leaves either the old content or the new one. The file is on the disk when this resolves, because
 * the user may then remove the USB stick to which they have saved a key.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array | AsyncIterable<string | Uint8Array>,
  mode = 0o600,
): Promise<void> {
  const beside = await partialPathFor(path);
  const file = await open(beside, 'wx', mode);
  try {
    await writeFile(file, content);
    await file.close();
    await flushToDisk(beside);
    await renameFile(beside, path);
    await flushFolder(dirname(path));
  } catch (cause) {
    await file.close().catch(() => {});
    await rm(beside, { force: true });
    throw cause;
  }
}
