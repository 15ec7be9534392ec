import { createReadStream } from 'node:fs';
import { copyFile as copyWithMode } from 'node:fs/promises';
import { streamToFile } from './streamToFile';

/**
 * Copies a file, also to a shared drive that gives all its files to one owner: nobody else may set a mode there, and the system's own
 * way gives up when it cannot.
 */
export async function copyFile(from: string, to: string): Promise<void> {
  try {
    await copyWithMode(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') throw error;
    await streamToFile(createReadStream(from), to);
  }
}
