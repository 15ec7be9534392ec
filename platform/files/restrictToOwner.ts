import { chmodSync } from 'node:fs';
import { expectNotPossible } from './syncToDisk';

/**
 * Leaves a file or folder to its owner alone, who may read and write it. A shared drive may give all that lies there to one owner:
 * nobody else may set the mode then, and work goes on as far as it allows.
 */
export function restrictToOwner(path: string, mode: 0o600 | 0o700 = 0o600): void {
  try {
    chmodSync(path, mode);
  } catch (error) {
    expectNotPossible(error);
  }
}
