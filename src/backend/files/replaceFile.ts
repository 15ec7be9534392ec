import { open, rm, writeFile } from 'node:fs/promises';
import { renameFile } from '../../../platform/files/renameFile';
import { unfinished } from './unfinished';

/** Writes a file anew so that a crash leaves either the old content or the new one. */
export async function replaceFile(
  path: string,
  content: string | Uint8Array | AsyncIterable<string | Uint8Array>,
  mode = 0o600,
): Promise<void> {
  const beside = await unfinished(path);
  const file = await open(beside, 'wx', mode);
  try {
    await writeFile(file, content);
    await file.sync();
    await file.close();
    await renameFile(beside, path);
  } catch (cause) {
    await file.close().catch(() => {});
    await rm(beside, { force: true });
    throw cause;
  }
}
