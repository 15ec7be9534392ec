import { randomInt } from 'node:crypto';
import { existsSync, readSync, rmSync } from 'node:fs';
import { open, readFile, rm, stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { renameFile } from '../../../platform/files/renameFile';
import { ONE_DAY } from '../../constants';
import { isGone, replaceFile } from '../files';
import { readLog } from './readLog';
import type { Store } from './Store';

/*
 * A process that is killed leaves the log of its last changes beside the database. It holds whole pages, and whoever opens the file
 * next writes them into it: also into one that was brought back from a backup meanwhile, which is ruined by that, or loses rows and
 * still looks sound. So the file bears a number that counts up now and then, and a note beside it says which number goes with the
 * log. The note ends with the log, and the next one begins at a number of its own: one that came back with a backup would
 * otherwise speak for a log that did not.
 *
 * A copy of the last hour has a number with which the log may go, or brings its own note. What the log itself tells then decides.
 *
 * A folder that came whole from elsewhere, with a log but no note, may have been laid over one that has a note. The pages in its log
 * bear the number of the file, and it stays.
 */

/** Where the file has its "user version", of four bytes: https://sqlite.org/fileformat2.html, 1.3 */
const NUMBER_AT = 60;
/** The same for the "file change counter", which never goes down, and up when another process writes than before. */
const CHANGES_AT = 24;

const noteOf = (file: string): string => `${file}-number`;

/** Earlier versions wrote more behind the number. */
async function readNote(file: string): Promise<number> {
  const text = await readFile(noteOf(file), 'utf8').catch((error: unknown) => {
    if (isGone(error)) return '';
    throw error;
  });
  return Number.parseInt(text) || 0;
}

/**
 * The file bears the noted number or the next one. When all of it is copied while the program runs, file and note may be from
 * before and after a change.
 */
const isOwner = (number: number, noted: number): boolean => number >= noted - 1 && number <= noted + 2;

/**
 * Whether the log has begun with the file as it is: that had the number before the first one in the log, or has taken in one of them.
 */
const mayFollow = (number: number, inLog: readonly number[]): boolean =>
  inLog.length === 0 || inLog[0] === number + 1 || inLog.includes(number);

/** Nothing for a file whose beginning is damaged: its log may hold that whole. */
async function numberIn(file: string): Promise<number | undefined> {
  const handle = await open(file).catch(() => undefined);
  try {
    const bytes = Buffer.alloc(NUMBER_AT + 4);
    await handle?.read(bytes, 0, bytes.length, 0);
    return bytes.toString('latin1').startsWith('SQLite format 3\0')
      ? bytes.readUInt32BE(NUMBER_AT)
      : undefined;
  } finally {
    await handle?.close();
  }
}

/**
 * Puts the log of another file out of the way. Only while no connection of this process is open: closing the file here would take
 * its locks.
 */
export async function setForeignLogAside(file: string): Promise<void> {
  const [log, aside] = [`${file}-wal`, `${file}-wal.foreign`];
  // Deleted letters can be read in it.
  const { ctimeMs } = await stat(aside).catch(() => ({ ctimeMs: Infinity }));
  if (Date.now() - ctimeMs > 30 * ONE_DAY) await rm(aside, { force: true });
  const noted = await readNote(file).catch(() => 0);
  const number = noted ? await numberIn(file) : undefined;
  if (number === undefined) return;
  const isNoted = isOwner(number, noted);
  const inLog = readLog(file, NUMBER_AT);
  const isOwn = isNoted || (inLog.numbers.length > 0 && isOwner(inLog.numbers.at(-1)!, number));
  if (existsSync(log) && !(isOwn && mayFollow(number, inLog.numbers) && !inLog.isAhead)) {
    await renameFile(log, aside);
    await rm(`${file}-shm`, { force: true });
  } else if (isNoted) return;
  await rm(noteOf(file), { force: true });
}

interface Opened {
  /** How the disk counts the file and its log. */
  readonly ino: number;
  readonly log?: number | undefined;
  /** The last number that was noted. */
  readonly number?: number;
  /** The count of changes that was last seen in the file. */
  readonly changes?: number;
}

/** What each name has stood for since the start. */
const openedAs = new Map<string, Opened>();

const inoOfLog = async (file: string): Promise<number | undefined> =>
  (await stat(`${file}-wal`).catch(() => undefined))?.ino;

const giveNumber = (store: Store): void => void store.run(`PRAGMA user_version = ${randomInt(10, 2 ** 30)}`);

const numberOf = (store: Store): number =>
  store.row<{ number: number }>('SELECT user_version AS number FROM pragma_user_version')!.number;

const countUp = (store: Store): void => void store.run(`PRAGMA user_version = ${numberOf(store) + 1}`);

/** Notes the file's number, and gives it the next one. False while the number may still stand in the log alone. */
async function writeNote(store: Store, file: string): Promise<boolean> {
  // So that no copy bears the number with which the log begins anew, unless it has all that was written before that.
  if (numberOf(store) === (await readNote(file)) + 1) countUp(store);
  const [written] = store.rows<{ busy: number; log: number; checkpointed: number }>(
    'PRAGMA wal_checkpoint(passive)',
  );
  // While another process writes the log into the file, both counts are -1.
  if (written?.busy !== 0 || written.log !== written.checkpointed) return false;
  const number = numberOf(store);
  await replaceFile(noteOf(file), String(number));
  const opened = openedAs.get(file);
  if (opened) openedAs.set(file, { ...opened, number });
  countUp(store);
  return true;
}

/**
 * Gives the file its next number: some numbers later, the log does not go with the copies that are made of it now. At a start it gets
 * one that no copy bears.
 */
export async function renumber(store: Store, file: string, isStart = false): Promise<void> {
  const { ino } = await stat(file);
  // Somebody has brought back another file while this one is open, and the log that lies there by now may be of that one.
  if (!isStart && ino !== (openedAs.get(file)?.ino ?? ino)) return;
  if (isStart) {
    openedAs.set(file, { ino, log: await inoOfLog(file) });
    // Without a number in it, the log is taken for the file's own. A note that is removed might come back after a power cut, and one that
    // a start with the administrator's rights has left can only be replaced.
    await replaceFile(noteOf(file), '');
  }
  if (!(await readNote(file))) giveNumber(store);
  await writeNote(store, file);
}

/** Others may be reading the old file for a while. */
const TRIES = 60;
const GAP_MS = 1000;

/**
 * To be called when somebody has brought back another file in the place of the open one, whose log still lies there. A copy of the last
 * hour bears a number with which that log would go, so it gets one that no copy bears.
 */
export async function partFromLog(store: Store, file: string): Promise<void> {
  const log = await inoOfLog(file);
  // One that has come along belongs to the file.
  if (log === undefined || log !== openedAs.get(file)?.log) return;
  giveNumber(store);
  for (let left = TRIES; left > 0 && !(await writeNote(store, file)); left--) await wait(GAP_MS);
}

/**
 * Whether somebody has written a backup into the open file itself, as "cp" does. `descriptor` stands for that file and has to stay open:
 * closing it would take the locks of the database.
 */
export function isOverwritten(file: string, descriptor: number): boolean {
  const opened = openedAs.get(file);
  const bytes = Buffer.alloc(NUMBER_AT + 4);
  const isThere = readSync(descriptor, bytes, 0, bytes.length, 0) === bytes.length;
  if (opened?.number === undefined || !isThere) return false;
  const changes = bytes.readUInt32BE(CHANGES_AT);
  openedAs.set(file, { ...opened, changes });
  // A copy of the last hour bears a number that would do.
  return !isOwner(bytes.readUInt32BE(NUMBER_AT), opened.number) || changes < (opened.changes ?? 0);
}

/** To be called once the file is closed. Another process may still have it open, and with it the log. */
export function endNote(file: string): void {
  if (!existsSync(`${file}-wal`)) rmSync(noteOf(file), { force: true });
}
