import { chmodSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type Sqlite from 'better-sqlite3';
import { ONE_DAY } from '../../constants';
import { messageOf } from '../failure';
import { migrate, MIGRATIONS, versionByColumns, type Migration } from './migrations';
import { createIndexes, createTable, JOURNAL_KEYS, quoted, TABLES, type Table } from './schema';
import { prepareSearch } from './search/searchTables';
import { SEALED_COLUMNS } from './sealedColumns';
import { plantSeeds } from './seeds';
import type { Store } from './Store';
import { getTableVersion, setTableVersion, TABLE_VERSION_CURRENT } from './versions';

/** Makes a new file complete and brings an older one up to date. Only for the main process. */
export function prepareFile(store: Store, connection: Sqlite.Database, file: string): void {
  const tables = namesOf(store, 'table');
  if (tables.size === 0) {
    // At once, or a start that breaks off would leave a file that looks like an old one.
    store.transaction(() => addMissing(store, connection));
    return;
  }
  // A read that fails ends the start: taking the version for 0 would run every step on a current file.
  const version = (tables.has('user_params') && getTableVersion(store, true)) || versionByColumns(store);
  sealPlainSecrets(store, connection, tables);
  if (version < TABLE_VERSION_CURRENT) {
    copyBefore(connection, file, version);
    createMissing(store, connection, false);
    for (const step of MIGRATIONS.filter(({ to }) => to > version)) runStep(store, connection, step);
  } else removeOldCopies(file);
  addMissing(store, connection);
}

/** Writes only what is missing: a current file is opened without waiting for other writers. */
function addMissing(store: Store, connection: Sqlite.Database): void {
  createMissing(store, connection, true);
  prepareSearch(store);
  if (getTableVersion(store, true) === 0) setTableVersion(store, TABLE_VERSION_CURRENT);
  plantSeeds(store);
  for (const command of JOURNAL_KEYS) store.executeCommand(command);
}

const namesOf = (store: Store, type: 'table' | 'index'): Set<string> =>
  new Set(
    store
      .rows<{ name: string }>(
        `SELECT name FROM sqlite_master WHERE type = ? AND name NOT LIKE 'sqlite_%'`,
        type,
      )
      .map(({ name }) => name),
  );

function createMissing(store: Store, connection: Sqlite.Database, withIndexes: boolean): void {
  const present = new Set([...namesOf(store, 'table'), ...namesOf(store, 'index')]);
  const commands = Object.entries<Table>(TABLES)
    .filter(([, table]) => !table.temporary)
    .flatMap(([name, table]) => [
      ...(present.has(name) ? [] : [createTable(name, table)]),
      ...(withIndexes && Object.keys(table.indexes ?? {}).some((index) => !present.has(index))
        ? createIndexes(name, table)
        : []),
    ]);
  if (commands.length > 0) store.transaction(() => connection.exec(commands.join(';')));
}

/** One transaction a step, its version included: what fails leaves the file at the step before. */
function runStep(store: Store, connection: Sqlite.Database, step: Migration): void {
  try {
    // Inside a transaction this switch has no effect, and dropping a table would empty those that refer to it.
    if (step.rebuilds) connection.pragma('foreign_keys = off');
    store.transaction(() => {
      const countBroken = () => (step.rebuilds ? brokenReferences(connection, step.rebuilds) : 0);
      const before = countBroken();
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

/** Files of earlier versions hold passwords in the clear. What fails here is tried again at the next start. */
function sealPlainSecrets(store: Store, connection: Sqlite.Database, tables: ReadonlySet<string>): void {
  for (const table of tables)
    for (const [column, way] of Object.entries(SEALED_COLUMNS[table.toLowerCase()] ?? {})) {
      const isPlain = `${column} <> ${way}(${column})`;
      if (store.executeQuery(`SELECT 1 FROM ${quoted(table)} WHERE ${isPlain} LIMIT 1`).length === 0)
        continue;
      // The store seals what a statement writes into such a column, here the old value itself.
      store.executeCommand(`UPDATE ${quoted(table)} SET ${column} = ${column} WHERE ${isPlain}`);
      // Until then the plain text would stay in the file itself.
      connection.pragma('wal_checkpoint(truncate)');
    }
}

const copyName = (file: string, version: number | string): string =>
  join(dirname(file), `${basename(file, '.db')}.version-${version}.db`);

/** A whole copy of the file as it was, kept for a month. */
function copyBefore(connection: Sqlite.Database, file: string, version: number): void {
  const copy = copyName(file, version);
  const beside = `${copy}.new`;
  const removeHalf = () => [beside, `${beside}-journal`].forEach((path) => rmSync(path, { force: true }));
  removeHalf();
  try {
    connection.prepare('VACUUM INTO ?').run(beside);
    chmodSync(beside, 0o600);
    renameSync(beside, copy);
  } catch (cause) {
    removeHalf();
    throw new Error(`Не удалось сохранить копию базы данных перед обновлением: ${messageOf(cause)}`, {
      cause,
    });
  }
}

function removeOldCopies(file: string): void {
  const pattern = new RegExp(`^${basename(copyName(file, '\\d+')).replaceAll('.', '\\.')}$`);
  for (const name of readdirSync(dirname(file)).filter((entry) => pattern.test(entry))) {
    const copy = join(dirname(file), name);
    if (Date.now() - statSync(copy).mtimeMs > 30 * ONE_DAY) rmSync(copy, { force: true });
  }
}
