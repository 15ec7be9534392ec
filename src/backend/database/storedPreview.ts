import { parseFlags } from '../../shared/mail/mailFlags';
import type { RowsWanted } from '../../types/letterLists';
import type { PreviewRow, StoredPreview } from '../../types/messagePreview';
import { quoted, TABLES } from './schema';
import { LISTED } from './statements';
import type { Store } from './Store';

/** Adds what letters carry that the store hands out: their flags as fields and, unless they are told in brief, their references. */
export function toStoredPreviews(
  store: Store,
  rows: readonly PreviewRow[],
  { isBrief }: RowsWanted = {},
): StoredPreview[] {
  const references = new Map(rows.map(({ id }) => [id, [] as string[]]));
  const links = isBrief
    ? []
    : store.rows<{ previewId: number; refMessageId: string }>(
        `SELECT previewId, refMessageId FROM "References" WHERE previewId ${LISTED} ORDER BY rowid`,
        JSON.stringify([...references.keys()]),
      );
  for (const { previewId, refMessageId } of links) references.get(previewId)!.push(refMessageId);
  const local = isBrief ? [] : rows.flatMap(({ id, localMessage }) => (localMessage ? id : []));
  const unfiled = new Set(
    store
      .rows<{ previewId: number }>(
        `SELECT previewId FROM UnfiledPreview WHERE previewId ${LISTED}`,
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

/** As much of its text as a row of a list can show. */
export const shownText = (letter: string): string => `substr(${letter}.plainText, 1, 400) AS plainText`;

const LISTED_COLUMNS = Object.keys(TABLES.Preview.columns).map((column) => {
  if (column === 'htmlBody') return 'NULL AS htmlBody';
  return column === 'plainText' ? shownText('Preview') : quoted(column);
});

/**
 * What an action has to know of a letter. An index tells it without the texts that stand before some of these columns; a folder
 * that has gone leaves the account to the letter itself.
 */
export const BRIEF_COLUMNS = `letter.id, letter.date, letter.folderId, letter.messageId, letter.allFlags, letter.localMessage,
  coalesce((SELECT accountId FROM Folder WHERE Folder.id = letter.folderId), letter.accountId) AS accountId`;
export const BRIEF_LETTERS = 'Preview AS letter INDEXED BY preview_by_thread_counts';

/**
 * Reads the letters that a query finds, in its order. The queries tell by indexes alone which letters stand on a page.
 * Letters of one date stand in the order of their ids, so that no page repeats or skips one.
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

/** Whole letters. */
export const readLetters = (store: Store, query: string, values: object): StoredPreview[] =>
  readFound(store, `SELECT * FROM Preview WHERE id ${LISTED}`, query, values);

const LISTED_ROWS = `SELECT ${LISTED_COLUMNS.join(', ')} FROM Preview WHERE id ${LISTED}`;
const BRIEF_ROWS = `SELECT letter.threadId, ${BRIEF_COLUMNS} FROM ${BRIEF_LETTERS} WHERE letter.id ${LISTED}`;

/** Letters as lists show them: without their HTML, and with the beginning of their text. */
export const listLetters = (
  store: Store,
  query: string,
  values: object,
  wanted: RowsWanted = {},
): StoredPreview[] => readFound(store, wanted.isBrief ? BRIEF_ROWS : LISTED_ROWS, query, values, wanted);
