import { rm } from 'node:fs/promises';
import { streamToFile } from '../../files/streamToFile';

/** Writes a letter to a new file that only its owner can read. Deletes a partial file if writing fails. */
export async function writeNewFile(file: string, pieces: AsyncIterable<Uint8Array>): Promise<void> {
  try {
    await streamToFile(pieces, file, { flags: 'wx', mode: 0o600 });
  } catch (error) {
    // If the file already exists, it is not ours to delete.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') await rm(file, { force: true });
    throw error;
  }
}
