/*
 * Checks with real SQLite files in temporary folders that a write-ahead log reaches only the
 * database it belongs to. A sudden end is simulated by copying the folder while the database is
 * open: the copy then holds the file, its log and the note as a killed process leaves them. The
 * scenarios put a backup in place of the file, then either open the result as the next start does
 * and count the `Tag` rows, or ask directly whether the file is still the same.
 */
import { closeSync, copyFileSync, cpSync, mkdtempSync, openSync, renameSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import {
  DataBase,
  disownLog,
  removeWalOwnerNote,
  forgetOpened,
  isDatabaseFileReplaced,
  isOtherFile,
  noteOpened,
  assignNewFileNumber,
  quarantineForeignWal,
} from './';

const newFile = (): string => join(mkdtempSync(join(tmpdir(), 'db-')), 'a.db');

/**
 * `json_each` yields a row for each element of the array, so `count` zeros insert `count` tags.
 * `hex` doubles the length: 500 random bytes become 1,000 characters.
 */
const add = (store: DataBase, count: number, bytes = 500) =>
  store.run(
    'INSERT INTO Tag (name) SELECT hex(randomblob(?)) FROM json_each(?)',
    bytes,
    JSON.stringify(Array(count).fill(0)),
  );

const checkpoint = (store: DataBase) => store.rows('PRAGMA wal_checkpoint(passive)');

/** Opens the file as the next start does, and returns what it finds. */
async function nextStart(file: string) {
  // Must come before the opening, because SQLite would then write a log that was left there into
  // the file.
  await quarantineForeignWal(file);
  const store = new DataBase({ file });
  const found = {
    ...store.row('PRAGMA integrity_check'),
    ...store.row('SELECT count(*) AS count FROM Tag'),
  };
  store.close();
  return found;
}

/** Returns what the next start finds if the process is killed now and `change` modifies the file. */
function afterKill(file: string, change = (_copy: string) => {}) {
  const killed = mkdtempSync(join(tmpdir(), 'killed-'));
  cpSync(dirname(file), killed, { recursive: true });
  const copy = join(killed, 'a.db');
  change(copy);
  return nextStart(copy);
}

it('opens a restored backup whole, and after a sudden end the last changes with the file', async () => {
  const file = newFile();
  const backup = `${file}.backup`;
  const store = new DataBase({ file });
  await assignNewFileNumber(store, file);
  add(store, 10);
  checkpoint(store);
  copyFileSync(file, backup);
  await assignNewFileNumber(store, file);
  add(store, 500);
  checkpoint(store);
  add(store, 300);
  // 10 + 500 + 300 rows. The last 300 were added after the checkpoint, so they survive only if the
  // log is used.
  expect(await afterKill(file)).toEqual({ integrity_check: 'ok', count: 810 });
  const restore = (copy: string) => copyFileSync(backup, copy);
  // The backup carries the first number and the note the second, so the log is set aside and only
  // the first 10 rows remain.
  expect(await afterKill(file, restore)).toEqual({ integrity_check: 'ok', count: 10 });

  // While another process reads, the new number stays in the log.
  const reader = new DataBase({ file, role: 'worker' });
  add(store, 5);
  reader.run('BEGIN');
  reader.row('SELECT count(*) FROM Tag');
  add(store, 5);
  // The reader's snapshot is older than the new number, so the checkpoint cannot finish. The note
  // stays empty, and the next start uses the log: 810 + 5 + 5 = 820.
  expect(await assignNewFileNumber(store, file)).toBe(false);
  expect(await afterKill(file)).toEqual({ integrity_check: 'ok', count: 820 });
  reader.close();
  expect(await assignNewFileNumber(store, file)).toBe(true);
  expect(await afterKill(file, restore)).toEqual({ integrity_check: 'ok', count: 10 });
  store.close();
});

it('keeps the log of a later session out of a backup that its pages seem to fit', async () => {
  const file = newFile();
  const inSession = async (count: number, bytes: number) => {
    const session = new DataBase({ file });
    await assignNewFileNumber(session, file);
    add(session, count, bytes);
    return session;
  };
  const end = (session: DataBase) => {
    session.close();
    removeWalOwnerNote(file);
  };
  end(await inSession(271, 5));
  const backup = mkdtempSync(join(tmpdir(), 'backup-'));
  cpSync(dirname(file), backup, { recursive: true });
  end(await inSession(9, 5));
  const killed = await inSession(5, 1500);
  // `cpSync` overwrites files but deletes none, so the log and the note of the third session stay
  // beside the restored file.
  const restored = await afterKill(file, (copy) => cpSync(backup, dirname(copy), { recursive: true }));
  expect(restored).toEqual({ integrity_check: 'ok', count: 271 });
  end(killed);
});

it('keeps a backup whole that takes the place of the open file, even one with the same number', async () => {
  const file = newFile();
  const store = new DataBase({ file });
  noteOpened(file);
  await assignNewFileNumber(store, file);
  add(store, 1500);
  checkpoint(store);
  copyFileSync(file, `${file}.copy`);
  // These rows are deleted after the copy was made, so the copy still has all 1,500.
  store.run('DELETE FROM Tag WHERE id % 2 = 0');
  new DataBase({ file, role: 'worker' }).close();
  expect(isDatabaseFileReplaced(file)).toBe(false);
  renameSync(`${file}.copy`, file);

  // Another connection would write the log of the old file into the new one.
  expect(() => new DataBase({ file, role: 'worker' })).toThrow('заменён');
  // The copy has the same number as the note, so without this the next start could take a log of
  // the old file for its own.
  await disownLog(file);
  store.run('DELETE FROM Tag WHERE id % 3 = 0');
  store.close();
  removeWalOwnerNote(file);
  forgetOpened();
  expect(await nextStart(file)).toEqual({ integrity_check: 'ok', count: 1500 });
});

it('notices that a backup is written into the open file', async () => {
  const file = newFile();
  const store = new DataBase({ file });
  await assignNewFileNumber(store, file);
  const descriptor = openSync(file, 'r');
  copyFileSync(file, `${file}.copy`);
  await assignNewFileNumber(store, file);
  add(store, 10);
  checkpoint(store);
  // New rows and a checkpoint change the file, but not its number.
  expect(isOtherFile(file, descriptor)).toBe(false);
  // Unlike `renameSync`, this overwrites the same file, so the open descriptor sees the older
  // number.
  copyFileSync(`${file}.copy`, file);
  expect(isOtherFile(file, descriptor)).toBe(true);
  store.close();
  // Closed after the store, because closing a descriptor can release the locks that the process
  // holds on the file.
  closeSync(descriptor);
});
