import { unlink } from 'node:fs/promises';

/** Deletes a file if it exists. `rm` is not used, because it reports a file that may not be deleted as missing (ENOTDIR). */
export async function removeFile(path: string): Promise<void> {
  try {
    await unlink(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}
