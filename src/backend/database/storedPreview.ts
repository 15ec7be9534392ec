import { parseFlags } from '../../shared/mailFlags';
import type { PreviewRow, StoredPreview } from '../../types/messagePreview';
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

/**
 * Reads the letters that a query finds, in its order. The queries tell by indexes alone which letters stand on a page.
 * Letters of one date stand in the order of their ids, so that no page repeats or skips one.
 */
export function readLetters(store: Store, query: string, values: object): StoredPreview[] {
  const ids = store.rows<{ id: number }>(query, values).map(({ id }) => id);
  const rows = store.rows<PreviewRow>(`SELECT * FROM Preview WHERE id ${LISTED}`, JSON.stringify(ids));
  const letters = new Map(rows.map((row) => [row.id, row]));
  return allAsStored(
    store,
    ids.flatMap((id) => letters.get(id) ?? []),
  );
}
