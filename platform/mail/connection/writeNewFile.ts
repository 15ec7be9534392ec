import { rm } from 'node:fs/promises';
import { streamToFile } from '../../files/streamToFile';

/** Writes a letter into a file that is not there yet and that its owner alone can read; what is cut off goes. */
export async function writeNewFile(file: string, pieces: AsyncIterable<Uint8Array>): Promise<void> {
  try {
    await streamToFile(pieces, file, { flags: 'wx', mode: 0o600 });
  } catch (error) {
    // Somebody else's file has not been opened.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') await rm(file, { force: true });
    throw error;
  }
}
