import { FolderFlag } from '../../../constants';
import { LISTED_FOLDERS } from '../lists/allMail';
import { LISTED } from '../statements';
import type { Store } from '../Store';
import { noteRuled, WAS_HERE } from './ruleLetters';

/** A letter on which the rules of its account are still to run. */
export interface LetterForRules {
  readonly previewId: number;
  /** Of old letters nobody is written to: they are neither answered nor passed on. */
  readonly mayWrite: boolean;
  /** The rules had begun with it when they were cut off: some of what they do may be done. */
  readonly isBegun?: boolean;
}

const INBOXES = `(SELECT id FROM Folder WHERE coalesce(flags, 0) & ${FolderFlag.FolderFlagInbox} <> 0)`;

/** What the user writes to himself stands among the sent letters as well, and is news in the inbox alone. */
const IS_ELSEWHERE = `letter.folderId NOT IN ${INBOXES} AND EXISTS (
  SELECT 1 FROM Preview AS other WHERE other.messageId = letter.messageId AND letter.messageId <> ''
    AND other.id <> letter.id AND +other.accountId = letter.accountId AND +other.date IS letter.date)`;

/**
 * Rules sort what comes in: another program that deletes a letter, sends one or writes a draft would find it in a folder of
 * theirs otherwise. Letters of such folders are passed over, and so are those that another program has only put elsewhere, or
 * that the server has given other numbers.
 */
export const addLettersForRules = (
  store: Store,
  accountId: number,
  letters: readonly LetterForRules[],
): void =>
  store.transaction(() => {
    for (const letter of letters)
      store.run(
        `INSERT OR IGNORE INTO PreviewForRules (previewId, accountId, mayWrite)
         SELECT id, @accountId, @mayWrite FROM Preview AS letter
         WHERE id = @previewId AND folderId IN ${LISTED_FOLDERS} AND NOT ${WAS_HERE} AND NOT (${IS_ELSEWHERE})`,
        { ...letter, accountId },
      );
  });

/** The first ones that are waiting, at most so many. */
export const getLettersForRules = (store: Store, accountId: number, atMost: number): LetterForRules[] =>
  store
    .rows<{ previewId: number; mayWrite: number; isBegun: number }>(
      'SELECT previewId, mayWrite, isBegun FROM PreviewForRules WHERE accountId = ? ORDER BY previewId LIMIT ?',
      accountId,
      atMost,
    )
    .map(({ previewId, mayWrite, isBegun }) => ({
      previewId,
      mayWrite: mayWrite === 1,
      isBegun: isBegun === 1,
    }));

/**
 * What follows may be cut off. It is done again then, but nobody gets a second answer: what was written about a letter is
 * noted by its Message-ID (`ruleLetters.ts`), and of one without nothing more is written.
 */
export const beginRules = (store: Store, previewIds: readonly number[]): void =>
  void store.run(
    `UPDATE PreviewForRules SET isBegun = 1, mayWrite = mayWrite
       AND EXISTS (SELECT 1 FROM Preview WHERE id = previewId AND coalesce(messageId, '') <> '')
     WHERE previewId ${LISTED}`,
    JSON.stringify(previewIds),
  );

export const endRules = (store: Store, previewIds: readonly number[]): void =>
  store.transaction(() => {
    noteRuled(store, previewIds);
    store.run(`DELETE FROM PreviewForRules WHERE previewId ${LISTED}`, JSON.stringify(previewIds));
  });
