import { rmSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { MACHINE } from '../files/machine';
import { renameFile } from '../files/renameFile';

/** How often the running program changes its mark, and how long a start looks whether it does. */
const MARK_GAP_MS = 2000;
const WATCH_MS = 5000;
const LOOK_GAP_MS = 250;

export interface ComputerMark {
  readonly computer: string;
  readonly count: string;
}

const markIn = (folder: string): string => join(folder, 'instance.computer');

/**
 * The mark of another computer in a folder that several open over the network. Their programs do not hear each other's
 * sockets, and one that has died leaves its mark behind.
 */
export async function readOtherMark(folder: string): Promise<ComputerMark | undefined> {
  const text = await readFile(markIn(folder), 'utf8').catch(() => '');
  const [computer, count, machine = MACHINE] = text.trim().split(' ');
  const isOther = computer !== hostname() || machine !== MACHINE;
  return computer && count && isOther ? { computer, count } : undefined;
}

/** Whether the program that has left the mark still runs. */
export async function isMarkAlive(folder: string, mark: ComputerMark): Promise<boolean> {
  for (const end = Date.now() + WATCH_MS; Date.now() < end;) {
    await wait(LOOK_GAP_MS);
    const now = await readOtherMark(folder);
    if (!now) return false;
    if (!isSameMark(now, mark)) return true;
  }
  return false;
}

export const isSameMark = (one?: ComputerMark, other?: ComputerMark): boolean =>
  one?.computer === other?.computer && one?.count === other?.count;

/** Marks the folder as this computer's until this process ends, or until the given function is called. */
export async function acquireMachineLock(folder: string): Promise<() => void> {
  const file = markIn(folder);
  const beside = `${file}.part`;
  let count = 0;
  let isOver = false;
  const write = async (): Promise<void> => {
    try {
      await writeFile(beside, `${hostname()} ${++count} ${MACHINE}\n`, { mode: 0o600 });
      if (!isOver) await renameFile(beside, file);
    } catch {
      // A full disk is no reason not to start: the next try may succeed.
    }
  };
  const writeOn = async (): Promise<void> => {
    while (!isOver) {
      await wait(MARK_GAP_MS, undefined, { ref: false });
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
