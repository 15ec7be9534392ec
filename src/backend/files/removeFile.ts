import { unlink } from 'node:fs/promises';

/** Fails while the file is still there: `rm` takes one that may not be removed for a folder, and tells that it found none. */
export async function removeFile(path: string): Promise<void> {
  try {
    await unlink(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}
