import { FolderFlag } from '../../../constants';
import { LISTED_FOLDERS } from '../lists/allMail';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { noteRuled, RULES_SKIP } from './ruleLetters';

/** A letter on which the rules of its account are still to run. */
export interface LetterForRules {
  readonly previewId: number;
  /** False for old letters, which rules must neither answer nor forward. */
  readonly mayWrite: boolean;
  /** True if the process ended while the rules ran on the letter: some of their actions may be done. */
  readonly isBegun?: boolean;
}

const INBOXES = `(SELECT id FROM Folder WHERE coalesce(flags, 0) & ${FolderFlag.FolderFlagInbox} <> 0)`;

/**
 * SQL condition: the account has another copy of `letter`, so it is not new mail but was copied or moved, and rules skip it. The
 * inbox is an exception: a letter to oneself is new there, although it is also in Sent.
 */
const IS_ELSEWHERE = `letter.folderId NOT IN ${INBOXES} AND EXISTS (
  SELECT 1 FROM Preview AS other WHERE other.messageId = letter.messageId AND letter.messageId <> ''
    AND other.id <> letter.id AND +other.accountId = letter.accountId AND +other.date IS letter.date)`;

/**
 * Queues letters for the rules of their account. Skips letters in Sent, Drafts, Trash and Spam, and letters that were here
 * before: another program has moved them, or the server has assigned new UIDs.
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
         WHERE id = @previewId AND folderId IN ${LISTED_FOLDERS} AND NOT ${RULES_SKIP} AND NOT (${IS_ELSEWHERE})`,
        { ...letter, accountId },
      );
  });

/** Returns the first `atMost` waiting letters. */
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
 * Marks letters whose rules are about to run. If the process ends, the rules run again, but do not answer or forward letters
 * without a Message-ID: for these, `ruleLetters.ts` cannot tell whether that was done.
 */
export const beginRules = (store: Store, previewIds: readonly number[]): void =>
  void store.run(
    `UPDATE PreviewForRules SET isBegun = 1, mayWrite = mayWrite
       AND EXISTS (SELECT 1 FROM Preview WHERE id = previewId AND coalesce(messageId, '') <> '')
     WHERE previewId ${IN_JSON_LIST}`,
    JSON.stringify(previewIds),
  );

export const endRules = (store: Store, previewIds: readonly number[]): void =>
  store.transaction(() => {
    noteRuled(store, previewIds);
    store.run(`DELETE FROM PreviewForRules WHERE previewId ${IN_JSON_LIST}`, JSON.stringify(previewIds));
  });
