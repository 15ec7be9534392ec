import type { Store } from '../Store';
import { hasTriggers, renewTriggers, StoredStatements } from '../triggers';

/**
 * Search index over the columns of `SearchedText`. Finds any part of a text that has at least three characters.
 *
 * Saving a letter does not wait for the index. Triggers record changed letters in `PreviewTextChanges`, even if an earlier
 * version of the program writes them. `indexLetters` adds them to the index later; until then, a search reads these letters
 * themselves.
 */
const INDEX = `CREATE VIRTUAL TABLE PreviewText USING fts5(
  sender, recipients, subject, text, content = '', contentless_delete = 1, tokenize = 'trigram')`;

/** Lists the entries of the index, so that a search for one or two characters can find those that start with them. */
const TERMS = `CREATE VIRTUAL TABLE PreviewTextTerms USING fts5vocab(PreviewText, instance)`;

/**
 * Memory in which SQLite collects new index entries before it writes them. Enough for several hundred letters, which makes
 * indexing twice as fast.
 */
const GATHERED_BYTES = 16_000_000;

const note = (event: string, row: 'new' | 'old') =>
  `AFTER ${event} ON Preview BEGIN
     INSERT INTO PreviewTextChanges (previewId) VALUES (${row}.id) ON CONFLICT DO NOTHING;
   END`;

const TRIGGERS = {
  preview_text_added: note('INSERT', 'new'),
  preview_text_changed: note('UPDATE OF "from", "to", cc, bcc, subject, plainText, htmlBody', 'new'),
  preview_text_removed: note('DELETE', 'old'),
};

export const isSearchPrepared = (store: Store): boolean =>
  new StoredStatements(store).has(INDEX) && hasTriggers(store, TRIGGERS);

/** Creates the index and its triggers where they are missing or outdated, and queues all letters for indexing. */
export function prepareSearch(store: Store): void {
  store.transaction(() => {
    if (!new StoredStatements(store).has(INDEX)) {
      store.run(['DROP TABLE IF EXISTS PreviewTextTerms', 'DROP TABLE IF EXISTS PreviewText', INDEX, TERMS]);
      store.run(`INSERT INTO PreviewText (PreviewText, rank) VALUES ('hashsize', ${GATHERED_BYTES})`);
    }
    renewTriggers(store, TRIGGERS);
    store.run(
      'INSERT INTO PreviewTextChanges (previewId) SELECT id FROM Preview WHERE true ON CONFLICT DO NOTHING',
    );
  });
}
