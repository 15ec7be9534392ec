/*
 * Opens real SQLite files in temporary directories and checks what the connection promises: setup,
 * atomic commands, binding of values, waiting for other processes and sealing of secrets. `open`
 * puts each connection into `opened`, which is emptied and closed after each test. `console.error`
 * is replaced by a silent spy, which also lets a test read what was logged. Many queries pass
 * `true` as second argument, because without it a failed query returns an empty list, which an
 * expectation could mistake for a result.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { buildBundle } from '../../../test/buildBundle';
import { makeSecretKey, secretsIn } from '../secrets';
import { DataBase, OpenError, runDbQuery, TABLE_VERSION_CURRENT, type DataBaseOptions } from '.';

const opened: DataBase[] = [];
/**
 * Each call makes a directory of its own, so the `-wal` and `-shm` files of one test never mix
 * with those of another, and a test can read the whole directory.
 */
const newFile = () => join(mkdtempSync(join(tmpdir(), 'db-')), 'a.db');
function open(options: DataBaseOptions): DataBase {
  // If the constructor throws, nothing is pushed, so the cleanup meets only connections that did
  // open.
  opened.push(new DataBase(options));
  return opened.at(-1)!;
}

// `void` keeps the spy from being returned: Vitest would take a returned function for a cleanup
// and call it.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => {
  for (const dataBase of opened.splice(0)) dataBase.close();
  vi.restoreAllMocks();
});

describe('a new file', () => {
  it('is complete, and opening it again changes nothing', () => {
    const file = newFile();
    const one = open({ file });
    // Each call opens the file five more times in the role `main`, so the setup of an existing
    // file runs before each read.
    const state = () =>
      ['sqlite_master', 'user_params', 'sign_profiles', 'journal_params', 'ConnectionType'].map((table) =>
        open({ file }).executeQuery(`SELECT * FROM ${table}`, true),
      );
    expect(one.getTableVersion()).toBe(TABLE_VERSION_CURRENT);
    expect(one.checkFirstStart()).toBe(true);
    const before = state();
    expect(before.map((rows) => rows.length)).toEqual([expect.any(Number), 2, 1, 1, 3]);
    expect(state()).toEqual(before);
    // SQLite refuses a query whose `INDEXED BY` index is missing or unusable, so this line needs
    // no expectation.
    one.executeQuery('SELECT * FROM Preview INDEXED BY preview_by_from_desc ORDER BY "from" DESC', true);
  });

  it('gives each connection its own decrypted attachments, in memory only', () => {
    const file = newFile();
    // The order matters: `main` creates the file, and a worker throws if it is missing.
    const [main, worker] = [open({ file }), open({ file, role: 'worker' })];
    worker.executeCommand(
      'INSERT INTO AttachmentEncryptedContent (attachId, content) VALUES (1, ?)',
      true,
      'secret',
    );
    expect(main.executeQuery('SELECT * FROM AttachmentEncryptedContent', true)).toEqual([]);
    expect(worker.executeQuery('PRAGMA temp_store', true)).toEqual([{ temp_store: 2 }]);
  });

  it('is not made by a worker', () => {
    const file = newFile();
    expect(() => open({ file, role: 'worker' })).toThrow(`Database is not opened! (${file})`);
    expect(existsSync(file)).toBe(false);
  });
});

describe('statements', () => {
  const names = (dataBase: DataBase) =>
    dataBase.executeQuery<{ name: string }>('SELECT name FROM "Group"').map(({ name }) => name);
  const add = (name: string) => ({ text: `INSERT INTO "Group" (name, UID) VALUES (?, '')`, values: [name] });

  it('of a list run all or not at all, each with its own values', () => {
    const dataBase = open({ file: newFile() });
    // `changes` counts commands, not rows: the two inserts and the update of both rows would make
    // 1 + 1 + 2 = 4.
    expect(dataBase.executeCommand([add('a'), add("b'"), 'UPDATE "Group" SET UID = name'])).toEqual({
      changes: 3,
    });
    // The second command can be prepared, as NOT NULL is checked only when it runs. So 'c' is
    // already inserted at the failure and must be rolled back.
    const broken = [add('c'), `INSERT INTO "Group" (name) VALUES ('d')`];
    expect(dataBase.executeCommand(broken)).toBeUndefined();
    expect(() => dataBase.executeCommand(broken, true)).toThrow('NOT NULL');
    expect(names(dataBase)).toEqual(['a', "b'"]);
  });

  it('that fail inside a transaction undo all of it, also without the switch', () => {
    const dataBase = open({ file: newFile() });
    const work = () => {
      dataBase.executeCommand([add('a')]);
      // Outside a transaction this would only be logged. Here `attempt` throws again, since
      // otherwise `work` would end normally and 'a' would be committed.
      dataBase.executeCommand('INSERT INTO nowhere VALUES (1)');
    };
    expect(() => dataBase.transaction(work)).toThrow('nowhere');
    expect(names(dataBase)).toEqual([]);
  });

  it('for which the disk has no room undo all around them, and nothing follows that was planned for the end', () => {
    const dataBase = open({ file: newFile() });
    const removeFiles = vi.fn();
    // SQLite does not set the limit below the present size of the file, so the file merely stops
    // growing. The small row still fits, the blob of a million bytes does not.
    dataBase.executeQuery('PRAGMA max_page_count = 1');
    const work = () => {
      dataBase.executeCommand([add('a')]);
      dataBase.afterCommit(removeFiles);
      // SQLite itself rolls back the outer transaction on a full disk. The inner `transaction`
      // then finds none open and drops the planned callback, which its `finally` would otherwise
      // run.
      dataBase.transaction(() => dataBase.run(`INSERT INTO "Group" (name, UID) VALUES (zeroblob(1e6), '')`));
    };
    expect(() => dataBase.transaction(work)).toThrow('full');
    expect([names(dataBase), removeFiles.mock.calls]).toEqual([[], []]);
  });

  it('take numbers, switches and dates as they are', () => {
    const dataBase = open({ file: newFile() });
    const day = new Date('2024-05-06T07:08:09.010Z');
    // 389 is bound as a BigInt, so the text column gets '389' and not '389.0'. `unused` has no
    // placeholder, so its value, which could not be bound, does no harm.
    dataBase.executeCommand(
      'INSERT INTO Preview (folderId, popUID, isSigned, date) VALUES (@f, @p, @s, @d)',
      true,
      {
        f: 1,
        p: 389,
        s: true,
        d: day,
        unused: [{}],
      },
    );
    expect(
      dataBase.executeQuery('SELECT popUID, isSigned, date FROM Preview WHERE popUID = ?', true, 389),
    ).toEqual([{ popUID: '389', isSigned: 1, date: day.toISOString() }]);
  });

  it('fail after the end, with the reason on the error output but never a value', () => {
    const dataBase = open({ file: newFile() });
    dataBase.executeCommand('INSERT INTO nowhere VALUES (?)', false, 'my password');
    dataBase.close();
    // A second `close` finds no connection and does nothing.
    dataBase.close();
    expect(dataBase.executeQuery('SELECT 1')).toEqual([]);
    expect(() => dataBase.executeQuery('SELECT 1', true)).toThrow('Database is already closed');
    expect(dataBase.isTableExists('Preview')).toBe(false);
    // Joins the arguments of all logged calls, so the value would be found in the label, the
    // statement or the error message alike.
    expect(vi.mocked(console.error).mock.calls.flat().join()).not.toContain('my password');
  });
});

describe('beside other processes', () => {
  let program: string;
  beforeAll(async () => {
    program = await buildBundle(join(import.meta.dirname, 'countUp.fixture.ts'));
  });
  afterAll(() => rmSync(dirname(program), { recursive: true }));
  const aCounter = (options?: DataBaseOptions) => {
    const dataBase = open({ file: newFile(), ...options });
    dataBase.executeCommand(`INSERT INTO user_params VALUES ('counter', '0')`, true);
    // Asks SQLite for the path, as `options` may replace the file made here. The first row is the
    // main database.
    const [{ file } = { file: '' }] = dataBase.executeQuery<{ file: string }>('PRAGMA database_list', true);
    return { dataBase, file };
  };
  // A missing row gives NaN, which fails both comparisons that use this.
  const counted = (dataBase: DataBase) =>
    Number(
      dataBase.executeQuery<{ value: string }>(
        `SELECT value FROM user_params WHERE name = 'counter'`,
        true,
      )[0]?.value,
    );

  it('loses no change when three write the same row', async () => {
    const { dataBase, file } = aCounter();
    // The promise rejects if the child exits with an error, so a failed child cannot pass
    // unnoticed.
    const count = () => promisify(execFile)(process.execPath, [program, file, '100']);
    await Promise.all([count(), count(), count()]);
    expect(counted(dataBase)).toBe(300);
  });

  it('gets its turn while another writes without a pause', async () => {
    const { dataBase, file } = aCounter({ busyMs: 2000 });
    const other = spawn(process.execPath, [program, file, '1000000'], { stdio: 'ignore' });
    try {
      // Waits until the other process is really writing; before that, the turns below would meet
      // no competition.
      await expect.poll(() => counted(dataBase)).toBeGreaterThan(10);
      for (let turn = 0; turn < 8; turn++) dataBase.addFirstStart();
    } finally {
      // Runs after a failed expectation too, so the child does not go on writing after the test.
      other.kill('SIGKILL');
      await once(other, 'exit');
    }
  });
});

describe('secrets', () => {
  // The name looks like a password field inside JSON and must come back unchanged. The password
  // holds a quote, which JSON escapes, and letters outside ASCII.
  const PROFILE = { name: 'a "proxyPassword":"x"', settingsCMS: { proxyPassword: 'про"кси' } };

  it('are sealed by every way into the file and read back as they were typed', () => {
    const file = newFile();
    const dataBase = open({ file });
    const columns = '(id, name, port, password)';
    runDbQuery(dataBase, {
      query: `INSERT OR REPLACE INTO ldap_connection_params ${columns} VALUES (?, ?, ?, ?)`,
      bindParams: [1, 'book', '389', 'ldap-secret'],
    });
    dataBase.saveImportedProfiles([PROFILE]);
    const [book] = runDbQuery(dataBase, { query: 'SELECT * FROM ldap_connection_params' }) as object[];
    expect(book).toMatchObject({ name: 'book', port: '389', password: 'ldap-secret' });
    const [row] = dataBase.executeQuery<{ profile: string }>('SELECT profile FROM sign_profiles');
    expect(JSON.parse(row!.profile)).toEqual(PROFILE);

    // Reads each file of the directory, because in WAL mode fresh rows may still be only in the
    // `-wal` file.
    const raw = readdirSync(dirname(file)).map((name) => readFileSync(join(dirname(file), name), 'utf8'));
    expect(raw.join()).toContain('sealed:1:');
    // Looks for only the part of the password after the quote, since the escaped form in JSON
    // would not match the whole.
    expect(raw.join()).not.toMatch(/ldap-secret|кси/);
  });

  it('stay closed in a copy that has no key', () => {
    const file = newFile();
    open({ file }).executeCommand(
      `INSERT INTO MailAccount (email, password) VALUES ('a@b.ru', 'secret')`,
      true,
    );
    const otherKey = join(dirname(file), 'other.key');
    makeSecretKey(otherKey);
    const copy = open({ file, secrets: secretsIn(otherKey) });
    // With another key the row can still be read: the email is intact, and the password comes back
    // empty instead of as sealed text or an error.
    expect(copy.executeQuery('SELECT email, password FROM MailAccount')).toEqual([
      { email: 'a@b.ru', password: '' },
    ]);
  });
});

it('says when a file is no database, and leaves it alone', () => {
  const file = newFile();
  // SQLite takes an empty file for a new database, so this one gets 15 × 100 = 1500 characters.
  const text = 'not a database '.repeat(100);
  writeFileSync(file, text);
  expect(() => open({ file })).toThrow(OpenError);
  expect(readFileSync(file, 'utf8')).toBe(text);
});
