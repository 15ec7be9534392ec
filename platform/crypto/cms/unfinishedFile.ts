import { createHash, randomBytes } from 'node:crypto';
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';
import { MACHINE } from '../../files/machine';

/** Names this computer in a network folder. */
const HERE = createHash('sha256')
  .update(hostname() + MACHINE)
  .digest('hex')
  .slice(0, 12);

const PATTERN = /^\.(\d+)-([\da-f]+)-[\da-f]+\.part$/;

/** Where a file grows that is to stand at the path later; its own name may be as long as names can be. */
export const unfinishedFile = (path: string): string =>
  join(dirname(path), `.${process.pid}-${HERE}-${randomBytes(8).toString('hex')}.part`);

/** Whether a name stands for a file that is still being written. */
export const isUnfinished = (name: string): boolean => PATTERN.test(name);

/** Whether nobody will finish the file: other computers that work in a network folder cannot be asked. */
export function isAbandoned(name: string): boolean {
  const [, owner, computer] = PATTERN.exec(name) ?? [];
  return computer === HERE && !isRunning(Number(owner));
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // One of another user may not be asked.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
