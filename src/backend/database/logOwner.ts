import { randomInt } from 'node:crypto';
import { existsSync, readSync, rmSync } from 'node:fs';
import { open, readFile, rm, stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { renameFile } from '../../../platform/files/renameFile';
import { ONE_DAY } from '../../constants';
import { isGone, replaceFile } from '../files';
import type { Store } from './Store';

/*
 * A process that is killed leaves the log of its last changes beside the database. It holds whole pages, and whoever opens the file
 * next writes them into it: also into one that was brought back from a backup meanwhile, which is ruined by that, or loses rows and
 * still looks sound. So the file bears a number that counts up now and then, and a note beside it says which number goes with the
 * log. The note ends with the log, and the next one begins at a number of its own: one that came back with a backup would
 * otherwise speak for a log that did not.
 *
 * A folder that came whole from elsewhere, with a log but no note, may have been laid over one that has a note. The pages in its log
 * bear the number of the file, and it stays.
 */

/** Where the file has its "user version", of four bytes: https://sqlite.org/fileformat2.html, 1.3 */
const NUMBER_AT = 60;
/** The same for the "file change counter", which never goes down, and up when another process writes than before. */
const CHANGES_AT = 24;
/** What stands before the pages of the log, and before each of them: 4.1 and 4.2 */
const [LOG_HEADER, PAGE_HEADER] = [32, 24];
const [PAGE_SIZE_AT, SALT_AT, PAGE_SALT_AT] = [8, 16, 8];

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

/** The number that the file would have with its log; nothing when the log does not hold the page with it. */
async function numberInLog(file: string): Promise<number | undefined> {
  const handle = await open(`${file}-wal`).catch(() => undefined);
  const readAt = async (place: number) => {
    const read = await handle?.read(Buffer.alloc(PAGE_HEADER + NUMBER_AT + 4), 0, undefined, place);
    return read?.bytesRead === read?.buffer.length ? read?.buffer : undefined;
  };
  try {
    const header = await readAt(0);
    // None in a log that a power cut has left empty.
    const pageSize = header?.readUInt32BE(PAGE_SIZE_AT);
    let number: number | undefined;
    for (let place = LOG_HEADER; header && pageSize; place += PAGE_HEADER + pageSize) {
      const page = await readAt(place);
      // Behind the pages of this log stand those of an earlier one, which it is writing over.
      if (page?.readUInt32BE(PAGE_SALT_AT) !== header.readUInt32BE(SALT_AT)) break;
      if (page.readUInt32BE(0) === 1) number = page.readUInt32BE(PAGE_HEADER + NUMBER_AT);
    }
    return number;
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
  if (number === undefined || isOwner(number, noted)) return;
  const inLog = await numberInLog(file);
  if (existsSync(log) && (inLog === undefined || !isOwner(inLog, number))) {
    await renameFile(log, aside);
    await rm(`${file}-shm`, { force: true });
  }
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

/** Notes the file's number, and gives it the next one. False while the number may still stand in the log alone. */
async function writeNote(store: Store, file: string): Promise<boolean> {
  const [written] = store.rows<{ busy: number; log: number; checkpointed: number }>(
    'PRAGMA wal_checkpoint(passive)',
  );
  // While another process writes the log into the file, both counts are -1.
  if (written?.busy !== 0 || written.log !== written.checkpointed) return false;
  const { number } = store.row<{ number: number }>('SELECT user_version AS number FROM pragma_user_version')!;
  await replaceFile(noteOf(file), String(number));
  const opened = openedAs.get(file);
  if (opened) openedAs.set(file, { ...opened, number });
  store.run(`PRAGMA user_version = ${number + 1}`);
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
