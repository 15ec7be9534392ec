import { quoted, type TableName } from './schema';
import type { Store } from './Store';

/** Columns that refer to each table without a foreign key. They may hold ids of deleted rows, which must not be reused. */
const NAMED_IN = {
  MailAccount: [['Preview', 'accountId']],
  Folder: [
    ['Preview', 'folderId'],
    ['ThreadByFolder', 'folderId'],
  ],
  Thread: [['Preview', 'threadId']],
  Preview: [['Thread', 'endId']],
  Attachment: [],
} as const satisfies Partial<Record<TableName, readonly (readonly [TableName, string])[]>>;

/**
 * Upper limit of real ids. Comparing a value with it also excludes texts, which earlier versions stored in some id columns:
 * SQLite sorts texts after all numbers.
 */
const BEYOND_ALL_IDS = 1e15;

/** Rules keep the ids of deleted folders. With a reused id, they would move letters to a folder of another account. */
const NAMED_IN_RULES = `SELECT max(atom) AS id
  FROM MailAccount, json_tree(iif(json_valid(otherParams), otherParams, '{}'))
  WHERE key = 'moveToFolderId' AND type = 'integer' AND atom < ${BEYOND_ALL_IDS}`;

/**
 * Reserves and returns an id that the table has never used. SQLite reuses the ids of deleted rows: a new account would show the
 * letters of a deleted one, and an open tab would change the wrong letter. Call this in the transaction that inserts the row.
 */
export function newId(store: Store, table: keyof typeof NAMED_IN): number {
  const highest = [[table, 'id'] as const, ...NAMED_IN[table]].map(
    ([place, column]) =>
      `SELECT max(${quoted(column)}) AS id FROM ${quoted(place)} WHERE ${quoted(column)} < ${BEYOND_ALL_IDS}`,
  );
  if (table === 'Folder') highest.push(NAMED_IN_RULES);
  const row = store.row<{ id: number | null }>(
    `SELECT max(id) AS id FROM (${highest.join(' UNION ALL ')}
       UNION ALL SELECT seq FROM sqlite_sequence WHERE name = ?)`,
    table,
  );
  const id = (row?.id ?? 0) + 1;
  // SQLite keeps the highest ids of AUTOINCREMENT tables in `sqlite_sequence`. It allows rows for other tables, so this id is
  // stored there too.
  const noted = store.run('UPDATE sqlite_sequence SET seq = ? WHERE name = ?', id, table);
  if (noted.changes === 0) store.run('INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)', table, id);
  return id;
}
