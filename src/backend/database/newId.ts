import { quoted, type TableName } from './schema';
import type { Store } from './Store';

/** Columns that name a row of the table without being bound to it, so that they may outlive it. */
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
 * Earlier programs left texts and stray numbers in some of these columns. A text counts as more than any number; no
 * store comes near this many rows.
 */
const BEYOND_ALL_IDS = 1e15;

/** A rule keeps the number of its folder when that is removed, and would move letters into another account's. */
const NAMED_IN_RULES = `SELECT max(atom) AS id
  FROM MailAccount, json_tree(iif(json_valid(otherParams), otherParams, '{}'))
  WHERE key = 'moveToFolderId' AND type = 'integer' AND atom < ${BEYOND_ALL_IDS}`;

/**
 * An id that no row of the table has ever had. The database itself gives freed ids out again: a new account would
 * show the letters of a removed one, and an open tab would act on a letter that it does not show.
 * To be called in the transaction that inserts the row.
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
  // The database keeps the highest id of some tables here, and lets others be noted beside them.
  const noted = store.run('UPDATE sqlite_sequence SET seq = ? WHERE name = ?', id, table);
  if (noted.changes === 0) store.run('INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)', table, id);
  return id;
}
