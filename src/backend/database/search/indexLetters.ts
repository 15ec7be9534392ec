import type { Store } from '../Store';
import { noteIndexRemoval } from './mergeIndex';
import { SEARCHED_COLUMNS, searchedText, type SearchedRow } from './searchedText';

/** Letters per batch. A batch is indexed in the order of the letters' ids, which is three times as fast as any other order. */
const LETTERS_AT_ONCE = 1000;
const CHANGES = `SELECT previewId FROM (
    SELECT previewId FROM PreviewTextChanges ORDER BY previewId DESC LIMIT ${LETTERS_AT_ONCE}
  ) ORDER BY previewId`;

/**
 * Updates the search index with changed letters, newest first. Stops after about `milliseconds`, as other processes cannot write
 * in that time. Returns true if there is more to do.
 */
export function indexLetters(store: Store, milliseconds = 50): boolean {
  const findChanges = () => store.rows<{ previewId: number }>(CHANGES);
  if (findChanges().length === 0) return false;
  return store.transaction(() => {
    const end = performance.now() + milliseconds;
    const changes = findChanges();
    for (const { previewId } of changes) {
      if (performance.now() > end) return true;
      renewEntry(store, previewId);
    }
    return changes.length === LETTERS_AT_ONCE;
  });
}

function renewEntry(store: Store, id: number): void {
  if (store.run('DELETE FROM PreviewText WHERE rowid = ?', id).changes > 0) noteIndexRemoval(store);
  const query = `SELECT ${SEARCHED_COLUMNS} FROM Preview WHERE id = ?`;
  const letter = store.row<SearchedRow>(query, id);
  if (letter) {
    // A search for one or two characters looks for trigrams that start with them. The added spaces let a trigram start at each of
    // the last characters, too.
    const ended = Object.entries(searchedText(letter)).map(([column, text]) => [column, `${text}  `]);
    store.run(
      `INSERT INTO PreviewText (rowid, sender, recipients, subject, text)
       VALUES (@id, @sender, @recipients, @subject, @text)`,
      { id, ...Object.fromEntries(ended) },
    );
  }
  store.run('DELETE FROM PreviewTextChanges WHERE previewId = ?', id);
}
