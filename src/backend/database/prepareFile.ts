import { closeSync, openSync, rmSync, statfsSync, statSync } from 'node:fs';
import { dirname, sep } from 'node:path';
import type Sqlite from 'better-sqlite3';
import { restrictToOwner } from '../../../platform/files/restrictToOwner';
import { renameFileSync } from '../../../platform/files/renameFile';
import { syncToDisk } from '../../../platform/files/syncToDisk';
import { ONE_DAY } from '../../constants';
import { messageOf } from '../failure';
import { copiesOf, copyName } from './upgradeBackups';
import { mendEarlierData } from './mendEarlierData';
import { migrate, MIGRATIONS, versionByColumns, type Migration } from './migrations';
import { createIndexes, createTable, JOURNAL_KEYS, quoted, TABLES, type Table } from './schema';
import { dropRepeatedTriggers, isRepeatedPrepared, prepareRepeated } from './lists/repeated';
import { isSearchPrepared, prepareSearch } from './search/searchTables';
import { SEALED_COLUMNS } from './sealedColumns';
import { plantSeeds } from './seeds';
import { readParam, writeParam } from './settings/userParams';
import { hasRow } from './statements';
import type { Store } from './Store';
import { StoredStatements } from './triggers';
import { getTableVersion, setTableVersion, TABLE_VERSION_CURRENT } from './versions';

/** Set in `user_params` once `mendEarlierData` has run on the file. */
const MENDED = 'earlierDataMended';

/** Makes a new file complete and brings an older one up to date. Only for the main process. */
export function prepareFile(store: Store, connection: Sqlite.Database, file: string): void {
  const isNew = tablesOf(store).size === 0;
  if (isNew) {
    // In one transaction, or the next start would take what a killed one has left for an old file.
    store.transaction(() => {
      store.run(createTable('user_params', TABLES.user_params));
      writeParam(store, MENDED, '1');
      complete(store);
    });
    return;
  }
  connection.exec(createTable('user_params', TABLES.user_params));
  // A read that fails ends the start: taking the version for 0 would run every step on a current file.
  const version = getTableVersion(store, true) || versionByColumns(store);
  sealPlainSecrets(store, connection);
  // SQLite journals each statement: in memory, the journal would hold thousands of letters.
  connection.pragma('temp_store = file');
  if (version < TABLE_VERSION_CURRENT) {
    copyBefore(connection, file, version);
    create(
      store,
      LASTING.map(([name, table]) => createTable(name, table)),
    );
    for (const step of MIGRATIONS.filter(({ to }) => to > version)) runStep(store, connection, step);
  } else if (!readParam(store, MENDED, true)) copyIfPossible(connection, file, version);
  else removeOldCopies(file);
  complete(store);
  connection.pragma('temp_store = memory');
  shrink(store, connection);
}

/** False for a file that `prepareFile` may take minutes with, when it holds many letters. */
export const isPrepared = (store: Store): boolean =>
  getTableVersion(store, true) >= TABLE_VERSION_CURRENT &&
  readParam(store, MENDED, true) !== undefined &&
  missing(store).length === 0 &&
  isSearchPrepared(store) &&
  isRepeatedPrepared(store) &&
  findForeignPaths(store).length === 0 &&
  findPlainSecrets(store).length === 0 &&
  !readParam(store, PLAIN_REMAINS, true) &&
  !isMostlyFree(store);

/** Writes only what is missing: a current file is opened without waiting for other writers. */
function complete(store: Store): void {
  create(store, missing(store));
  if (!readParam(store, MENDED, true))
    store.transaction(() => {
      mendEarlierData(store);
      writeParam(store, MENDED, '1');
    });
  // After the mending, or each letter that it changes or deletes would run these triggers.
  if (!isSearchPrepared(store)) prepareSearch(store);
  if (!isRepeatedPrepared(store)) prepareRepeated(store);
  if (getTableVersion(store, true) === 0) setTableVersion(store, TABLE_VERSION_CURRENT);
  plantSeeds(store);
  create(store, findForeignPaths(store));
  for (const command of JOURNAL_KEYS) store.executeCommand(command);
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

const LASTING = Object.entries<Table>(TABLES).filter(([, table]) => !table.temporary);

/** Declarations that a column cannot have when it is added to an existing table. */
const IS_FIXED = /PRIMARY KEY|UNIQUE|NOT NULL(?!.*DEFAULT)/;

/** The statements for columns that a table of the file lacks. */
function missingColumns(store: Store, name: string, { columns }: Table): string[] {
  const known = store.rows<{ name: string }>('SELECT name FROM pragma_table_info(?)', name);
  const present = new Set(known.map((column) => column.name.toLowerCase()));
  return Object.entries(columns)
    .filter(([column, declaration]) => !present.has(column.toLowerCase()) && !IS_FIXED.test(declaration))
    .map(
      ([column, declaration]) => `ALTER TABLE ${quoted(name)} ADD COLUMN ${quoted(column)} ${declaration}`,
    );
}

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
  return LASTING.flatMap(([name, table]) => [
    ...(tables.has(name) ? missingColumns(store, name, table) : [createTable(name, table)]),
    ...missingIndexes(stored, name, table),
  ]);
}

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
 * Copies a file whose version is current before `mendEarlierData` deletes letters from it. Without room on the disk, or with a damaged
 * page in the file, the program starts without a copy.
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
