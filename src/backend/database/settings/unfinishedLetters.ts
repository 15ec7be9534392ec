import type { UnfinishedLetter } from '../../../types/mailRequests';
import type { Store } from '../Store';

/** The connection seals the columns: nobody has decided yet who may read these letters. */
export const noteUnfinishedLetter = (store: Store, { key, letter, enclosed }: UnfinishedLetter): void =>
  store.transaction(() => {
    store.run('INSERT OR IGNORE INTO unfinished_letters (key) VALUES (?)', key);
    store.run('UPDATE unfinished_letters SET letter = ? WHERE key = ?', letter, key);
    if (enclosed !== undefined)
      store.run('UPDATE unfinished_letters SET enclosed = ? WHERE key = ?', enclosed, key);
  });

export const forgetUnfinishedLetter = (store: Store, key: string): void =>
  void store.run('DELETE FROM unfinished_letters WHERE key = ?', key);

export const getUnfinishedLetters = (store: Store): UnfinishedLetter[] =>
  store.rows<UnfinishedLetter>('SELECT key, letter, enclosed FROM unfinished_letters ORDER BY rowid');
