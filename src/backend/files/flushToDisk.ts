import { open } from 'node:fs/promises';
import { expectNotPossible } from '../../../platform/files/syncToDisk';

/** Waits until a file is safe from a power cut, as far as its drive knows: only then may what it was made from go. */
export async function flushToDisk(path: string): Promise<void> {
  // Some systems flush only what is open for writing. A copy of a file that nobody may change can only be read.
  const file = await open(path, 'r+').catch(() => open(path));
  try {
    await file.sync().catch(expectNotPossible);
  } finally {
    await file.close();
  }
}

/** The same for the names in a folder: a stick that is pulled out loses also those. Some systems open no folders, and write such changes soon by themselves. */
export const flushNames = (folder: string): Promise<void> => flushToDisk(folder).catch(() => {});
