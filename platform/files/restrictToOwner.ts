import { chmodSync } from 'node:fs';
import { rethrowUnlessUnsupported } from './syncToDisk';

/** Lets only the owner read and write a file or folder. Does nothing on shared drives that allow no chmod. */
export function restrictToOwner(path: string, mode: 0o600 | 0o700 = 0o600): void {
  try {
    chmodSync(path, mode);
  } catch (error) {
    rethrowUnlessUnsupported(error);
  }
}
