import { randomInt } from 'node:crypto';
import { closeSync, existsSync, openSync, readFileSync, readSync, rmSync } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import { renameFile } from '../../../platform/files/renameFile';
import { ONE_DAY } from '../../constants';
import { replaceFile } from '../files';
import type { Store } from './Store';

/*
 * A killed process leaves the write-ahead log (`-wal`) beside the database, and SQLite writes it into the file that is opened
 * there next, which ruins a restored backup. So the file gets a random number at each start and every hour, and a note beside it
 * holds the number of the file that the log belongs to. If the note is empty, the log belongs to the present file.
 */
const noteOf = (file: string): string => `${file}-number`;

const randomNumber = (): number => randomInt(1, 2 ** 31);

/** Offset of `user_version` in the file, 4 bytes: https://sqlite.org/fileformat2.html, 1.3 */
const NUMBER_AT = 60;

/**
 * Whether the write-ahead log belongs to another database than this file. False if the file's header is damaged, because the log
 * may hold an intact copy of it.
 */
export function isOtherFile(file: string, descriptor: number): boolean {
  const noted = existsSync(noteOf(file)) ? Number(readFileSync(noteOf(file), 'utf8')) : 0;
  const header = Buffer.alloc(NUMBER_AT + 4);
  readSync(descriptor, header, 0, header.length, 0);
  const isSound = header.toString('latin1').startsWith('SQLite format 3\0');
  return noted > 0 && isSound && header.readUInt32BE(NUMBER_AT) !== noted;
}

/**
 * Like `isOtherFile`, but opens and closes the file itself. Call this only before the process opens the database, because closing
 * the file releases all locks that the process has on it.
 */
function isOtherAtStart(file: string): boolean {
  let descriptor: number | undefined;
  try {
    descriptor = openSync(file, 'r');
    return isOtherFile(file, descriptor);
  } catch {
    // Opening the database then reports why the file cannot be read.
    return false;
  } finally {
    if (descriptor !== undefined) closeSync(descriptor);
  }
}

/**
 * Renames the write-ahead log if it belongs to another database, so that SQLite does not write it into this file. Call this
 * before the database is opened.
 */
export async function quarantineForeignWal(file: string): Promise<void> {
  const [log, aside] = [`${file}-wal`, `${file}-wal.foreign`];
  // Delete a log that was renamed more than 30 days ago, because deleted letters can be read in it.
  const { ctimeMs } = await stat(aside).catch(() => ({ ctimeMs: Infinity }));
  if (Date.now() - ctimeMs > 30 * ONE_DAY) await rm(aside, { force: true });
  if (!isOtherAtStart(file)) return;
  if (existsSync(log)) await renameFile(log, aside);
  await rm(`${file}-shm`, { force: true });
  await replaceFile(noteOf(file), '');
}

/**
 * Writes a new random number into the file, then into the note beside it. The next start compares the two to tell whether the
 * write-ahead log belongs to the file. Returns false, with an empty note, if another process kept the number from being written
 * into the file.
 */
export async function assignNewFileNumber(store: Store, file: string): Promise<boolean> {
  await replaceFile(noteOf(file), '');
  const number = randomNumber();
  store.run(`PRAGMA user_version = ${number}`);
  const [result] = store.rows<{ busy: number; log: number; checkpointed: number }>(
    'PRAGMA wal_checkpoint(passive)',
  );
  // `busy` must be checked too: while another process writes the log into the file, both counts are -1 and thus equal.
  if (result?.busy !== 0 || result.log !== result.checkpointed) return false;
  await replaceFile(noteOf(file), String(number));
  return true;
}

/**
 * Call this if the open file was replaced. Writes a random number into the note, so that the next start does not write the log
 * into the new file, even if that has the same number as the old one.
 */
export const disownLog = (file: string): Promise<void> => replaceFile(noteOf(file), String(randomNumber()));

/** Call this after the database is closed. If another process still has it open, the log and the note stay. */
export function removeWalOwnerNote(file: string): void {
  if (!existsSync(`${file}-wal`)) rmSync(noteOf(file), { force: true });
}
