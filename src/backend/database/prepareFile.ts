import { closeSync, openSync, rmSync, statfsSync, statSync } from 'node:fs';
import { dirname, sep } from 'node:path';
import type Sqlite from 'better-sqlite3';
import { closeToOthers } from '../../../platform/files/closeToOthers';
import { renameFileSync } from '../../../platform/files/renameFile';
import { syncToDisk } from '../../../platform/files/syncToDisk';
import { FolderFlag, ONE_DAY } from '../../constants';
import { USUAL_SYNC_PERIOD } from '../../shared/mailAccounts';
import { messageOf } from '../failure';
import { listSpecialFolders } from './accounts/listSpecialFolders';
import { settlePlaces } from './addressBooks/settlePlaces';
import { restoreLists } from './contacts/ldapContacts';
import { forgetEarlierStamps } from './contacts/ldapFolders';
import { copiesOf, copyName } from './copies';
import { joinRepeatedFolders } from './folders/joinRepeatedFolders';
import { giveOwnTexts } from './messages/giveOwnTexts';
import { migrate, MIGRATIONS, versionByColumns, type Migration } from './migrations';
import {
  createIndexes,
  createTable,
  JOURNAL_KEYS,
  quoted,
  TABLES,
  type Table,
  type TableName,
} from './schema';
import { dropRepeatedTriggers, isRepeatedPrepared, prepareRepeated } from './lists/repeated';
import { isSearchPrepared, prepareSearch } from './search/searchTables';
import { SEALED_COLUMNS } from './sealedColumns';
import { plantSeeds } from './seeds';
import { readParam, writeParam } from './settings/userParams';
import { hasRow } from './statements';
import type { Store } from './Store';
import { COUNT_THREADS } from './threads/threadParams';
import { StoredStatements } from './triggers';
import { getTableVersion, setTableVersion, TABLE_VERSION_CURRENT } from './versions';

/** Makes a new file complete and brings an older one up to date. Only for the main process. */
export function prepareFile(store: Store, connection: Sqlite.Database, file: string): void {
  if (tablesOf(store).size === 0) {
    // At once, or a start that breaks off would leave a file that looks like an old one.
    store.transaction(() => addMissing(store));
    return;
  }
  connection.exec(createTable('user_params', TABLES.user_params));
  // A read that fails ends the start: taking the version for 0 would run every step on a current file.
  const version = getTableVersion(store, true) || versionByColumns(store);
  sealPlainSecrets(store, connection);
  // Until it ends, a statement keeps all that it changes or removes: thousands of letters would be in the memory.
  connection.pragma('temp_store = file');
  // No earlier version has made this table.
  const isEarlier = !tablesOf(store).has('PreviewForRules');
  if (version < TABLE_VERSION_CURRENT) {
    copyBefore(connection, file, version);
    create(store, missingTables(store));
    for (const step of MIGRATIONS.filter(({ to }) => to > version)) runStep(store, connection, step);
  } else if (isEarlier) copyIfPossible(connection, file, version);
  else removeOldCopies(file);
  if (isEarlier) {
    // Earlier versions name the present version before they make their tables, and whatever has become of their columns.
    create(store, missingTables(store));
    create(store, plainColumns(store));
    giveOwnTexts(store);
    restoreLists(store);
  }
  addMissing(store);
  connection.pragma('temp_store = memory');
  shrink(store, connection);
}

/** False for a file that `prepareFile` may take minutes with, when it holds many letters. */
export const isPrepared = (store: Store): boolean =>
  getTableVersion(store, true) >= TABLE_VERSION_CURRENT &&
  missing(store).length === 0 &&
  isSearchPrepared(store) &&
  isRepeatedPrepared(store) &&
  findForeignPaths(store).length === 0 &&
  findPlainSecrets(store).length === 0 &&
  !readParam(store, PLAIN_REMAINS, true) &&
  !isMostlyFree(store);

/** Writes only what is missing: a current file is opened without waiting for other writers. */
function addMissing(store: Store): void {
  create(store, missing(store));
  if (!isSearchPrepared(store)) prepareSearch(store);
  if (getTableVersion(store, true) === 0) setTableVersion(store, TABLE_VERSION_CURRENT);
  plantSeeds(store);
  giveSyncPeriods(store);
  joinRepeatedFolders(store, () => create(store, THREADS_ANEW));
  // Only now: its triggers would compare each letter of a folder that was made a thousand times with all of its copies.
  if (!isRepeatedPrepared(store)) prepareRepeated(store);
  listSpecialFolders(store);
  settlePlaces(store);
  forgetEarlierStamps(store);
  create(store, findForeignPaths(store));
  for (const command of JOURNAL_KEYS) store.executeCommand(command);
}

/** Accounts of early versions have none. The form shows the usual one for them, so that is what has to be fetched. */
function giveSyncPeriods(store: Store): void {
  if (hasRow(store, 'SELECT 1 FROM MailAccount WHERE syncPeriod IS NULL'))
    store.run('UPDATE MailAccount SET syncPeriod = ? WHERE syncPeriod IS NULL', USUAL_SYNC_PERIOD);
}

const FILED = [
  ['Message', 'contentPath'],
  ['Message', 'decryptedContentPath'],
  ['Attachment', 'contentPath'],
] as const;

/**
 * Statements for the files of letters in a folder that comes from another system: "anna@b.ru\2024\03" is no path here. No name in
 * them has either separator.
 */
function findForeignPaths(store: Store): string[] {
  const foreign = sep === '/' ? '\\' : '/';
  return FILED.map(([table, column]) => ({
    table,
    column,
    // The first half has it look into the index alone.
    isForeign: `${column} > '' AND instr(${column}, '${foreign}') > 0`,
  }))
    .filter(({ table, isForeign }) => hasRow(store, `SELECT 1 FROM ${table} WHERE ${isForeign} LIMIT 1`))
    .map(
      ({ table, column, isForeign }) =>
        `UPDATE ${table} SET ${column} = replace(${column}, '${foreign}', '${sep}') WHERE ${isForeign}`,
    );
}

const tablesOf = (store: Store): Set<string> =>
  new Set(
    store
      .rows<{ name: string }>(
        `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'`,
      )
      .map(({ name }) => name),
  );

/** An index tells the letters: their texts stand before these columns. */
const emptyIn = (column: string): string =>
  `id IN (SELECT id FROM Preview INDEXED BY preview_by_account_and_date WHERE ${column} IS NULL)`;

/** What a table that is new to a file finds to do there. It needs the present columns, so it comes after the steps. */
const BEGINNINGS: { readonly [T in TableName]?: readonly string[] } = {
  // From then on the number of a letter that is kept only here says that its server still has a copy.
  UnsettledPreview: ['UPDATE Preview SET UID = 0 WHERE localMessage = 1 AND UID <> 0'],
  PreviewForRules: [
    // Nobody has counted the attachments of encrypted copies yet. All of them would be opened before the first new letter comes;
    // whoever reads one has them counted.
    `UPDATE Preview SET containAttachments = 0 WHERE isEncrypted = 1 AND ${emptyIn('containAttachments')}`,
    // Earlier versions take an empty switch for one that is off; queries would find neither.
    `UPDATE Preview SET localMessage = 0 WHERE ${emptyIn('localMessage')}`,
    `UPDATE Preview SET isReport = 0 WHERE ${emptyIn('isReport')}`,
    'UPDATE MailAccount SET inactive = 0 WHERE inactive IS NULL',
    'UPDATE Folder SET local = 0 WHERE local IS NULL',
  ],
};

/** Until then contacts from cards had "ООО «Ромашка»;Отдел продаж" for their organisation, and "ООО «Ромашка»;" without a unit. */
const divideOrganizations = (table: string): string =>
  `UPDATE ${table} SET organization = substr(organization, 1, instr(organization, ';') - 1),
     organizationUnit = replace(trim(substr(organization, instr(organization, ';')), ';'), ';', ' / ')
   WHERE organization LIKE '%;%' AND organization NOT LIKE '%; %' AND coalesce(organizationUnit, '') = ''`;

const addColumn = (table: string, column: string, declaration: string): string =>
  `ALTER TABLE ${quoted(table)} ADD COLUMN ${quoted(column)} ${declaration}`;

/**
 * Where the connection broke while a letter was fetched, earlier versions have stored one without anything in it, and its server has
 * the real one. That would never come.
 */
const IS_EMPTY = `("from" IS NULL OR "from" = '') AND coalesce("to", '') = '' AND coalesce(subject, '') = ''
  AND coalesce(cc, '') = '' AND coalesce(bcc, '') = ''
  AND trim(coalesce(plainText, '') || replace(coalesce(htmlBody, ''), '<p></p>', ''), char(9, 10, 13, 32)) = ''
  AND NOT EXISTS (SELECT 1 FROM Attachment WHERE previewId = Preview.id)`;

const IS_WITHOUT_FOLDER = `id IN (
  SELECT id FROM Preview INDEXED BY preview_by_thread_counts WHERE folderId <> 0 AND folderId NOT IN (SELECT id FROM Folder))`;

/** Letters of servers' folders of which nobody knows where they are there. */
const IS_UNPLACED = `localMessage = 0 AND id IN (
  SELECT id FROM Preview INDEXED BY preview_by_folder_and_uid
  WHERE folderId IN (SELECT id FROM Folder WHERE local = 0) AND (UID IS NULL OR UID = 0))`;

/** Whether `other` may be such a letter again, and it is known where that one is. */
const IS_PLACED_TWIN = `other.folderId = Preview.folderId AND (other.UID > 0 OR other.localMessage = 1)
  AND other.isEncrypted IS Preview.isEncrypted AND other.subject IS Preview.subject`;

/**
 * Devices send one scan after another, all with the same words. Of a letter that was written here other sizes may be noted, and of an
 * encrypted one no files at all: it has them in itself.
 */
const haveSameFiles = (...columns: readonly string[]): string => {
  const filesOf = (letter: string) =>
    `(SELECT json_group_array(file) FROM (
       SELECT json_array(${columns.join()}) AS file FROM Attachment WHERE previewId = ${letter}.id ORDER BY file))`;
  return `${filesOf('other')} = ${filesOf('Preview')}`;
};

const IS_NAMED_TWIN = `other.messageId = Preview.messageId AND Preview.messageId > ''
  AND substr(other.date, 1, 19) = substr(Preview.date, 1, 19) AND ${IS_PLACED_TWIN}
  AND what_is_written(other."from", other.subject, other.plainText)
    = what_is_written(Preview."from", Preview.subject, Preview.plainText)
  AND (Preview.isEncrypted = 1 OR ${haveSameFiles('filename')})`;

/** What only the row of a letter says that was stored first: who gets a hidden copy, and who has received and read it. */
const NOTED_ONCE = [
  'bcc',
  'enableDeliveryReport',
  'recipientsOfDeliveryReport',
  'enableReadReport',
  'recipientsOfReadReport',
];

/** Puts conversations right that earlier versions have left otherwise. */
const THREADS_ANEW: readonly string[] = [
  // Two of their processes could thread letters at once. One whose thread has gone would stand in no list.
  `UPDATE Preview SET threadId = NULL WHERE id IN (
     SELECT id FROM Preview INDEXED BY preview_by_thread_counts
     WHERE threadId > 0 AND threadId NOT IN (SELECT id FROM Thread))`,
  'DELETE FROM Thread WHERE NOT EXISTS (SELECT 1 FROM Preview WHERE threadId = Thread.id)',
  // A thread without its last letter would be taken for the first letter of all, which went to the trash in its place. Each copy of a
  // letter that was read took one from the unread letters, new ones too.
  COUNT_THREADS,
  // Conversations stayed in folders from which their letters had gone, or stood there twice.
  'DELETE FROM ThreadByFolder',
  `INSERT INTO ThreadByFolder (threadId, folderId)
   SELECT DISTINCT threadId, folderId FROM Preview INDEXED BY preview_by_thread_counts WHERE threadId > 0`,
];

/** What is done once, after a column or table that is new to a file, and all else that it lacks. */
const AFTER_ALL: Readonly<Record<string, readonly string[]>> = {
  [createTable('PreviewForRules', TABLES.PreviewForRules)]: [
    `DELETE FROM Preview WHERE ${IS_EMPTY} AND coalesce(localMessage, 0) <> 1`,
    `UPDATE Preview SET popUID = NULL WHERE ${IS_EMPTY}`,
    // Where a server did not tell the number of a letter that was sent or moved, they fetched it as another one. What an encrypted one
    // says may stand in their own alone.
    ...NOTED_ONCE.map(
      (column) =>
        `UPDATE Preview AS other INDEXED BY preview_by_messageid SET ${column} = Preview.${column}
         FROM (SELECT * FROM Preview WHERE ${IS_UNPLACED}) AS Preview
         WHERE (other.${column} IS NULL OR other.${column} < Preview.${column}) AND ${IS_NAMED_TWIN}`,
    ),
    `DELETE FROM Preview WHERE ${IS_UNPLACED}
       AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_messageid WHERE ${IS_NAMED_TWIN})`,
    // One without a Message-ID got another made-up one each time. Nobody knows what encrypted ones say.
    `DELETE FROM Preview WHERE ${IS_UNPLACED} AND instr(messageId, '@') = 0 AND isEncrypted IS NOT 1
       AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_folder_and_date
         WHERE other.date = Preview.date AND instr(other.messageId, '@') = 0 AND ${IS_PLACED_TWIN}
           AND other."from" IS Preview."from" AND other."to" IS Preview."to"
           AND other.plainText IS Preview.plainText AND other.htmlBody IS Preview.htmlBody
           AND ${haveSameFiles('filename', 'size')})`,
    // The others are looked for. What no server has is kept here; otherwise nobody could move or delete it.
    `INSERT OR IGNORE INTO UnsettledPreview (previewId) SELECT id FROM Preview WHERE ${IS_UNPLACED}`,
    // They have not noted of what was sent encrypted, and is kept openly, that it was: it would be passed on without a seal.
    // Whoever files his letters by what they are about has it in any folder.
    `UPDATE Preview SET isEncrypted = 1, decryptStatus = 1
     WHERE isEncrypted = 0 AND id IN (
       SELECT id FROM Preview INDEXED BY preview_by_from_and_folder
       WHERE folderId IN (SELECT id FROM Folder WHERE flags & ${FolderFlag.FolderFlagSentMail})
         OR EXISTS (SELECT 1 FROM MailAccount WHERE email > '' AND instr(Preview."from", email) > 0))
       AND EXISTS (SELECT 1 FROM Message WHERE previewId = Preview.id AND is_sealed_source(contentPath, content))`,
    // They noted the signer of a letter with all those of its Message-ID, which a forger chooses: lists told that his is valid. Whoever
    // opens one has it checked.
    `UPDATE Preview SET signerCert = NULL
     WHERE id IN (SELECT id FROM Preview INDEXED BY preview_by_account_and_date WHERE isSigned = 1)
       AND (messageId, folderId) IN (
         SELECT messageId, folderId FROM Preview INDEXED BY preview_by_thread_counts GROUP BY messageId, folderId HAVING count(*) > 1)`,
    // A letter that a rule had put into a folder which another account keeps here still named the first one, and would go with it.
    `UPDATE Preview SET accountId = (SELECT accountId FROM Folder WHERE id = folderId)
     WHERE localMessage = 1 AND id IN (
       SELECT letter.id FROM Folder CROSS JOIN Preview AS letter INDEXED BY preview_by_folder_and_date ON letter.folderId = Folder.id
       WHERE letter.accountId IS NOT Folder.accountId)`,
    // They also lost the folders of letters that only they had, and went on showing these among the saved ones.
    `UPDATE Preview SET folderId = 0
     WHERE localMessage = 1 AND accountId IN (SELECT id FROM MailAccount) AND ${IS_WITHOUT_FOLDER}`,
    // The letters of removed accounts stayed, and their threads' numbers went to those of others.
    `UPDATE Preview SET threadId = 0 WHERE threadId > 0 AND ${IS_WITHOUT_FOLDER}`,
    ...THREADS_ANEW,
  ],
  [addColumn('local_contacts', 'photo', TABLES.local_contacts.columns.photo)]: [
    'local_contacts',
    'CardDavContact',
  ].map(divideOrganizations),
};

const LASTING = Object.entries<Table>(TABLES).filter(([, table]) => !table.temporary);

function missingTables(store: Store): string[] {
  const present = tablesOf(store);
  return LASTING.filter(([name]) => !present.has(name) && !(name in BEGINNINGS)).map(([name, table]) =>
    createTable(name, table),
  );
}

/** These only a new table can have. */
const IS_FIXED = /PRIMARY KEY|UNIQUE|NOT NULL(?!.*DEFAULT)/;

/** The statements for columns that a table of the file lacks. */
function missingColumns(store: Store, name: string, { columns }: Table): string[] {
  const known = store.rows<{ name: string }>('SELECT name FROM pragma_table_info(?)', name);
  const present = new Set(known.map((column) => column.name.toLowerCase()));
  return Object.entries(columns)
    .filter(([column, declaration]) => !present.has(column.toLowerCase()) && !IS_FIXED.test(declaration))
    .map(([column, declaration]) => addColumn(name, column, declaration));
}

/** Those after which nothing else has to be done. */
const plainColumns = (store: Store): string[] =>
  LASTING.filter(([name]) => !(name in BEGINNINGS))
    .flatMap(([name, table]) => missingColumns(store, name, table))
    .filter((command) => !(command in AFTER_ALL));

/** The statements for indexes that the file lacks, or has as an earlier version declared them. */
function missingIndexes(stored: StoredStatements, name: string, table: Table): string[] {
  const names = Object.keys(table.indexes ?? {});
  return createIndexes(name, table).flatMap((create, at) =>
    stored.has(create) ? [] : [`DROP INDEX IF EXISTS ${quoted(names[at]!)}`, create],
  );
}

/** The statements for tables, columns and indexes that the file lacks. */
function missing(store: Store): string[] {
  const tables = tablesOf(store);
  const stored = new StoredStatements(store);
  const commands = LASTING.flatMap(([name, table]) => [
    ...(tables.has(name)
      ? missingColumns(store, name, table)
      : [createTable(name, table), ...(BEGINNINGS[name as TableName] ?? [])]),
    ...missingIndexes(stored, name, table),
  ]);
  return [...commands, ...commands.flatMap((command) => AFTER_ALL[command] ?? [])];
}

/** One after another: some are about what those before them have made. */
function create(store: Store, commands: readonly string[]): void {
  if (commands.length > 0) store.transaction(() => commands.forEach((command) => store.run(command)));
}

/** One transaction a step, its version included: what fails leaves the file at the step before. */
function runStep(store: Store, connection: Sqlite.Database, step: Migration): void {
  try {
    // Inside a transaction this switch has no effect, and dropping a table would empty those that refer to it.
    if (step.rebuilds) connection.pragma('foreign_keys = off');
    store.transaction(() => {
      const countBroken = () => (step.rebuilds ? brokenReferences(connection, step.rebuilds) : 0);
      const before = countBroken();
      if (step.rebuilds) dropRepeatedTriggers(store);
      migrate(store, step);
      if (countBroken() > before) throw new Error('rows would lose what they refer to');
    });
  } catch (cause) {
    throw new Error(
      `Не удалось обновить базу данных до версии ${step.to}: ${messageOf(cause)}. ` +
        'Данные сохранены, обновление продолжится при следующем запуске.',
      { cause },
    );
  } finally {
    connection.pragma('foreign_keys = on');
  }
}

/** Rows whose parent is missing, in the tables that refer to the rebuilt one. */
function brokenReferences(connection: Sqlite.Database, parent: string): number {
  const children = connection
    .prepare(
      `SELECT DISTINCT child.name FROM sqlite_master AS child, pragma_foreign_key_list(child.name) AS reference
       WHERE child.type = 'table' AND reference."table" = ?`,
    )
    .pluck()
    .all(parent) as string[];
  const broken = children.map(
    (child) => connection.pragma(`foreign_key_check(${quoted(child)})`) as unknown[],
  );
  return broken.flat().length;
}

/** Statements that seal what stands in the clear. */
function findPlainSecrets(store: Store): string[] {
  const tables = tablesOf(store);
  return Array.from(tables)
    .flatMap((table) =>
      Object.entries(SEALED_COLUMNS[table.toLowerCase()] ?? {}).map(([column, way]) => ({
        table: quoted(table),
        column,
        isPlain: `${column} <> ${way}(${column})`,
      })),
    )
    .filter(({ table, isPlain }) => hasRow(store, `SELECT 1 FROM ${table} WHERE ${isPlain} LIMIT 1`))
    .map(
      // The store seals what a statement writes into such a column, here the old value itself.
      ({ table, column, isPlain }) => `UPDATE ${table} SET ${column} = ${column} WHERE ${isPlain}`,
    );
}

/** Marks a file that may still hold plain secrets where nothing uses it any more. */
const PLAIN_REMAINS = 'plainSecretsRemain';

/** Files of earlier versions hold passwords in the clear. What fails here is tried again at the next start. */
function sealPlainSecrets(store: Store, connection: Sqlite.Database): void {
  try {
    const commands = findPlainSecrets(store);
    if (commands.length > 0)
      store.transaction(() => {
        store.run(commands);
        writeParam(store, PLAIN_REMAINS, '1');
      });
    if (readParam(store, PLAIN_REMAINS, true) && rewriteFile(connection))
      store.run('DELETE FROM user_params WHERE name = ?', PLAIN_REMAINS);
  } catch (error) {
    console.error('Passwords of an earlier version are not all sealed yet:', error);
  }
}

/** Writes the whole file anew, without what was deleted from it. False when another process keeps the old pages. */
function rewriteFile(connection: Sqlite.Database): boolean {
  // Otherwise the whole database would be in the memory meanwhile.
  connection.pragma('temp_store = file');
  try {
    connection.exec('VACUUM');
  } finally {
    connection.pragma('temp_store = memory');
  }
  const [result] = connection.pragma('wal_checkpoint(truncate)') as { readonly busy: number }[];
  return result?.busy === 0;
}

/** Smaller ones are no burden to anybody. */
const LARGE_BYTES = 50_000_000;

interface Sizes {
  readonly file: string;
  readonly whole: number;
  readonly free: number;
}

/**
 * Whether more than half of a large file is room that deleted letters have left, and can be given back. For a while the rest
 * stands there twice more: in a temporary file, and in the log.
 */
function isMostlyFree(store: Store): boolean {
  const { file, whole, free } = store.row<Sizes>(
    `SELECT file, page_count * page_size AS whole, freelist_count * page_size AS free
     FROM pragma_database_list(), pragma_page_count(), pragma_freelist_count(), pragma_page_size()
     WHERE name = 'main'`,
  )!;
  if (whole < LARGE_BYTES || free * 2 < whole) return false;
  const { bavail, bsize } = statfsSync(dirname(file));
  return bavail * bsize > 2 * (whole - free);
}

/** What fails here is tried again at the next start. */
function shrink(store: Store, connection: Sqlite.Database): void {
  if (!isMostlyFree(store)) return;
  try {
    rewriteFile(connection);
  } catch (error) {
    console.error('The database could not be made smaller:', error);
  }
}

/** A whole copy of the file as it was, kept for a month. */
function copyBefore(connection: Sqlite.Database, file: string, version: number): void {
  const copy = copyName(file, version);
  const beside = `${copy}.new`;
  const removeHalf = () => [beside, `${beside}-journal`].forEach((path) => rmSync(path, { force: true }));
  removeHalf();
  try {
    connection.prepare('VACUUM INTO ?').run(beside);
    closeToOthers(beside);
    flushSync(beside);
    renameFileSync(beside, copy);
  } catch (cause) {
    removeHalf();
    throw new Error(`Не удалось сохранить копию базы данных перед обновлением: ${messageOf(cause)}`, {
      cause,
    });
  }
}

/**
 * Letters that stand twice go from such a file, too, though it keeps its version. Nobody has to do without his mail because the disk
 * has no room for a copy, and for the indexes that are made next, or because a page of the file is damaged.
 */
function copyIfPossible(connection: Sqlite.Database, file: string, version: number): void {
  const { bavail, bsize } = statfsSync(dirname(file));
  if (bavail * bsize < 3 * statSync(file).size) return;
  try {
    copyBefore(connection, file, version);
  } catch (error) {
    console.error(messageOf(error));
  }
}

/** The database itself does not care whether a copy outlives a power cut. */
function flushSync(path: string): void {
  const file = openSync(path, 'r+');
  try {
    syncToDisk(file);
  } finally {
    closeSync(file);
  }
}

function removeOldCopies(file: string): void {
  for (const { path, madeAt } of copiesOf(file))
    if (Date.now() - madeAt > 30 * ONE_DAY) rmSync(path, { force: true });
}
