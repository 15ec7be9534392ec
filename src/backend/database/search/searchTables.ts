import type { Store } from '../Store';
import { hasTriggers, renewTriggers, StoredStatements } from '../triggers';

/**
 * The search index: it finds any part of a text, from three signs on, without reading the letters. What it holds of a
 * letter are the columns of `SearchedText`, prepared by `searchedText`.
 *
 * Writers of letters do not wait for it. Triggers note which letters have changed, in a plain table, so that any program
 * that opens the file keeps the notes right; `indexLetters` brings the index up to date, and until then a search reads
 * the noted letters themselves.
 */
const INDEX = `CREATE VIRTUAL TABLE PreviewText USING fts5(
  sender, recipients, subject, text, content = '', contentless_delete = 1, tokenize = 'trigram')`;

/** Lets a search for less than three signs find the index entries that begin with them. */
const TERMS = `CREATE VIRTUAL TABLE PreviewTextTerms USING fts5vocab(PreviewText, instance)`;

/** Several hundred letters are gathered in memory before they go into the index, which is then built twice as fast. */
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

/** Makes what is missing of the index, or is not as declared. The letters that are there already are then noted as changed. */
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
