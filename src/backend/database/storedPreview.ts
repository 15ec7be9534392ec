import { MessageFlag } from '../../constants/mailFlags';
import { parseFlags } from '../../shared/mailFlags';
import type { PreviewRow, StoredPreview } from '../../types/messagePreview';
import { quoted, TABLES } from './schema';
import { LISTED } from './statements';
import type { Store } from './Store';

/** Adds what every letter carries that the store hands out: its references, and its flags as fields. */
export function allAsStored(store: Store, rows: readonly PreviewRow[]): StoredPreview[] {
  const references = new Map(rows.map(({ id }) => [id, [] as string[]]));
  const links = store.rows<{ previewId: number; refMessageId: string }>(
    `SELECT previewId, refMessageId FROM "References" WHERE previewId ${LISTED} ORDER BY rowid`,
    JSON.stringify([...references.keys()]),
  );
  for (const { previewId, refMessageId } of links) references.get(previewId)!.push(refMessageId);
  return rows.map((row) => {
    const letter = { ...row, references: references.get(row.id)! };
    parseFlags(letter);
    return letter;
  });
}

export const asStored = (store: Store, row: PreviewRow): StoredPreview => allAsStored(store, [row])[0]!;

/** As much of its text as a row of a list can show. Drafts are opened from there, with the whole of theirs. */
export const shownText = (letter: string): string =>
  `iif(${letter}.allFlags & ${MessageFlag.MessageFlagDraft}, ${letter}.plainText, substr(${letter}.plainText, 1, 400))
     AS plainText`;

const LISTED_COLUMNS = Object.keys(TABLES.Preview.columns).map((column) => {
  if (column === 'htmlBody') return 'NULL AS htmlBody';
  return column === 'plainText' ? shownText('Preview') : quoted(column);
});

/**
 * Reads the letters that a query finds, in its order. The queries tell by indexes alone which letters stand on a page.
 * Letters of one date stand in the order of their ids, so that no page repeats or skips one.
 */
function readFound(
  store: Store,
  columns: string,
  query: string,
  values: object,
  only?: readonly number[],
): StoredPreview[] {
  const found = store.rows<{ id: number }>(query, values).map(({ id }) => id);
  const wanted = only && new Set(only);
  const ids = wanted ? found.filter((id) => wanted.has(id)) : found;
  const rows = store.rows<PreviewRow>(
    `SELECT ${columns} FROM Preview WHERE id ${LISTED}`,
    JSON.stringify(ids),
  );
  const letters = new Map(rows.map((row) => [row.id, row]));
  return allAsStored(
    store,
    ids.flatMap((id) => letters.get(id) ?? []),
  );
}

/** Whole letters. */
export const readLetters = (store: Store, query: string, values: object): StoredPreview[] =>
  readFound(store, '*', query, values);

/** Letters as lists show them: without their HTML, and with the beginning of their text. With `only`, those alone. */
export const listLetters = (
  store: Store,
  query: string,
  values: object,
  only?: readonly number[],
): StoredPreview[] => readFound(store, LISTED_COLUMNS.join(', '), query, values, only);
