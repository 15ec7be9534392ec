import { closeSync, fsyncSync, openSync } from 'node:fs';

/**
 * Error codes of drives that do not support the operation: some folders shared with a virtual
 * machine, on Windows also read-only files.
 */
const NOT_POSSIBLE = ['EINVAL', 'ENOTSUP', 'ENOSYS', 'EPERM', 'EROFS'];

export function rethrowUnlessUnsupported(error: unknown): void {
  if (!NOT_POSSIBLE.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
}

/** Flushes an open file to the disk, so that it survives a power cut. Does nothing on drives that do not support it. */
export function syncToDisk(file: number): void {
  try {
    fsyncSync(file);
  } catch (error) {
    rethrowUnlessUnsupported(error);
  }
}

/** Like `syncToDisk`, for the list of files in a folder: without it, a new or renamed file may be missing after a power cut. */
export function syncFolder(path: string): void {
  if (process.platform === 'win32') return; // folders cannot be opened there
  const folder = openSync(path, 'r');
  try {
    syncToDisk(folder);
  } finally {
    closeSync(folder);
  }
}
