import { closeSync, openSync, rmSync, statfsSync, statSync } from 'node:fs';
import { dirname, sep } from 'node:path';
import type Sqlite from 'better-sqlite3';
import { restrictToOwner } from '../../../platform/files/restrictToOwner';
import { renameFileSync } from '../../../platform/files/renameFile';
import { syncToDisk } from '../../../platform/files/syncToDisk';
import { ONE_DAY } from '../../constants';
import { messageOf } from '../failure';
import { listUpgradeBackups, upgradeBackupPath } from './upgradeBackups';
import { repairEarlierData } from './repairEarlierData';
import { migrate, MIGRATIONS, versionByColumns, type Migration } from './migrations';
import { createIndexes, createTable, JOURNAL_KEYS, quoted, TABLES, type Table } from './schema';
import { dropRepeatedTriggers, isRepeatedPrepared, prepareRepeated } from './lists/repeated';
import { isSearchPrepared, prepareSearch } from './search/searchTables';
import { SEALED_COLUMNS } from './sealedColumns';
import { insertSeeds } from './seeds';
import { readParam, writeParam } from './settings/userParams';
import { hasRow } from './statements';
import type { Store } from './Store';
import { COUNT_THREADS } from './threads/threadParams';
import { StoredStatements } from './triggers';
import { getTableVersion, setTableVersion, TABLE_VERSION_CURRENT } from './versions';

/** Set in `user_params` once `repairEarlierData` has run on the file, and in new files from the start. */
const MENDED = 'earlierDataMended';
/** The current value of `MENDED`. With "1", `endId` of a conversation may be another copy than `countThread` chooses. */
const ALL_MENDED = '2';

/** Creates the tables of a new database, or upgrades an older one. Only for connections with the role `main`. */
export function prepareFile(store: Store, connection: Sqlite.Database, file: string): void {
  const isNew = tablesOf(store).size === 0;
  if (isNew) {
    // One transaction: if the process were killed in between, the next start would take the incomplete database for one of an
    // earlier version.
    store.transaction(() => {
      store.run(createTable('user_params', TABLES.user_params));
      writeParam(store, MENDED, ALL_MENDED);
      complete(store);
    });
    return;
  }
  connection.exec(createTable('user_params', TABLES.user_params));
  // Throws if the version cannot be read. Only if none is stored, it is guessed from the columns.
  const version = getTableVersion(store, true) || versionByColumns(store);
  sealPlainSecrets(store, connection);
  // SQLite journals each statement: in memory, the journal would hold thousands of letters.
  connection.pragma('temp_store = file');
  if (version < TABLE_VERSION_CURRENT) {
    copyBefore(connection, file, version);
    create(
      store,
      STORED_TABLES.map(([name, table]) => createTable(name, table)),
    );
    for (const step of MIGRATIONS.filter(({ to }) => to > version)) runStep(store, connection, step);
  } else if (!readParam(store, MENDED, true)) copyIfPossible(connection, file, version);
  else removeOldCopies(file);
  complete(store);
  connection.pragma('temp_store = memory');
  shrink(store, connection);
}

/**
 * Returns false if `prepareFile` has more to do than quick steps such as `insertSeeds`. With many letters, that may take minutes.
 */
export const isPrepared = (store: Store): boolean =>
  getTableVersion(store, true) >= TABLE_VERSION_CURRENT &&
  readParam(store, MENDED, true) === ALL_MENDED &&
  missing(store).length === 0 &&
  isSearchPrepared(store) &&
  isRepeatedPrepared(store) &&
  findForeignSeparators(store).length === 0 &&
  findPlainSecrets(store).length === 0 &&
  !readParam(store, PLAIN_REMAINS, true) &&
  !isMostlyFree(store);

/** Writes only what is missing, so that a current file is opened without waiting for other processes to finish writing. */
function complete(store: Store): void {
  create(store, missing(store));
  const mended = readParam(store, MENDED, true);
  if (mended !== ALL_MENDED)
    store.transaction(() => {
      if (mended) store.run(COUNT_THREADS);
      else repairEarlierData(store);
      writeParam(store, MENDED, ALL_MENDED);
    });
  // `prepareSearch` and `prepareRepeated` create triggers. If they came before `repairEarlierData`, the triggers would run for
  // each letter that it changes or deletes.
  if (!isSearchPrepared(store)) prepareSearch(store);
  if (!isRepeatedPrepared(store)) prepareRepeated(store);
  if (getTableVersion(store, true) === 0) setTableVersion(store, TABLE_VERSION_CURRENT);
  insertSeeds(store);
  create(store, findForeignSeparators(store));
  for (const command of JOURNAL_KEYS) store.executeCommand(command);
}

const PATH_COLUMNS = [
  ['Message', 'contentPath'],
  ['Message', 'decryptedContentPath'],
  ['Attachment', 'contentPath'],
] as const;

/**
 * Returns statements that correct the paths of letter files if the data folder was copied from another operating system, such as
 * "anna@b.ru\2024\03" on Linux. All separators can be replaced, because the names of folders and files contain neither.
 */
function findForeignSeparators(store: Store): string[] {
  const foreign = sep === '/' ? '\\' : '/';
  return PATH_COLUMNS.map(([table, column]) => ({
    table,
    column,
    // The first condition lets SQLite search the index instead of the table.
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

const STORED_TABLES = Object.entries<Table>(TABLES).filter(([, table]) => !table.temporary);

/** Declarations that a column cannot have when it is added to an existing table. */
const IS_FIXED = /PRIMARY KEY|UNIQUE|NOT NULL(?!.*DEFAULT)/;

/** Returns statements that add missing columns to a table. */
function missingColumns(store: Store, name: string, { columns }: Table): string[] {
  const known = store.rows<{ name: string }>('SELECT name FROM pragma_table_info(?)', name);
  const present = new Set(known.map((column) => column.name.toLowerCase()));
  return Object.entries(columns)
    .filter(([column, declaration]) => !present.has(column.toLowerCase()) && !IS_FIXED.test(declaration))
    .map(
      ([column, declaration]) => `ALTER TABLE ${quoted(name)} ADD COLUMN ${quoted(column)} ${declaration}`,
    );
}

/** Returns statements that create missing indexes, and recreate those that an earlier version declared differently. */
function missingIndexes(stored: StoredStatements, name: string, table: Table): string[] {
  const names = Object.keys(table.indexes ?? {});
  return createIndexes(name, table).flatMap((create, at) =>
    stored.has(create) ? [] : [`DROP INDEX IF EXISTS ${quoted(names[at]!)}`, create],
  );
}

/** Returns statements that create missing tables, columns and indexes. */
function missing(store: Store): string[] {
  const tables = tablesOf(store);
  const stored = new StoredStatements(store);
  return STORED_TABLES.flatMap(([name, table]) => [
    ...(tables.has(name) ? missingColumns(store, name, table) : [createTable(name, table)]),
    ...missingIndexes(stored, name, table),
  ]);
}

function create(store: Store, commands: readonly string[]): void {
  if (commands.length > 0) store.transaction(() => commands.forEach((command) => store.run(command)));
}

/** Runs a step and stores its version in one transaction, so that a failure leaves the file at the previous version. */
function runStep(store: Store, connection: Sqlite.Database, step: Migration): void {
  try {
    // This pragma has no effect inside a transaction. With foreign keys on, dropping a table deletes the rows that refer to it.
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

/** Counts the rows with a broken foreign key in all tables that refer to `parent`. */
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

/** Returns statements that seal secrets stored as plain text. */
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
      // `sealWrites` seals values that are written to these columns, so writing the old value again is enough.
      ({ table, column, isPlain }) => `UPDATE ${table} SET ${column} = ${column} WHERE ${isPlain}`,
    );
}

/** Set in `user_params` while unused parts of the file may still contain passwords as plain text. */
const PLAIN_REMAINS = 'plainSecretsRemain';

/** Earlier versions stored passwords as plain text. If sealing fails, the next start tries again. */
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

/**
 * Rewrites the whole file without deleted data. Returns false if that data may still be in the file, because another process is
 * reading the old pages.
 */
function rewriteFile(connection: Sqlite.Database): boolean {
  // Otherwise VACUUM would hold a copy of the whole database in memory.
  connection.pragma('temp_store = file');
  try {
    connection.exec('VACUUM');
  } finally {
    connection.pragma('temp_store = memory');
  }
  const [result] = connection.pragma('wal_checkpoint(truncate)') as { readonly busy: number }[];
  return result?.busy === 0;
}

/** Smaller files are not worth shrinking. */
const LARGE_BYTES = 50_000_000;

interface Sizes {
  readonly file: string;
  readonly whole: number;
  readonly free: number;
}

/**
 * Whether more than half of a large file is unused, and the disk has enough space to shrink it. VACUUM writes the remaining data
 * twice: to a temporary file and to the write-ahead log.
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

/** Shrinks a file that is mostly unused. If this fails, the next start tries again. */
function shrink(store: Store, connection: Sqlite.Database): void {
  if (!isMostlyFree(store)) return;
  try {
    rewriteFile(connection);
  } catch (error) {
    console.error('The database could not be made smaller:', error);
  }
}

/** Copies the database before an upgrade. `removeOldCopies` deletes the copy after 30 days. */
function copyBefore(connection: Sqlite.Database, file: string, version: number): void {
  const copy = upgradeBackupPath(file, version);
  const beside = `${copy}.new`;
  const removeHalf = () => [beside, `${beside}-journal`].forEach((path) => rmSync(path, { force: true }));
  removeHalf();
  try {
    connection.prepare('VACUUM INTO ?').run(beside);
    restrictToOwner(beside);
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
 * Copies a file of the current version before `repairEarlierData` deletes empty and duplicate letters from it. If the disk has
 * too little space or a page of the file is damaged, the program starts without a copy.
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

/** `VACUUM INTO` does not flush the copy to the disk, so a power cut could destroy it. */
function flushSync(path: string): void {
  const file = openSync(path, 'r+');
  try {
    syncToDisk(file);
  } finally {
    closeSync(file);
  }
}

function removeOldCopies(file: string): void {
  for (const { path, madeAt } of listUpgradeBackups(file))
    if (Date.now() - madeAt > 30 * ONE_DAY) rmSync(path, { force: true });
}
