import { open } from 'node:fs/promises';
import { rethrowUnlessUnsupported } from '../../../platform/files/syncToDisk';

/** Waits until the drive has written the file, so that a power cut cannot damage it. Call this before deleting its source. */
export async function flushToDisk(path: string): Promise<void> {
  // Some systems flush only files that are open for writing. A read-only file can only be opened for reading.
  const file = await open(path, 'r+').catch(() => open(path));
  try {
    await file.sync().catch(rethrowUnlessUnsupported);
  } finally {
    await file.close();
  }
}

/**
 * Like `flushToDisk`, for the file names in a folder, which could also be lost when a USB stick is removed. Errors are ignored,
 * because some systems cannot open folders; they write the names soon by themselves.
 */
export const flushFolder = (folder: string): Promise<void> => flushToDisk(folder).catch(() => {});
