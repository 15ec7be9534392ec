import { parseFlags } from '../../shared/mail/mailFlags';
import type { RowsWanted } from '../../types/letterLists';
import type { PreviewRow, StoredPreview } from '../../types/messagePreview';
import { quoted, TABLES } from './schema';
import { IN_JSON_LIST } from './statements';
import type { Store } from './Store';

/** Converts rows to letters: adds their flags as fields and, unless `isBrief` is set, their references and `isUnfiled`. */
export function toStoredPreviews(
  store: Store,
  rows: readonly PreviewRow[],
  { isBrief }: RowsWanted = {},
): StoredPreview[] {
  const references = new Map(rows.map(({ id }) => [id, [] as string[]]));
  const links = isBrief
    ? []
    : store.rows<{ previewId: number; refMessageId: string }>(
        `SELECT previewId, refMessageId FROM "References" WHERE previewId ${IN_JSON_LIST} ORDER BY rowid`,
        JSON.stringify([...references.keys()]),
      );
  for (const { previewId, refMessageId } of links) references.get(previewId)!.push(refMessageId);
  const local = isBrief ? [] : rows.flatMap(({ id, localMessage }) => (localMessage ? id : []));
  const unfiled = new Set(
    store
      .rows<{ previewId: number }>(
        `SELECT previewId FROM UnfiledPreview WHERE previewId ${IN_JSON_LIST}`,
        JSON.stringify(local),
      )
      .map(({ previewId }) => previewId),
  );
  return rows.map((row) => {
    const letter = {
      ...row,
      references: references.get(row.id)!,
      ...(unfiled.has(row.id) && { isUnfiled: true }),
    };
    parseFlags(letter);
    return letter;
  });
}

export const toStoredPreview = (store: Store, row: PreviewRow): StoredPreview =>
  toStoredPreviews(store, [row])[0]!;

/** Selects the beginning of the text, which is all that a list shows. */
export const shownText = (letter: string): string => `substr(${letter}.plainText, 1, 400) AS plainText`;

const LISTED_COLUMNS = Object.keys(TABLES.Preview.columns).map((column) => {
  if (column === 'htmlBody') return 'NULL AS htmlBody';
  return column === 'plainText' ? shownText('Preview') : quoted(column);
});

/**
 * Columns for actions on many letters, such as emptying a folder. The index contains them, so that no message text is read. Only
 * a letter whose folder is deleted has to be read itself, for its `accountId`.
 */
export const BRIEF_COLUMNS = `letter.id, letter.date, letter.folderId, letter.messageId, letter.allFlags, letter.localMessage,
  coalesce((SELECT accountId FROM Folder WHERE Folder.id = letter.folderId), letter.accountId) AS accountId`;
export const BRIEF_LETTERS = 'Preview AS letter INDEXED BY preview_by_thread_counts';

/**
 * Returns the letters whose ids `query` selects, in its order. `query` needs only indexes to find the letters of a page, and
 * `rowsQuery` then reads only their rows.
 */
function readFound(
  store: Store,
  rowsQuery: string,
  query: string,
  values: object,
  wanted: RowsWanted = {},
): StoredPreview[] {
  const found = store.rows<{ id: number }>(query, values).map(({ id }) => id);
  const only = wanted.ids && new Set(wanted.ids);
  const ids = only ? found.filter((id) => only.has(id)) : found;
  const rows = store.rows<PreviewRow>(rowsQuery, JSON.stringify(ids));
  const letters = new Map(rows.map((row) => [row.id, row]));
  return toStoredPreviews(
    store,
    ids.flatMap((id) => letters.get(id) ?? []),
    wanted,
  );
}

/** Returns letters with all columns. */
export const readLetters = (store: Store, query: string, values: object): StoredPreview[] =>
  readFound(store, `SELECT * FROM Preview WHERE id ${IN_JSON_LIST}`, query, values);

const LISTED_ROWS = `SELECT ${LISTED_COLUMNS.join(', ')} FROM Preview WHERE id ${IN_JSON_LIST}`;
const BRIEF_ROWS = `SELECT letter.threadId, ${BRIEF_COLUMNS} FROM ${BRIEF_LETTERS} WHERE letter.id ${IN_JSON_LIST}`;

/** Returns letters for a list: without HTML, and only with the beginning of their text. */
export const listLetters = (
  store: Store,
  query: string,
  values: object,
  wanted: RowsWanted = {},
): StoredPreview[] => readFound(store, wanted.isBrief ? BRIEF_ROWS : LISTED_ROWS, query, values, wanted);
