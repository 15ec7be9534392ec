import {
  closeSync,
  copyFileSync,
  cpSync,
  mkdtempSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import {
  DataBase,
  endNote,
  forgetOpened,
  isExchanged,
  isOverwritten,
  noteOpened,
  partFromLog,
  renumber,
  setForeignLogAside,
} from '.';

const COUNT = 'SELECT count(*) AS count FROM Tag';

it('brings a database back from a backup whole, and after a sudden end the last changes with it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'db-'));
  const [file, backup] = [join(folder, 'a.db'), join(folder, 'backup')];
  const add = (dataBase: DataBase, count: number, bytes = 500) =>
    dataBase.run(
      'INSERT INTO Tag (name) SELECT hex(randomblob(?)) FROM json_each(?)',
      bytes,
      JSON.stringify(Array(count).fill(0)),
    );
  const store = new DataBase({ file });
  /** As the program does within some hours. */
  const goOn = async (by = store, path = file) => {
    for (let count = 0; count < 4; count++) await renumber(by, path);
  };
  await renumber(store, file);
  add(store, 10);
  store.rows('PRAGMA wal_checkpoint(passive)');
  copyFileSync(file, backup);
  // Some time later the program still runs.
  await goOn();
  add(store, 500);
  store.rows('PRAGMA wal_checkpoint(passive)');
  add(store, 300);

  /** As a process that is killed now leaves it. */
  const afterKill = async (change: (copy: string) => void) => {
    const killed = mkdtempSync(join(tmpdir(), 'killed-'));
    cpSync(folder, killed, { recursive: true });
    const copy = join(killed, 'a.db');
    change(copy);
    await setForeignLogAside(copy);
    const opened = new DataBase({ file: copy });
    const [state] = opened.rows('PRAGMA integrity_check');
    const found = { ...state, ...opened.row(COUNT) };
    opened.close();
    return found;
  };
  expect(await afterKill(() => {})).toEqual({ integrity_check: 'ok', count: 810 });
  expect(await afterKill((copy) => copyFileSync(backup, copy))).toEqual({ integrity_check: 'ok', count: 10 });

  // A copy of this hour has come back, and its number is no longer that of the log, in which older pages still stand.
  copyFileSync(file, `${file}.recent`);
  store.run('PRAGMA user_version = 5000');
  const reader = new DataBase({ file, role: 'worker' });
  reader.run('BEGIN');
  reader.row(COUNT);
  await renumber(store, file);
  const recent = await afterKill((copy) => copyFileSync(`${file}.recent`, copy));
  expect(recent).toEqual({ integrity_check: 'ok', count: 510 });
  reader.close();

  // Another process is just writing its log into the file.
  const busy = Object.create(store, {
    rows: { value: () => [{ busy: 1, log: -1, checkpointed: -1 }] },
  }) as DataBase;
  await goOn(busy);
  expect(await afterKill(() => {})).toEqual({ integrity_check: 'ok', count: 810 });

  // A backup of the whole folder, made while the program was closed, brings no log.
  const closed = mkdtempSync(join(tmpdir(), 'closed-'));
  cpSync(folder, closed, { recursive: true });
  const ended = new DataBase({ file: join(closed, 'a.db') });
  ended.close();
  endNote(join(closed, 'a.db'));
  await renumber(store, file, true);
  add(store, 5);
  const comeBack = await afterKill((copy) => cpSync(closed, join(copy, '..'), { recursive: true }));
  expect(comeBack).toEqual({ integrity_check: 'ok', count: 810 });

  // The log of a later session holds pages that seem to fit: the file would look sound, without what came between.
  const sessions = join(mkdtempSync(join(tmpdir(), 'sessions-')), 'a.db');
  const inSession = async (count: number, bytes: number, isKilled = false) => {
    const session = new DataBase({ file: sessions });
    await renumber(session, sessions, true);
    add(session, count, bytes);
    if (isKilled) return session;
    session.close();
    endNote(sessions);
    return undefined;
  };
  await inSession(271, 5);
  copyFileSync(sessions, `${sessions}.backup`);
  await inSession(9, 5);
  const killed = await inSession(5, 1500, true);
  const earlierSession = await afterKill((copy) => {
    for (const part of ['-wal', '-number']) copyFileSync(sessions + part, copy + part);
    copyFileSync(`${sessions}.backup`, copy);
  });
  expect(earlierSession).toEqual({ integrity_check: 'ok', count: 271 });
  killed?.close();

  // The next start was killed as well, before it had numbered the file: the note is older than the log.
  const twice = await afterKill((copy) => {
    new DataBase({ file: copy }).close();
    const start = new DataBase({ file: copy });
    add(start, 50);
    const log = readFileSync(`${copy}-wal`);
    start.close();
    writeFileSync(`${copy}-wal`, log);
    copyFileSync(backup, copy);
  });
  expect(twice).toEqual({ integrity_check: 'ok', count: 10 });

  // A folder of the version before, which wrote no notes, comes with its log and is laid over one that has a note.
  const earlier = join(mkdtempSync(join(tmpdir(), 'earlier-')), 'a.db');
  const unnoted = new DataBase({ file: earlier });
  add(unnoted, 20);
  const laidOver = await afterKill((copy) => {
    for (const part of ['', '-wal']) copyFileSync(earlier + part, copy + part);
  });
  expect(laidOver).toEqual({ integrity_check: 'ok', count: 20 });
  unnoted.close();

  // The whole folder is copied while the program runs, and the number changes meanwhile.
  for (const late of ['a.db', 'a.db-number']) {
    const early = mkdtempSync(join(tmpdir(), 'early-'));
    cpSync(folder, early, { recursive: true });
    const { count } = store.row<{ count: number }>(COUNT)!;
    await renumber(store, file);
    const whole = await afterKill((copy) => {
      for (const name of ['a.db', 'a.db-number'])
        copyFileSync(join(name === late ? folder : early, name), join(copy, '..', name));
    });
    expect(whole).toEqual({ integrity_check: 'ok', count });
  }
  store.close();

  // A whole folder, copied while the program ran, is laid over the one of a program that goes on for a while.
  const running = join(mkdtempSync(join(tmpdir(), 'running-')), 'a.db');
  const hidden = new DataBase({ file: running });
  await renumber(hidden, running, true);
  add(hidden, 7);
  const copied = mkdtempSync(join(tmpdir(), 'copied-'));
  cpSync(join(running, '..'), copied, { recursive: true });
  await goOn(hidden, running);
  for (const name of ['a.db', 'a.db-wal', 'a.db-number'])
    renameSync(join(copied, name), join(running, '..', name));
  await goOn(hidden, running);
  hidden.close();
  endNote(running);
  await setForeignLogAside(running);
  const broughtBack = new DataBase({ file: running });
  expect(broughtBack.row(COUNT)).toEqual({ count: 7 });
  broughtBack.close();
});

it('keeps a copy of this hour whole that comes back while the program runs', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'db-')), 'a.db');
  const store = new DataBase({ file });
  noteOpened(file);
  await renumber(store, file, true);
  const add = (dataBase: DataBase) =>
    dataBase.run(
      'INSERT INTO Tag (name) SELECT hex(randomblob(500)) FROM json_each(?)',
      JSON.stringify(Array(1500).fill(0)),
    );
  add(store);
  store.rows('PRAGMA wal_checkpoint(passive)');
  copyFileSync(file, `${file}.copy`);
  store.run('DELETE FROM Tag WHERE id % 2 = 0');
  new DataBase({ file, role: 'worker' }).close();
  expect(isExchanged(file)).toBe(false);
  renameSync(`${file}.copy`, file);

  // Whoever opened it now would write the log of the old one into it.
  expect(() => add(new DataBase({ file, role: 'worker' }))).toThrow('заменён');
  await partFromLog(store, file);
  store.run('DELETE FROM Tag WHERE id % 3 = 0');
  store.close();
  endNote(file);
  forgetOpened();
  await setForeignLogAside(file);
  const next = new DataBase({ file });
  const found = { ...next.rows('PRAGMA integrity_check')[0], ...next.row(COUNT) };
  expect(found).toEqual({ integrity_check: 'ok', count: 1500 });
  next.close();
});

it('notices that a copy of this hour is written into the open database', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'db-')), 'a.db');
  const main = new DataBase({ file });
  const worker = new DataBase({ file, role: 'worker' });
  await renumber(main, file, true);
  const descriptor = openSync(file, 'r');
  const isNoticedAfterWork = () => {
    for (const store of [main, worker]) {
      store.run('INSERT INTO Tag (name) VALUES (hex(randomblob(9000)))');
      store.rows('PRAGMA wal_checkpoint(passive)');
    }
    return isOverwritten(file, descriptor);
  };
  expect(isNoticedAfterWork()).toBe(false);
  copyFileSync(file, `${file}.copy`);
  expect(isNoticedAfterWork()).toBe(false);
  copyFileSync(`${file}.copy`, file);
  expect(isOverwritten(file, descriptor)).toBe(true);
  for (const store of [main, worker]) store.close();
  closeSync(descriptor);
});
