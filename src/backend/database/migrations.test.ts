/*
 * Builds database files in the state in which earlier versions of the program could have left
 * them, opens them through `DataBase`, and checks what that opening, which upgrades and repairs
 * the file, has made of the rows. Most tests take the same path: `oldFile` writes the tables and
 * sample rows, `change` bends them with plain SQL, and `contents` opens the file, reads it and
 * closes it again. Opening a file a second time shows whether a repair runs only once or leaves
 * its own result alone. The tests share the sample rows and the messages directory, but each
 * database file has a directory of its own.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, sep } from 'node:path';
import Sqlite from 'better-sqlite3';
import { beforeEach, expect, it, vi } from 'vitest';
import { DEFAULT_MESSAGES_DIR } from '../../constants/paths';
import { DataBase, TABLE_VERSION_CURRENT } from '.';
import { createIndexes, createTable, quoted, TABLES, type Table } from './schema';

/** Columns that were added after the version. */
const LATER = {
  3050500: ['MailAccount.login', 'MailAccount.incomeProtocol', 'MailAccount.hideReports', 'Preview.popUID'],
  3020000: [
    'MailAccount.eraseMailFromServer',
    'MailAccount.inactive',
    'MailAccount.encryptOutgoingForMyself',
    'MailAccount.otherParams',
    'MailAccount.addSignInfoToLetters',
    'MailAccount.errorCount',
    'Preview.localMessage',
    'Preview.signingTime',
    'Preview.verifyTime',
    'Preview.isReport',
    'Thread.localMessagesCount',
    'local_contacts.UID',
    'Folder.local',
  ],
};

/** Tables that files of earlier versions do not have. */
const NEW_TABLES = [
  'PreviewTextChanges',
  'PopUidMovedAway',
  'UnsettledPreview',
  'UnsentFlags',
  'UnfiledPreview',
  'MailingUnderWay',
  'PreviewForRules',
  'LetterOfRule',
  'RuleRetry',
  'TrustedServiceChain',
  'MountPoint',
];

/**
 * Sample rows by table. The ids and UIDs (id + 100, so 112, 115 and 116) are written out in the
 * expected results of many tests, so a change here must be followed there. `plain-secret` is also
 * searched for in the raw bytes of the files. The key `mailDefauitFolders` and the text that is
 * not JSON are input for the repair of `otherParams`.
 */
const ROWS: Record<string, Record<string, unknown>[]> = {
  MailAccount: [
    {
      id: 3,
      email: 'a@b.ru',
      password: 'plain-secret',
      otherParams: '{"mailDefauitFolders":{"Sent":1},"x":2}',
    },
    { id: 4, email: 'c@d.ru', password: null, otherParams: 'no JSON' },
  ],
  Folder: [{ id: 8, accountId: 3, name: 'INBOX', flags: 16 }],
  Preview: [12, 15, 16].map((id) => ({
    id,
    folderId: 8,
    accountId: 3,
    UID: id + 100,
    subject: `№${id}`,
    threadId: 2,
  })),
  Message: [12, 15, 16].map((previewId) => ({ previewId, content: Buffer.from(`source ${previewId}`) })),
  Attachment: [{ id: 5, previewId: 15, filename: 'счёт.pdf', contentPath: 'a/b' }],
  References: [{ previewId: 16, refMessageId: '<1@b.ru>' }],
  ReportsInfo: [{ previewId: 12, targetMessageId: '<2@b.ru>' }],
  Thread: [{ id: 2, endId: 16, unread: 3, threadLength: 3 }],
  ThreadByFolder: [{ threadId: 2, folderId: 8 }],
  local_contacts: [{ id: 1, name: 'Анна', email: 'anna@b.ru' }],
  Group: [{ id: 1, name: 'Книга', UID: 'u', isAddressBook: 1 }],
  sign_profiles: [{ id: 1, profile: '{"profileName":"Мой"}' }],
};

/** Creates a file as the version left it: tables without the columns in `later`, the rows in `ROWS`, and the version number. */
function oldFile(version: number | undefined, later: readonly string[], extra: object = {}): string {
  // Each file needs its own directory: some tests list the directory to find copies and
  // write-ahead logs beside the database.
  const file = join(mkdtempSync(join(tmpdir(), 'old-')), 'quorvex.db');
  const db = new Sqlite(file);
  // Does not wait for the disk. A crash could damage the file, which does not matter for one that
  // lives as long as a test.
  db.pragma('synchronous = off');
  for (const [name, table] of Object.entries<Table>(TABLES)) {
    // Temporary tables exist only within a connection, so no file can contain them. The new tables
    // are left out whatever the version, even for the current one, so opening has to create them.
    if (table.temporary || NEW_TABLES.includes(name)) continue;
    // Filters column definitions as well as row cells, which both come as `[column, value]` pairs.
    // So a row cannot name a column that its table was made without.
    const has = ([column]: [string, unknown]) => !later.includes(`${name}.${column}`);
    db.exec(createTable(name, { columns: Object.fromEntries(Object.entries(table.columns).filter(has)) }));
    // Indexes on these columns are left out for each version, as SQLite refuses an index on a
    // column that the table lacks. Opening the file must add them, which the comparison with
    // `INDEXES` checks.
    const isLater = (index: string) => /isReport|popUID|localMessage/.test(index);
    for (const index of createIndexes(name, table)) if (!isLater(index)) db.exec(index);
    for (const row of ROWS[name] ?? []) {
      const cells = Object.entries({ ...row, ...(name === 'Preview' && extra) }).filter(has);
      // The names must be quoted, as `Group` and `References` are SQL keywords.
      db.prepare(
        `INSERT INTO ${quoted(name)} (${cells.map(([column]) => quoted(column)).join()}) VALUES (${cells.map(() => '?').join()})`,
      ).run(cells.map(([, value]) => value));
    }
  }
  // Without a version no row is written, so the file does not say how old it is. Otherwise the
  // number is stored as text with a fraction, such as `3050500.0`.
  if (version) db.prepare(`INSERT INTO user_params VALUES ('tableVersion', ?)`).run(`${version}.0`);
  db.close();
  return file;
}

/** Opens the file, which upgrades it, and returns its content. */
function contents(file: string, role?: 'worker') {
  const dataBase = new DataBase({ file, role });
  const rows = Object.keys(ROWS).map((name) => [
    name,
    dataBase.executeQuery(`SELECT * FROM ${quoted(name)}`, true),
  ]);
  const version = dataBase.getTableVersion();
  const broken = dataBase.executeQuery('PRAGMA foreign_key_check', true);
  const indexes = dataBase.executeQuery(`SELECT 1 FROM sqlite_master WHERE name LIKE 'preview_by_%'`).length;
  // Must be closed before the caller goes on: tests then change the file over another connection
  // or read its bytes, and the last connection to close moves the write-ahead log into the file.
  dataBase.close();
  return { version, broken, indexes, rows: Object.fromEntries(rows) as typeof ROWS };
}

const INDEXES = Object.keys(TABLES.Preview.indexes).length;

// `void` matters here: Vitest calls a function returned by `beforeEach` as cleanup after the test,
// and the spy is itself a function.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

/**
 * Accounts are compared separately, because the upgrade rewrites their `otherParams`.
 */
const { MailAccount: _accounts, ...UNCHANGED } = ROWS;

// A file of 3020000 also lacks what came with 3050500, hence both lists. The last two files have
// the same columns, but start at different upgrade steps.
it.each([
  [3020000, [...LATER[3020000], ...LATER[3050500]]],
  [3050000, LATER[3050500]],
  [3050500, LATER[3050500]],
])('a file of version %i comes up to date with every row, source and id', (version, later) => {
  const now = contents(oldFile(version, later));
  // `toMatchObject` ignores columns that the upgrade has added, but compares arrays by length,
  // too. A lost or doubled row therefore fails the test.
  expect(now).toMatchObject({
    rows: UNCHANGED,
    version: TABLE_VERSION_CURRENT,
    broken: [],
    indexes: INDEXES,
  });
  expect(now.rows.MailAccount).toMatchObject([
    { id: 3, password: 'plain-secret', incomeProtocol: 'imap', hideReports: 0, errorCount: 0 },
    { id: 4, password: null },
  ]);
  // Compared as text, so the order of the keys counts: the renamed key comes after `x`. Text that
  // is not JSON must stay as it is. In a file of 3020000 the column does not exist, so the sample
  // text never gets there.
  if (version === 3050000)
    expect(now.rows.MailAccount!.map(({ otherParams }) => otherParams)).toEqual([
      '{"x":2,"mailDefaultFolders":{"Sent":1},"changed":false}',
      'no JSON',
    ]);
});

// With no version to go by, a value in a recent column must survive just as well as a file without
// that column must get it. `popUID` is set only in the first case, since the old file has no place
// for it.
it.each([
  ['a current file', [], { popUID: 'pop-1' }],
  ['an old file', [...LATER[3020000], ...LATER[3050500]], {}],
])('%s without a row that names its version keeps everything', (_, later, extra) => {
  const now = contents(oldFile(undefined, later, extra));
  expect(now).toMatchObject({ rows: UNCHANGED, version: TABLE_VERSION_CURRENT, broken: [] });
  expect(now.rows.Preview![0]).toMatchObject(extra);
});

it('a table gets the columns that it lacks, whatever version its file names', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, [
    'CardDavContact.certificates',
    'CardDavContact.isInTheBasket',
    'local_contacts.photo',
  ]);
  // The first part stays the organization, and the other parts are joined with a slash as its
  // unit. The next row ends in a semicolon with nothing after it, and only loses the semicolon.
  change(file, `UPDATE local_contacts SET organization = 'ООО «Ромашка»;Продажи;Опт'`);
  change(file, `INSERT INTO local_contacts (organization) VALUES ('Завод;')`);
  expect(contents(file).rows.local_contacts).toMatchObject([
    { organization: 'ООО «Ромашка»', organizationUnit: 'Продажи / Опт', photo: null },
    { organization: 'Завод' },
  ]);
  const db = new Sqlite(file);
  // Writes to the added columns over a plain connection, which shows that they are in the file
  // itself.
  const insert = `INSERT INTO CardDavContact (url, certificates, isInTheBasket) VALUES ('a', '[]', 0)`;
  expect(db.prepare(insert).run().changes).toBe(1);
  db.close();
});

it('a file becomes whole whose first start an earlier version has not survived, or that lacks columns', () => {
  mkdirSync(join(DEFAULT_MESSAGES_DIR, 'a@b.ru'), { recursive: true });
  const begun = join(mkdtempSync(join(tmpdir(), 'old-')), 'quorvex.db');
  // The file already names the current version but has no other table, as if the first start had
  // ended right after this one. Trusting the number would leave it without tables.
  change(
    begun,
    `${createTable('user_params', TABLES.user_params)}; INSERT INTO user_params VALUES ('tableVersion', '${TABLE_VERSION_CURRENT}')`,
  );
  expect(contents(begun)).toMatchObject({ rows: { Preview: [] }, indexes: INDEXES });
  const lacking = ['Preview.localMessage', 'Message.decryptedContent', 'tblLdapUser.other'];
  const { rows } = contents(oldFile(TABLE_VERSION_CURRENT, lacking));
  expect(rows.Preview).toMatchObject(ROWS.Preview!);
});

it('triggers and indexes that an earlier version has made otherwise become as they are declared', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  const schema = () => {
    // Opening comes first, so that what is read below is the result of the repair.
    contents(file);
    const db = new Sqlite(file);
    const made = db.prepare('SELECT name, sql FROM sqlite_master ORDER BY name').all();
    const noted = db.prepare('SELECT count(*) FROM PreviewTextChanges').pluck().get();
    // SQLite raises this counter with each change of the schema. That it is equal after two starts
    // proves that the second one has not dropped and rebuilt anything.
    const version = db.pragma('schema_version', { simple: true });
    db.close();
    return { made, noted, version };
  };
  const declared = schema();
  expect(schema()).toEqual(declared);
  // Empties the table of noted changes as well, so its row count, too, must be restored along with
  // the triggers. The replaced triggers and index keep their names and differ only in their SQL,
  // so a check by name would miss them.
  change(
    file,
    `DELETE FROM PreviewTextChanges;
     DROP TRIGGER preview_text_changed; DROP TRIGGER preview_repeated_removed; DROP INDEX preview_by_date_asc;
     CREATE TRIGGER preview_text_changed AFTER UPDATE OF subject ON Preview BEGIN SELECT 1; END;
     CREATE TRIGGER preview_repeated_removed AFTER DELETE ON Preview BEGIN SELECT 1; END;
     CREATE INDEX preview_by_date_asc ON Preview (subject)`,
  );
  // Rebuilding has raised the counter, so any number will do here. Names, SQL and the row count
  // must be as before.
  expect(schema()).toEqual({ ...declared, version: expect.any(Number) as number });
});

/**
 * Uses a connection without `DataBase`, so the file is not upgraded by being opened here. `sql`
 * may contain several statements, and nothing is bound, so values must be written into it.
 */
function change(file: string, sql: string): void {
  const db = new Sqlite(file);
  db.exec(sql);
  db.close();
}

it('letters that are kept only here lose the number that earlier programs have left them, once', () => {
  const file = oldFile(3050500, LATER[3050500]);
  const numbers = () => contents(file).rows.Preview!.map(({ UID }) => UID);
  change(file, 'UPDATE Preview SET localMessage = 1 WHERE id = 15');
  expect(numbers()).toEqual([112, 0, 116]);
  // The file is at the current version now, so a UID on a letter stored only here has a meaning:
  // the server's copy is still to be deleted. Clearing it at each start would make the program
  // forget that copy.
  change(file, 'UPDATE Preview SET UID = 7 WHERE id = 15');
  expect(numbers()).toEqual([112, 7, 116]);
});

it('what earlier programs have left empty hides no account or letter, nor has thousands of encrypted ones opened', async () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  // Makes one letter encrypted, and puts NULL where conditions such as `localMessage = 0` would
  // silently skip the row.
  change(file, 'UPDATE Preview SET isEncrypted = 1, localMessage = NULL, isReport = NULL WHERE id = 15');
  change(file, 'UPDATE MailAccount SET inactive = NULL; UPDATE Folder SET local = NULL');
  const dataBase = new DataBase({ file });
  expect(dataBase.getMailAccounts()).toHaveLength(2);
  expect(dataBase.getMessagesFolders(3)).toHaveLength(1);
  // Unfinished letters are those whose `containAttachments` is NULL. Letters 12 and 16 still are,
  // while the encrypted 15 is not returned, so it will not be opened just to count its
  // attachments.
  expect(dataBase.getUnfinishedMessages(3)).toEqual([12, 16]);
  await dataBase.moveMessage(15, { folderId: 8 });
  expect(await dataBase.buildThreads()).toMatchObject([{ msgId: 15, status: true }]);
  dataBase.close();
});

it('a letter that an earlier program has stored without anything in it makes way for the real one', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  change(
    file,
    `UPDATE Preview SET "from" = '', "to" = '', plainText = '', htmlBody = '<p></p>' WHERE id IN (12, 15)`,
  );
  change(file, `UPDATE Preview SET subject = '' WHERE id IN (12, 15)`);
  change(file, `INSERT INTO Preview (folderId, UID, "from") VALUES (8, 7, 'anna@b.ru')`);
  // An empty letter that is stored only here is kept, but does not keep the real one from being fetched.
  change(file, `INSERT INTO Preview (folderId, popUID, localMessage) VALUES (8, 'a', 1)`);
  change(file, `INSERT INTO Preview (folderId, htmlBody) VALUES (8, '<img src="https://b.ru/1.png">')`);
  const { rows, broken } = contents(file);
  // Letter 12 has nothing in it and goes. Letter 15 is just as empty but has an attachment, 17 has
  // a sender, and 19 has an image in its HTML. Letter 18 is empty but stored only here: it stays
  // and loses its `popUID`, so that the real letter is not taken for one already fetched.
  expect(rows.Preview!.map(({ id, popUID }) => [id, popUID])).toEqual(
    [15, 16, 17, 18, 19].map((id) => [id, null]),
  );
  // Of the three sources, the one of letter 12 has gone with it.
  expect([rows.Message!.length, broken]).toEqual([2, []]);
});

it('a letter stands once whose number its server has not told an earlier program; any other such letter is looked for', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  change(
    file,
    `UPDATE Preview SET messageId = 'a', date = '2026-03-01T10:00:00.000Z', isEncrypted = 0, "from" = 'b'`,
  );
  // All but 26 have no UID. 20 differs from 12 only in milliseconds and is its duplicate; 21 to 23
  // each differ in one more point: encrypted, a second later, stored only here. 24 duplicates 25,
  // which is stored only here. 27 duplicates 26 although their Message-IDs differ, as neither has
  // an "@" and both are therefore generated. 28 has another sender, and 29 a real Message-ID.
  change(
    file,
    `INSERT INTO Preview (id, folderId, accountId, UID, messageId, date, subject, "from", isEncrypted, localMessage) VALUES
       (20, 8, 3, 0, 'a', '2026-03-01T10:00:00.125Z', '№12', 'b', 0, 0), (21, 8, 3, 0, 'a', '2026-03-01T10:00:00.000Z', '№12', 'b', 1, 0),
       (22, 8, 3, 0, 'a', '2026-03-01T10:00:01.000Z', '№12', 'b', 0, 0), (23, 8, 3, 0, 'a', '2026-03-01T10:00:00.000Z', '№12', 'b', 0, 1),
       (24, 8, 3, 0, 'b', '2026-03-01T10:00:00.000Z', '№12', 'b', 0, 0), (25, 8, 3, 0, 'b', '2026-03-01T10:00:00.000Z', '№12', 'b', 0, 1),
       (26, 8, 3, 7, 'made-up', '2026-03-02T10:00:00.000Z', '№13', 'b', 0, 0), (27, 8, 3, 0, 'also-so', '2026-03-02T10:00:00.000Z', '№13', 'b', 0, 0),
       (28, 8, 3, 0, 'or-so', '2026-03-02T10:00:00.000Z', '№13', 'c', 0, 0), (29, 8, 3, 0, 'a@b', '2026-03-02T10:00:00.000Z', '№13', 'b', 0, 0)`,
  );
  // Different letters with the same text, and a forged one.
  change(
    file,
    `INSERT INTO Preview (id, folderId, accountId, UID, messageId, date, subject, "from", plainText, isEncrypted) VALUES
       (30, 8, 3, 30, '', '2026-03-03T10:00:00.000Z', 'Скан', 'b', '', 0), (31, 8, 3, 0, '', '2026-03-03T10:00:00.000Z', 'Скан', 'b', '', 0),
       (32, 8, 3, 32, 'c@b', '2026-03-03T10:00:00.000Z', 'Счёт', 'b', '1', 0), (33, 8, 3, 0, 'c@b', '2026-03-03T10:00:00.000Z', 'Счёт', 'b', '2', 0);
     INSERT INTO Attachment (previewId, filename, size) VALUES (30, 'скан.pdf', 1), (31, 'скан.pdf', 2);
     INSERT INTO Preview (id, folderId, accountId, UID, messageId, date, "from", "to", htmlBody, isEncrypted) VALUES
       (34, 8, 3, 34, '', '2026-03-04T10:00:00.000Z', 'b', 'c', '<p>1</p>', 0), (35, 8, 3, 0, '', '2026-03-04T10:00:00.000Z', 'b', 'c', '<p>2</p>', 0),
       (36, 8, 3, 0, '', '2026-03-04T10:00:00.000Z', 'b', 'd', '<p>1</p>', 0)`,
  );
  // Only the server's copy of a letter that was sent encrypted has an attachment.
  change(
    file,
    `INSERT INTO Preview (id, folderId, accountId, UID, messageId, date, "from", isEncrypted) VALUES
       (37, 8, 3, 37, 'd@b', '2026-03-05T10:00:00.000Z', 'b', 1), (38, 8, 3, 0, 'd@b', '2026-03-05T10:00:00.000Z', 'b', 1);
     INSERT INTO Attachment (previewId, filename) VALUES (37, 'smime.p7m')`,
  );
  // One of the letters is already marked.
  change(file, createTable('UnsettledPreview', TABLES.UnsettledPreview));
  // The repair adds marks itself and must cope with one that already exists.
  change(file, 'INSERT INTO UnsettledPreview (previewId) VALUES (21)');
  // Only the first row of the sent letter has bcc recipients and read reports.
  change(
    file,
    "UPDATE Preview SET bcc = 'c', enableReadReport = 1, recipientsOfReadReport = '<c>:1' WHERE id = 20",
  );
  const dataBase = new DataBase({ file });
  const ids = dataBase.rows<{ id: number }>('SELECT id FROM Preview ORDER BY id').map(({ id }) => id);
  // Gone are 20, 24, 27 and 38. In the pairs from 30 to 36, a different attachment size, text or
  // recipient is enough to keep both letters. 38 goes although only 37 has an attachment, because
  // both are encrypted.
  expect(ids).toEqual([12, 15, 16, 21, 22, 23, 25, 26, 28, 29, 30, 31, 32, 33, 34, 35, 36, 37]);
  // These are the remaining letters without a UID, which a sync has to find on the server. 23 and
  // 25 have none either, but are stored only here, so there is nothing to look for.
  expect(dataBase.getUnsettledMessages(3).map(({ id }) => id)).toEqual([21, 22, 28, 29, 31, 33, 35, 36]);
  // Letter 20 is deleted, so what only its row knew must move to the rows that remain of the same
  // letter: 12 and the local copy 23.
  for (const noted of ["bcc = 'c'", 'enableReadReport = 1', "recipientsOfReadReport = '<c>:1'"])
    expect(dataBase.rows(`SELECT id FROM Preview WHERE ${noted}`)).toEqual([{ id: 12 }, { id: 23 }]);
  dataBase.close();
});

it('lists show each letter once that two processes of earlier programs have threaded at once', async () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  change(
    file,
    'INSERT INTO Thread (id, endId, latestUpdate, threadLength) VALUES (3, 15, 1, 1), (4, 99, 2, 1)',
  );
  change(file, 'INSERT INTO ThreadByFolder (threadId, folderId) VALUES (3, 8), (4, 8), (2, 8), (2, 9)');
  // Letter 12 now names a thread that does not exist, and threads 2 and 4 end with letters that do
  // not exist.
  change(file, 'UPDATE Preview SET threadId = 5 WHERE id = 12; UPDATE Thread SET endId = 98 WHERE id = 2');
  change(file, 'UPDATE Preview SET allFlags = 1 WHERE id = 15; UPDATE Thread SET unread = 0');
  // Letters that earlier versions left of a deleted account and of a deleted folder.
  change(
    file,
    'INSERT INTO Preview (id, folderId, accountId, threadId) VALUES (17, 70, 7, 2), (18, 70, 3, 71)',
  );
  // The first `=` after `localMessage` assigns and the second compares: the value is 1 for letter
  // 18 and 0 for the others. With the id as date, 16 is the newest letter in the inbox.
  change(file, 'UPDATE Preview SET date = id, localMessage = id = 18');
  const dataBase = new DataBase({ file });
  await dataBase.buildThreads();
  const inbox = { accountId: 3, folderId: 8, offset: 0, count: 9 };
  const threads = dataBase.getThreads(inbox) as { readonly id: number; readonly chainUnread?: number }[];
  // 15 and 16 share a thread, which is listed once under its newest letter; it counts one unread
  // letter, as 15 has a flag set. 12 gets a thread of its own. All counters were 0 before, so they
  // have been computed anew.
  expect(threads.map(({ id, chainUnread }) => [id, chainUnread])).toEqual([
    [16, 1],
    [12, 1],
  ]);
  expect(dataBase.rows('SELECT * FROM ThreadByFolder')).toHaveLength(3);
  expect(dataBase.getLocalMessages().map(({ id }) => id)).toEqual([18]);
  expect(dataBase.getLocalThreads()).toMatchObject([{ id: 18, chainLength: 1 }]);
  dataBase.close();
});

it('an account has each folder once that earlier programs have made anew, with all letters and rules', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  const rules = [3, 24, 27].map((moveToFolderId) => ({ action: { moveToFolderId } }));
  // Folder 3 does not exist, so there is nothing to replace it with; 24 and 27 are duplicates that
  // will be removed. The rules belong to account 4 but name folders of account 3, so the rules of
  // all accounts have to be searched. Account 3 gets an object instead of a list, which must not
  // stop the repair.
  const params = JSON.stringify({ mailProcessingRules: rules, mailDefaultFolders: { Sent: {} } });
  change(
    file,
    `INSERT INTO Folder (id, accountId, name, local) VALUES (21, 3, 'Junk', 1), (22, 3, 'Junk', 0), (23, 4, 'Junk', 1),
       (24, 3, 'Junk', 1), (25, 3, 'Junk', NULL), (26, 3, 'Junk', 1), (27, 3, 'Junk', 0);
     UPDATE MailAccount SET otherParams = '${params}' WHERE id = 4;
     UPDATE MailAccount SET otherParams = '{"mailProcessingRules":{"moveToFolderId":24}}' WHERE id = 3;
     UPDATE Preview SET folderId = id + 10, localMessage = id = 15, "from" = 'c', messageId = id;
     INSERT INTO Preview (id, folderId, accountId, "from", localMessage, UID) VALUES
       (30, 21, 3, 'a', 1, 0), (31, 24, 3, 'b', 0, 0), (32, 27, 3, 'c', 0, 112), (33, 27, 3, 'd', 1, 0),
       (34, 27, 3, 'e', 0, 7), (35, 27, 3, 'f', 0, 112), (36, 27, 3, 'c', 0, 112);
     UPDATE Preview SET subject = '№12', messageId = iif(id = 36, 'd@b', 12), date = 1 WHERE id IN (12, 32, 36)`,
  );
  const { rows, broken } = contents(file);
  // Of the folders with the same account, name and `local`, the one with the lowest id stays,
  // where NULL counts as 0: 21 replaces 24 and 26, and 22 replaces 25 and 27. Folder 23 belongs to
  // another account.
  expect(rows.Folder!.map(({ id }) => id)).toEqual([8, 21, 22, 23]);
  // 32 is missing: it has the UID, Message-ID, subject and date of 12, so it is the same letter.
  // 36 has the same UID but another Message-ID, and stays.
  expect(rows.Preview!.map(({ id, folderId }) => [id, folderId])).toEqual([
    [12, 22],
    [15, 22],
    [16, 21],
    [30, 21],
    [31, 21],
    [33, 22],
    // Only this folder has the letter, and the server may be gone for good.
    [34, 22],
    // The kept folder has another letter with the UID of these two.
    [35, 22],
    [36, 22],
  ]);
  // Letter 12 already has UID 112 in this folder, so 36 cannot keep it. With 0 it counts as a
  // letter whose UID is unknown.
  expect(rows.Preview!.at(-1)).toMatchObject({ UID: 0 });
  expect(rows.ThreadByFolder!.map(({ folderId }) => folderId).toSorted()).toEqual([21, 22]);
  const { mailProcessingRules } = JSON.parse(String(rows.MailAccount![1]!.otherParams)) as {
    mailProcessingRules: typeof rules;
  };
  expect(mailProcessingRules.map(({ action }) => action.moveToFolderId)).toEqual([3, 21, 22]);
  expect(broken).toEqual([]);
  // A second start finds nothing more to merge.
  expect(contents(file).rows).toEqual(rows);
});

it('no new folder gets the number of a removed one to which a rule still moves letters', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  const rules = '{"mailProcessingRules":[{"action":{"moveToFolderId":9}}]}';
  change(file, `UPDATE MailAccount SET otherParams = '${rules}' WHERE id = 3`);
  const dataBase = new DataBase({ file });
  dataBase.saveMailFolder({ path: 'INBOX', flags: 16 }, 4, 'Входящие', 0);
  // The highest folder id is 8, so 9 would be next. The rule would then move letters into a folder
  // that has nothing to do with it.
  expect(dataBase.getFoldersForAccount(4).map(({ id }) => id)).toEqual([10]);
  dataBase.close();
});

it('a letter that a rule has put into a folder which another account keeps here stays when the first one is removed', async () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  change(file, 'UPDATE Preview SET accountId = 4, localMessage = id = 15');
  const dataBase = new DataBase({ file });
  await dataBase.deleteMailAccount(4, false);
  // Letters 12 and 16 go with account 4. 15 is stored only here, in a folder of account 3, and now
  // belongs to that account.
  expect(dataBase.getMessages({ accountId: 3, folderId: 8 })).toMatchObject([{ id: 15, accountId: 3 }]);
  dataBase.close();
});

it('no letter has a signer whom earlier programs have noted for another one with its Message-ID', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  // Gives 12 and 15 the same Message-ID, 15, while 16 keeps its own. It cannot be told which of
  // the two the signer belongs to, so both lose it.
  change(file, `UPDATE Preview SET isSigned = 1, signerCert = '{"hash":"a"}', messageId = max(id, 15)`);
  const signers = () => contents(file).rows.Preview!.map(({ signerCert }) => signerCert);
  expect(signers()).toEqual([null, null, '{"hash":"a"}']);
});

it('no letter shows what an encrypted one with its Message-ID says', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  // The last letter was sent encrypted, and its text is stored decrypted.
  change(
    file,
    `UPDATE Preview SET messageId = min(id, 15), isEncrypted = id = 12, decryptStatus = 1, plainText = 'Тайна', htmlBody = '<p>Тайна</p>';
     UPDATE Preview SET messageId = 15 WHERE id = 12;
     UPDATE Message SET decryptedContent = iif(previewId = 15, '<p>Привет</p>', iif(previewId = 12, 'Сообщение зашифровано', '<p>Тайна</p>'))`,
  );
  // One letter has its text in a file, the other has only the text in `Preview`.
  change(
    file,
    `INSERT INTO Preview (id, folderId, messageId, isEncrypted, decryptStatus, plainText, htmlBody) VALUES
       (17, 8, 15, 0, 1, 'Файл', '<p>Файл</p>'), (18, 8, 15, 0, 1, 'Пока', '');
     INSERT INTO Message (previewId, decryptedContent, decryptedContentPath) VALUES (17, '', 'a/b'), (18, x'', NULL)`,
  );
  // These letters were sent encrypted and stored decrypted. Two of them lost their text when they were opened without a key.
  change(
    file,
    `INSERT INTO Preview (id, folderId, messageId, isEncrypted, isSigned, decryptStatus, plainText, htmlBody) VALUES
       (19, 8, 19, 0, 1, 0, 'Сообщение зашифровано', 'Сообщение зашифровано'), (20, 8, 15, 0, 1, 1, 'Договор', '<p>Договор</p>'),
       (21, 8, 21, 0, 0, 0, 'Сообщение зашифровано', 'Сообщение зашифровано');
     INSERT INTO Message (previewId, decryptedContent) VALUES (19, '<p>Счёт</p>'), (20, 'Сообщение зашифровано'), (21, '<p>Акт</p>')`,
  );
  // Text stored decrypted with a letter replaces what `Preview` shows, as for 15, 19 and 21. It
  // does not if it is only the notice that the letter is encrypted (12, 20), if it is empty (18)
  // or if it is in a file (17). In these cases `Preview` may hold the only readable text.
  expect(contents(file).rows.Preview!.map(({ plainText, htmlBody }) => [plainText, htmlBody])).toEqual([
    ['Тайна', '<p>Тайна</p>'],
    ['Привет', '<p>Привет</p>'],
    ['Тайна', '<p>Тайна</p>'],
    ['Файл', '<p>Файл</p>'],
    ['Пока', ''],
    ['Счёт', '<p>Счёт</p>'],
    ['Договор', '<p>Договор</p>'],
    ['Акт', '<p>Акт</p>'],
  ]);
});

it('what was sent encrypted is known for that where its text is kept openly', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  // The type of the S/MIME content is on a folded second header line, which starts with a space. A
  // search that stops at the first line break would miss it.
  const header =
    'Subject: x\r\nContent-Type: application/pkcs7-mime; name=smime.p7m;\r\n smime-type=enveloped-data\r\n\r\n';
  mkdirSync(join(DEFAULT_MESSAGES_DIR, 'a@b.ru'), { recursive: true });
  writeFileSync(join(DEFAULT_MESSAGES_DIR, 'a@b.ru', 'sent.eml'), header);
  change(
    file,
    `UPDATE Folder SET flags = 32; UPDATE Preview SET isEncrypted = 0, decryptStatus = 0;
     INSERT INTO Folder (id, accountId, name) VALUES (9, 3, 'Счета'); UPDATE Preview SET folderId = 9, "from" = 'А <a@b.ru>' WHERE id = 15;
     UPDATE Message SET content = '', contentPath = 'a@b.ru\\sent.eml' WHERE previewId = 12;
     UPDATE Message SET content = '${header}' WHERE previewId = 15`,
  );
  const known = contents(file).rows.Preview!.map(({ isEncrypted, decryptStatus }) => [
    isEncrypted,
    decryptStatus,
  ]);
  // The source of 12 is in a file whose path has a backslash, that of 15 in the row. 15 lies in an
  // ordinary folder, but its sender is the account itself, written with a display name. The source
  // of 16 has no such header.
  expect(known).toEqual([
    [1, 1],
    [1, 1],
    [0, 0],
  ]);
});

it('accounts of early versions get a list of their special folders, where missing ones can be set up', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  change(file, "INSERT INTO Folder (name, accountId, flags) VALUES ('&BB4-', 3, 32)");
  change(file, `UPDATE MailAccount SET otherParams = '{"x":2,"mailDefaultFolders":{}}' WHERE id = 3`);
  const [account, broken] = contents(file).rows.MailAccount!;
  const { x, mailDefaultFolders } = JSON.parse(String(account!.otherParams)) as Record<string, object>;
  expect([x, broken!.otherParams]).toEqual([2, 'no JSON']);
  // The account has a folder with flag 32 on the server, which becomes `Sent`. It has none with
  // flag 512, so `Drafts` is listed as local and not enabled.
  expect(mailDefaultFolders).toMatchObject({
    Sent: { required: true, enabled: true, location: 'server' },
    Drafts: { name: 'Drafts', flag: 512, required: false, enabled: false, location: 'local' },
  });
});

it('directories are asked for all of their people once more, whom earlier versions may have passed over', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  change(file, `INSERT INTO tblLdapFolders (path, name, parent) VALUES ('dc=ru', 'ru', 'dc=ru')`);
  const stampAfter = (stamp: string) => {
    change(file, `UPDATE tblLdapFolders SET lastUpdate = '${stamp}'`);
    const dataBase = new DataBase({ file });
    const [folder] = dataBase.rows<{ lastUpdate: string | null }>('SELECT lastUpdate FROM tblLdapFolders');
    dataBase.close();
    return folder!.lastUpdate;
  };
  // The old stamp goes back to 1970, so that a query for later changes returns everybody. The
  // stamp set afterwards stays, otherwise each start would fetch the whole directory again.
  expect([stampAfter('20240305100000Z'), stampAfter('20270102090000Z')]).toEqual([
    '19700101000000.0Z',
    '20270102090000Z',
  ]);
});

it('people of a directory have their addresses and certificates again, who lost them in the basket of an earlier version', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  const attributes = [
    { type: 'mail', vals: ['old@b.ru', 'anna@b.ru'] },
    { type: 'userCertificate', vals: [Buffer.of(0x30, 0x82)] },
  ];
  const db = new Sqlite(file);
  const add = db.prepare(`INSERT INTO tblLdapUser (id, adressBookId, dn, other) VALUES (?, 1, 'cn=', ?)`);
  for (const id of [1, 2]) add.run(id, JSON.stringify(attributes));
  add.run(3, '[{');
  db.exec(`INSERT INTO tblLdapEmail (contactId, type, email) VALUES (2, 'mail', 'boris@b.ru')`);
  db.close();
  const dataBase = new DataBase({ file });
  // Person 1 has no address rows, so both attributes are restored from `other`; the bytes 30 82
  // give `MII=` in Base64. Person 2 still has an address and is left alone, certificates included.
  // The broken JSON of 3 must not stop the others.
  expect([1, 2, 3].map((id) => dataBase.getLdapContact(id))).toMatchObject([
    { emailArr: [{ value: 'old@b.ru' }, { value: 'anna@b.ru' }], certificates: [{ x509: 'MII=' }] },
    { emailArr: [{ value: 'boris@b.ru' }], certificates: [] },
    { emailArr: [] },
  ]);
  dataBase.close();
});

it('letters find their files also in a folder that comes from another system', () => {
  const file = oldFile(TABLE_VERSION_CURRENT, []);
  // Brings the file up to date first, so the paths below are corrected at an ordinary start and
  // not by an upgrade step.
  contents(file);
  const [home, foreign] = [['a@b.ru', '2024', 'счёт.pdf'].join(sep), 'a@b.ru\\2024\\счёт.pdf'];
  change(
    file,
    `UPDATE Attachment SET contentPath = '${foreign}'; UPDATE Message SET contentPath = '${foreign}'`,
  );
  const { Attachment, Message } = contents(file).rows;
  expect([...Attachment!, ...Message!].map(({ contentPath }) => contentPath)).toEqual(Array(4).fill(home));
});

it('a step that fails leaves the file at the step before, says so, and goes on at the next start', () => {
  const file = oldFile(3050000, LATER[3050500]);
  change(
    file,
    `CREATE TRIGGER stuck BEFORE UPDATE ON MailAccount BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
  );
  // The trigger makes the step to 3050300 fail. The step to 3050100 before it has its own
  // transaction and stays, as the next line shows: a worker does not upgrade the file, but refuses
  // it and names the version it found.
  expect(() => contents(file)).toThrow(/не удалось обновить базу данных до версии 3050300: disk is full/i);
  expect(() => contents(file, 'worker')).toThrow('expected, got 3050100');
  change(file, 'DROP TRIGGER stuck');
  expect(contents(file)).toMatchObject({ rows: UNCHANGED, version: TABLE_VERSION_CURRENT, broken: [] });
});

it('passwords of an earlier program leave the file, also what it has overwritten or deleted of them', () => {
  const file = oldFile(3070800, []);
  change(file, 'PRAGMA journal_mode = wal');
  const holdsPlain = () =>
    readdirSync(dirname(file)).some((name) =>
      readFileSync(join(dirname(file), name), 'utf8').includes('plain-secret'),
    );
  // 600 characters, in a row that is deleted at once: SQLite may leave such text in free space.
  // The pattern below needs the word twice in a row, so it spares the password of account 3.
  change(file, `INSERT INTO MailAccount (password) VALUES ('${'plain-secret'.repeat(50)}')`);
  change(file, `DELETE FROM MailAccount WHERE password LIKE 'plain-secretplain%'`);
  // While another process reads, VACUUM cannot remove the old pages.
  const reader = new Sqlite(file);
  // `BEGIN` alone takes no lock; only the `SELECT` starts the read that gets in the way. The short
  // `busyMs` below keeps the opening from waiting long for it.
  reader.exec('BEGIN; SELECT * FROM Folder');
  new DataBase({ file, busyMs: 10 }).close();
  expect(holdsPlain()).toBe(true);
  reader.close();
  // The opening before has succeeded without cleaning the file, so the cleaning must be tried
  // again at this one, although the passwords themselves are long converted.
  expect(contents(file).rows.MailAccount).toMatchObject([{ password: 'plain-secret' }, { password: null }]);
  expect(holdsPlain()).toBe(false);
});

it('what is deleted leaves the file, and a large file that is mostly free becomes small again', () => {
  const file = oldFile(3070800, []);
  // 28 bytes 2000 times are 56 kB, so 2000 letters make about 112 MB, well above the limit checked
  // below.
  const letters = 'тайна договора '.repeat(2000);
  new DataBase({ file }).close();
  change(file, 'PRAGMA journal_mode = wal');
  const dataBase = new DataBase({ file });
  dataBase.transaction(() => {
    for (let id = 1000; id < 3000; id++)
      dataBase.run('INSERT INTO Preview (id, folderId, plainText) VALUES (?, 1, ?)', id, letters);
  });
  dataBase.run('DELETE FROM Preview WHERE id >= 1000');
  dataBase.close();
  const size = statSync(file).size;
  expect(size).toBeGreaterThan(50_000_000);
  // The file still has its full size, but the deleted text has been overwritten. Only the next
  // opening gives the free pages back.
  expect(readFileSync(file).includes(letters.slice(0, 100))).toBe(false);
  new DataBase({ file }).close();
  expect(statSync(file).size).toBeLessThan(size / 10);
});

it.each([
  [3050000, LATER[3050500]],
  // A current file is also copied, because duplicate letters are deleted from it.
  [TABLE_VERSION_CURRENT, []],
])(
  'a whole copy of version %i is made first, without plain passwords, and goes after a month',
  (version, later) => {
    const file = oldFile(version, later);
    contents(file);
    const copy = join(dirname(file), `quorvex.version-${version}.db`);
    const db = new Sqlite(copy, { readonly: true });
    expect(db.prepare('SELECT subject FROM Preview ORDER BY id').pluck().all()).toEqual([
      '№12',
      '№15',
      '№16',
    ]);
    db.close();
    for (const name of readdirSync(dirname(file)))
      expect(readFileSync(join(dirname(file), name), 'utf8')).not.toContain('plain-secret');
    contents(file);
    // The database and one copy: another start has not made a second one.
    expect(readdirSync(dirname(file))).toHaveLength(2);
    // The age of the copy is taken from its file time, so setting that to 1970 stands in for the
    // month of waiting.
    utimesSync(copy, 0, 0);
    contents(file);
    expect(readdirSync(dirname(file))).toEqual(['quorvex.db']);
  },
);
