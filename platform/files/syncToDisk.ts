import { closeSync, fsyncSync, openSync } from 'node:fs';

/** What drives answer that cannot be told to: some folders shared with a virtual machine, or Windows for what can only be read. */
const NOT_POSSIBLE = ['EINVAL', 'ENOTSUP', 'ENOSYS', 'EPERM', 'EROFS'];

export function expectNotPossible(error: unknown): void {
  if (!NOT_POSSIBLE.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
}

/** Waits until an open file is safe from a power cut, as far as its drive knows. */
export function syncToDisk(file: number): void {
  try {
    fsyncSync(file);
  } catch (error) {
    expectNotPossible(error);
  }
}

/** The same for the names in a folder. */
export function syncFolder(path: string): void {
  if (process.platform === 'win32') return; // folders cannot be opened there
  const folder = openSync(path, 'r');
  try {
    syncToDisk(folder);
  } finally {
    closeSync(folder);
  }
}
