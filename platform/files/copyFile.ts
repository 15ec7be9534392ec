import { createReadStream } from 'node:fs';
import { copyFile as copyWithMode } from 'node:fs/promises';
import { streamToFile } from './streamToFile';

/**
 * Copies a file. On shared drives that allow no chmod, the system's copy function fails with EPERM,
 * so the content is written as a stream.
 */
export async function copyFile(from: string, to: string): Promise<void> {
  try {
    await copyWithMode(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') throw error;
    await streamToFile(createReadStream(from), to);
  }
}
