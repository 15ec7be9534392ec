import { createHash, randomBytes } from 'node:crypto';
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';
import { MACHINE_ID } from '../../files/machine';

/** Identifies this computer in names of partial files. In a network folder, `isAbandoned` ignores those of other computers. */
const HERE = createHash('sha256')
  .update(hostname() + MACHINE_ID)
  .digest('hex')
  .slice(0, 12);

const PATTERN = /^\.(\d+)-([\da-f]+)-[\da-f]+\.part$/;

/**
 * Returns the path of a partial file that will be renamed to `path`. It does not contain the name of `path`, which may already
 * have the maximum length.
 */
export const partialFilePath = (path: string): string =>
  join(dirname(path), `.${process.pid}-${HERE}-${randomBytes(8).toString('hex')}.part`);

/** Whether this is the name of a partial file, which is still being written or was abandoned. */
export const isUnfinished = (name: string): boolean => PATTERN.test(name);

/** Whether the process that wrote a partial file has ended. False for files of other computers, as this cannot be checked. */
export function isAbandoned(name: string): boolean {
  const [, owner, computer] = PATTERN.exec(name) ?? [];
  return computer === HERE && !isRunning(Number(owner));
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // EPERM means that the process exists but belongs to another user.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
