import { randomInt } from 'node:crypto';
import { open, readFile, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { renameFile } from '../../../platform/files/renameFile';
import { flushToDisk, isGone, replaceFile } from '../files';
import { OpenError } from './OpenError';
import type { Store } from './Store';

/*
 * A process that is killed leaves the log of its last changes beside the database. It holds whole pages, and whoever opens the file
 * next writes them into it: also into one that was brought back from a backup meanwhile, which is ruined by that. So the file bears
 * a number that changes now and then, and a note beside it says with which one the log goes.
 */

/** Where the file has its "user version", of four bytes: https://sqlite.org/fileformat2.html, 1.3 */
const NUMBER_AT = 60;

const RETURN_IT = ', верните его из резервной копии и повторите попытку';

const noteOf = (file: string): string => `${file}-number`;

/** Several while it is not sure which of them has reached the file; nothing without a note. */
async function readNote(file: string): Promise<number[] | undefined> {
  const text = await readFile(noteOf(file), 'utf8').catch(() => '');
  const numbers = text.split(' ').map(Number);
  return text && numbers.every(Number.isInteger) ? numbers : undefined;
}

async function writeNote(file: string, numbers: readonly number[]): Promise<void> {
  await replaceFile(noteOf(file), numbers.join(' '));
  // After a power cut the file must not bear a number that the note lacks. Some systems keep that order, and open no folders.
  await flushToDisk(dirname(file)).catch(() => {});
}

/** Nothing for a file without content. */
async function numberIn(file: string): Promise<number | undefined> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(4), 0, 4, NUMBER_AT);
    return bytesRead === 4 ? buffer.readUInt32BE() : undefined;
  } finally {
    await handle.close();
  }
}

/**
 * Puts the log of another file out of the way. Fails when the file has vanished or lost its content: an empty one would be made in its
 * place, and the user would find nothing of his. Only while no connection of this process is open: closing the file here would take
 * its locks.
 */
export async function setForeignLogAside(file: string): Promise<void> {
  const [log, aside] = [`${file}-wal`, `${file}-wal.foreign`];
  const noted = await readNote(file);
  if (!noted) return;
  const number = await numberIn(file).catch((cause: unknown) => {
    throw new OpenError(file, isGone(cause) ? new Error(`Файл базы данных пропал${RETURN_IT}`) : cause);
  });
  if (number === undefined) throw new OpenError(file, new Error(`Файл базы данных пуст${RETURN_IT}`));
  if (noted.includes(number)) {
    // Deleted letters can still be read in it.
    await rm(aside, { force: true });
    return;
  }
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
  const [result] = store.rows<{ log: number; checkpointed: number }>('PRAGMA wal_checkpoint(passive)');
  if (result && result.log === result.checkpointed) await writeNote(file, [next]);
}
