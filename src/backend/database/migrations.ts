import { quoted, TABLES, type TableName } from './schema';
import type { Store } from './Store';
import * as version from './versions';

/** A step that upgrades the tables of an older file. It must also work if the file already has its changes. */
export interface Migration {
  readonly to: number;
  /** Columns that the step adds. They also identify the version of a file that has no version stored. */
  readonly adds?: { readonly [T in TableName]?: Readonly<Record<string, string>> };
  readonly run?: (store: Store) => void;
  /**
   * The table that the step drops and creates again. Foreign keys are off during the step, so that rows referring to the table
   * are kept.
   */
  readonly rebuilds?: TableName;
}

export const MIGRATIONS: readonly Migration[] = [
  {
    to: version.TABLE_VERSION_3_2_9,
    adds: {
      MailAccount: { eraseMailFromServer: 'INTEGER DEFAULT 0', inactive: 'INTEGER DEFAULT 0' },
      Preview: { localMessage: 'INTEGER DEFAULT 0' },
      Thread: { localMessagesCount: 'INTEGER DEFAULT 0' },
    },
    run: countLocalMessages,
  },
  { to: version.TABLE_VERSION_3_3_0, adds: { local_contacts: { UID: 'TEXT' } } },
  {
    to: version.TABLE_VERSION_3_3_4,
    adds: { MailAccount: { encryptOutgoingForMyself: 'INTEGER DEFAULT 1' } },
  },
  { to: version.TABLE_VERSION_3_3_5, adds: { Preview: { signingTime: 'DATE', verifyTime: 'DATE' } } },
  { to: version.TABLE_VERSION_3_3_11, adds: { MailAccount: { otherParams: `TEXT DEFAULT '{}'` } } },
  {
    to: version.TABLE_VERSION_3_3_13,
    adds: { MailAccount: { addSignInfoToLetters: 'INTEGER', errorCount: 'INTEGER DEFAULT 0' } },
  },
  { to: version.TABLE_VERSION_3_3_13_01, adds: { Preview: { isReport: 'INTEGER DEFAULT 0' } } },
  { to: version.TABLE_VERSION_3_4_3, adds: { Folder: { local: 'INTEGER DEFAULT 0' } } },
  { to: version.TABLE_VERSION_3_5_1, run: rebuildPreview, rebuilds: 'Preview' },
  { to: version.TABLE_VERSION_3_5_3, run: renameDefaultFoldersKey },
  { to: version.TABLE_VERSION_3_5_5, adds: { MailAccount: { login: 'TEXT' } } },
  {
    to: version.TABLE_VERSION_3_7_5,
    adds: { MailAccount: { incomeProtocol: `TEXT DEFAULT 'imap'` }, Preview: { popUID: 'TEXT' } },
  },
  {
    to: version.TABLE_VERSION_3_7_8,
    adds: { MailAccount: { hideReports: 'INTEGER DEFAULT 0' } },
    run: (store) => store.run('REINDEX'),
  },
];

interface ColumnInfo {
  readonly name: string;
  readonly type: string;
  readonly dflt_value: string | null;
}

const columnsOf = (store: Store, table: string): ColumnInfo[] =>
  store.rows<ColumnInfo>('SELECT name, type, dflt_value FROM pragma_table_info(?)', table);

const missingColumns = (store: Store, { adds = {} }: Migration) =>
  Object.entries(adds).flatMap(([table, columns]) => {
    const present = new Set(columnsOf(store, table).map(({ name }) => name));
    return Object.entries(columns)
      .filter(([name]) => !present.has(name))
      .map(([name, declaration]) => ({ table, name, declaration }));
  });

/** Runs one step. Call this in a transaction. */
export function migrate(store: Store, step: Migration): void {
  for (const { table, name, declaration } of missingColumns(store, step))
    store.run(`ALTER TABLE ${quoted(table)} ADD COLUMN ${quoted(name)} ${declaration}`);
  step.run?.(store);
  version.setTableVersion(store, step.to);
}

/** Returns the version of the newest step whose columns all exist, or 0. */
export function versionByColumns(store: Store): number {
  const newest = MIGRATIONS.findLast((step) => step.adds && missingColumns(store, step).length === 0);
  return newest?.to ?? 0;
}

function countLocalMessages(store: Store): void {
  store.run(
    `UPDATE Thread SET localMessagesCount =
       (SELECT count(*) FROM Preview WHERE Preview.threadId = Thread.id AND Preview.localMessage = 1)`,
  );
}

/**
 * Creates `Preview` again as it is declared now, and keeps columns that only this file has. `popUID` is left out if it is
 * missing, because a later step adds it. The new table is renamed last: if the old one were renamed first, the foreign keys of
 * other tables would follow it. `prepareFile` creates the indexes again.
 */
function rebuildPreview(store: Store): void {
  const old = columnsOf(store, 'Preview');
  const declared: Record<string, string> = TABLES.Preview.columns;
  const columns = Object.fromEntries([
    ...Object.entries(declared).filter(
      ([name]) => name !== 'popUID' || old.some((column) => column.name === name),
    ),
    ...old.filter(({ name }) => !(name in declared)).map(({ name, type }) => [name, type]),
  ]);
  const names = old.map(({ name }) => quoted(name)).join(', ');
  const lines = Object.entries(columns).map(([name, declaration]) => `${quoted(name)} ${declaration}`);
  for (const command of [
    'DROP TABLE IF EXISTS Preview_new',
    `CREATE TABLE Preview_new (${lines.join(', ')})`,
    `INSERT INTO Preview_new (${names}) SELECT ${names} FROM Preview`,
    'DROP TABLE Preview',
    'ALTER TABLE Preview_new RENAME TO Preview',
  ])
    store.run(command);
}

/** Earlier versions misspelled the key of an account's special folders. */
function renameDefaultFoldersKey(store: Store): void {
  const accounts = store.rows<{ id: number; otherParams: string | null }>(
    'SELECT id, otherParams FROM MailAccount',
  );
  for (const { id, otherParams } of accounts) {
    const params = parseObject(otherParams);
    if (!params || !('mailDefauitFolders' in params)) continue;
    const { mailDefauitFolders: mailDefaultFolders, ...rest } = params;
    const renamed = { ...rest, mailDefaultFolders, changed: rest.changed || false };
    store.run('UPDATE MailAccount SET otherParams = ? WHERE id = ?', JSON.stringify(renamed), id);
  }
}

function parseObject(text: string | null): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text ?? '');
    return typeof value === 'object' && value !== null && !Array.isArray(value)
      ? (value as Record<string, unknown>)
      : undefined;
  } catch {
    return undefined;
  }
}
