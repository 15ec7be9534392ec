/*
 * Keeps letters in progress together with their enclosed text, which arrives in parts. New parts
 * are collected beside the last complete set and replace it only when the last part has come, so a
 * transfer that breaks off loses nothing already complete. Part 0 has to come first, as it clears
 * away what such a transfer left behind.
 */
import type { UnfinishedLetter, UnfinishedLetterUpdate } from '../../../types/mailRequests';
import type { Store } from '../Store';

/**
 * Stores a letter that is being written. It is sealed on disk (`sealedColumns`), because the user may yet choose to encrypt it.
 */
export const noteUnfinishedLetter = (store: Store, { key, letter, enclosed }: UnfinishedLetterUpdate): void =>
  store.transaction(() => {
    if (letter !== undefined) {
      // An existing row is left in place and so keeps its rowid, by which the letters are listed.
      store.run('INSERT OR IGNORE INTO unfinished_letters (key) VALUES (?)', key);
      store.run('UPDATE unfinished_letters SET letter = ? WHERE key = ?', letter, key);
    }
    if (enclosed) noteEnclosed(store, key, enclosed);
  });

function noteEnclosed(
  store: Store,
  key: string,
  { part, text, isLast }: Required<UnfinishedLetterUpdate>['enclosed'],
): void {
  // Deletes the parts of an earlier state that was never completed.
  if (part === 0) store.run('DELETE FROM UnfinishedEnclosed WHERE key = ? AND isWhole = 0', key);
  store.run('INSERT INTO UnfinishedEnclosed (key, part, text) VALUES (?, ?, ?)', key, part, text);
  if (!isLast) return;
  // The old set must go before the new parts are marked, or both would count as whole and be
  // joined together.
  store.run('DELETE FROM UnfinishedEnclosed WHERE key = ? AND isWhole = 1', key);
  store.run('UPDATE UnfinishedEnclosed SET isWhole = 1 WHERE key = ?', key);
}

export const forgetUnfinishedLetter = (store: Store, key: string): void =>
  void store.run('DELETE FROM unfinished_letters WHERE key = ?', key);

export const getUnfinishedLetters = (store: Store): UnfinishedLetter[] =>
  store
    .rows<Omit<UnfinishedLetter, 'enclosed'>>('SELECT key, letter FROM unfinished_letters ORDER BY rowid')
    .map((letter) => {
      const query = 'SELECT text FROM UnfinishedEnclosed WHERE key = ? AND isWhole = 1 ORDER BY part';
      const parts = store.rows<{ text: string }>(query, letter.key).map(({ text }) => text);
      // A letter without a complete set gets an empty text.
      return { ...letter, enclosed: parts.join('') };
    });
