import { MessageFlag } from '../../../constants';
import { hasRow, IS_DUE } from '../statements';
import type { Store } from '../Store';

/** Letters written on this device that their server has still to get: drafts, and copies of what was sent. */

const DELAYS_MS = {
  /** Some services file their own copy of what is sent through them a moment after they have taken it. */
  justGone: 5000,
  /** A server that breaks off at a letter may do so each time, as when it is too large: the others would never get there. */
  brokenOff: 1_800_000,
};
type Delay = keyof typeof DELAYS_MS;

const notBefore = (delay: Delay): number => Date.now() + DELAYS_MS[delay];

/** One that has `justGone` out gets its server only after a while. */
export const markAsUnfiled = (store: Store, previewId: number, justGone = false): void =>
  void store.run(
    'INSERT INTO UnfiledPreview (previewId, notBefore) VALUES (?, ?) ON CONFLICT DO NOTHING',
    previewId,
    justGone ? notBefore('justGone') : 0,
  );

/**
 * The next run is to try again, or one after the delay; unless another process has filed the letter meanwhile. The others come before
 * it then: the server may break off each time that this one is looked for.
 */
export const fileLater = (store: Store, previewId: number, delay?: Delay): void =>
  void store.run(
    'UPDATE UnfiledPreview SET notBefore = ? WHERE previewId = ?',
    delay ? notBefore(delay) : Date.now(),
    previewId,
  );

export const isUnfiled = (store: Store, previewId: number): boolean =>
  hasRow(store, 'SELECT 1 FROM UnfiledPreview WHERE previewId = ?', previewId);

/** Whether a letter that has gone out is still to be filed in the folder: what its service has filed there meanwhile is the same. */
export const isSentLetterUnfiled = (
  store: Store,
  letter: { readonly folderId: number; readonly messageId: string; readonly date: string },
): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM UnfiledPreview AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
     WHERE letter.folderId = @folderId AND letter.messageId = @messageId AND coalesce(letter.allFlags, 0) & @draft = 0
       AND substr(letter.date, 1, 19) = substr(@date, 1, 19)`,
    { ...letter, draft: MessageFlag.MessageFlagDraft },
  );

/** Its server has the letter, or will never get it. */
export const markAsFiled = (store: Store, previewId: number): void =>
  void store.run('DELETE FROM UnfiledPreview WHERE previewId = ?', previewId);

export const getUnfiledMessages = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT letter.id FROM UnfiledPreview AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
       WHERE letter.accountId = @accountId AND ${IS_DUE} ORDER BY coalesce(mark.notBefore, 0), letter.id`,
      { accountId, now: Date.now() },
    )
    .map(({ id }) => id);
