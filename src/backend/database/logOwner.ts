import { randomInt } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { open, readFile, rm, stat } from 'node:fs/promises';
import { renameFile } from '../../../platform/files/renameFile';
import { ONE_DAY } from '../../constants';
import { isGone, replaceFile } from '../files';
import type { Store } from './Store';

/*
 * A process that is killed leaves the log of its last changes beside the database. It holds whole pages, and whoever opens the file
 * next writes them into it: also into one that was brought back from a backup meanwhile, which is ruined by that. So the file bears
 * a number that changes now and then, and a note beside it says with which one the log goes. The note ends with the log: one that
 * came back with a backup would otherwise speak for a log that did not.
 */

/** Where the file has its "user version", of four bytes: https://sqlite.org/fileformat2.html, 1.3 */
const NUMBER_AT = 60;

const noteOf = (file: string): string => `${file}-number`;

/** Several while it is not sure which of them has reached the file; nothing without a note. */
async function readNote(file: string): Promise<number[] | undefined> {
  const text = await readFile(noteOf(file), 'utf8').catch((error: unknown) => {
    if (isGone(error)) return '';
    throw error;
  });
  const numbers = text.split(' ').map(Number);
  return text && numbers.every(Number.isInteger) ? numbers : undefined;
}

/** On the disk afterwards: the file must never bear a number that the note lacks. */
const writeNote = (file: string, numbers: readonly number[]): Promise<void> =>
  replaceFile(noteOf(file), numbers.join(' '));

/** Nothing for a file that has none, or cannot be read: opening it tells why. */
async function numberIn(file: string): Promise<number | undefined> {
  const handle = await open(file).catch(() => undefined);
  try {
    const read = await handle?.read(Buffer.alloc(4), 0, 4, NUMBER_AT);
    return read?.bytesRead === 4 ? read.buffer.readUInt32BE() : undefined;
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
  // Its own file may still lie somewhere under another name. But deleted letters can be read in it, too.
  const { ctimeMs } = await stat(aside).catch(() => ({ ctimeMs: Infinity }));
  if (Date.now() - ctimeMs > 30 * ONE_DAY) await rm(aside, { force: true });
  const noted = await readNote(file).catch(() => undefined);
  const number = noted && (await numberIn(file));
  if (!noted || number === undefined || noted.includes(number)) return;
  const { size } = await stat(log).catch(() => ({ size: 0 }));
  if (size > 0) {
    await renameFile(log, aside);
    await rm(`${file}-shm`, { force: true });
  }
  await rm(noteOf(file), { force: true });
}

/** Gives the file its next number: from then on the log does not go with the copies that were made of it before. */
export async function renumber(store: Store, file: string): Promise<void> {
  const next = randomInt(1, 2 ** 31);
  const noted = await readNote(file);
  if (noted) await writeNote(file, [...noted, next]);
  store.run(`PRAGMA user_version = ${next}`);
  const [result] = store.rows<{ busy: number; log: number; checkpointed: number }>(
    'PRAGMA wal_checkpoint(passive)',
  );
  // While another process writes its log into the file, both counts are -1, and the number may come later.
  if (result?.busy === 0 && result.log === result.checkpointed) await writeNote(file, [next]);
}

/** To be called once the file is closed. Another process may still have it open, and with it the log. */
export function endNote(file: string): void {
  if (!existsSync(`${file}-wal`)) rmSync(noteOf(file), { force: true });
}
