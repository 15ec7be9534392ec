import { randomUUID } from 'node:crypto';
import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { discard } from './discard';

const cleaned = new Map<string, Promise<void>>();

/** Where a file grows that is to stand at the path later; its own name may be as long as names can be. */
export async function unfinished(path: string): Promise<string> {
  const folder = dirname(path);
  if (!cleaned.has(folder)) cleaned.set(folder, removeLeftovers(folder));
  await cleaned.get(folder);
  return join(folder, `.${process.pid}-${randomUUID()}.part`);
}

const ownerOf = (name: string): string | undefined => /^\.(\d+)-[\da-f-]+\.part$/.exec(name)?.[1];

/** Whether a name stands for a file that is still being written. */
export const isUnfinished = (name: string): boolean => ownerOf(name) !== undefined;

/** What processes have left in a folder that were killed: nobody would see it there, and it may be large. */
async function removeLeftovers(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  const isLeft = (name: string): boolean => {
    const owner = ownerOf(name);
    return owner !== undefined && !isRunning(Number(owner));
  };
  await Promise.all(names.filter(isLeft).map((name) => discard(join(folder, name))));
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // One of another user may not be asked.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
