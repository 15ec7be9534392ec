import { rmSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { MACHINE_ID } from '../files/machine';
import { renameFile } from '../files/renameFile';

/**
 * The running program writes a lock file with a counter into the data folder, and increases the counter every `WRITE_GAP_MS`. A
 * start on another computer watches the file for `WATCH_MS`. If the counter stays the same, the program is dead.
 */
const WRITE_GAP_MS = 2000;
const WATCH_MS = 5000;
const LOOK_GAP_MS = 250;

export interface MachineLock {
  readonly computer: string;
  readonly count: string;
}

const lockFileIn = (folder: string): string => join(folder, 'instance.computer');

/**
 * Returns the lock of a program on another computer that uses the same folder over the network. The socket in the folder does not
 * show such a program, because it works only on one computer. The lock may be left over from a crash: `isLockAlive` checks that.
 */
export async function readOtherLock(folder: string): Promise<MachineLock | undefined> {
  const text = await readFile(lockFileIn(folder), 'utf8').catch(() => '');
  const [computer, count, machine = MACHINE_ID] = text.trim().split(' ');
  const isOther = computer !== hostname() || machine !== MACHINE_ID;
  return computer && count && isOther ? { computer, count } : undefined;
}

/** Whether the program that wrote the lock still runs. */
export async function isLockAlive(folder: string, lock: MachineLock): Promise<boolean> {
  for (const end = Date.now() + WATCH_MS; Date.now() < end;) {
    await wait(LOOK_GAP_MS);
    const now = await readOtherLock(folder);
    if (!now) return false;
    if (!isSameLock(now, lock)) return true;
  }
  return false;
}

export const isSameLock = (one?: MachineLock, other?: MachineLock): boolean =>
  one?.computer === other?.computer && one?.count === other?.count;

/** Locks the folder for this computer until this process ends or the returned function is called. */
export async function acquireMachineLock(folder: string): Promise<() => void> {
  const file = lockFileIn(folder);
  const beside = `${file}.part`;
  let count = 0;
  let isOver = false;
  const write = async (): Promise<void> => {
    try {
      await writeFile(beside, `${hostname()} ${++count} ${MACHINE_ID}\n`, { mode: 0o600 });
      if (!isOver) await renameFile(beside, file);
    } catch {
      // The program also starts without a lock, for example on a full disk. The next write may succeed.
    }
  };
  const writeOn = async (): Promise<void> => {
    while (!isOver) {
      await wait(WRITE_GAP_MS, undefined, { ref: false });
      if (!isOver) await write();
    }
  };
  const end = (): void => {
    isOver = true;
    process.off('exit', end);
    for (const path of [beside, file]) rmSync(path, { force: true });
  };
  await write();
  process.on('exit', end);
  void writeOn();
  return end;
}
