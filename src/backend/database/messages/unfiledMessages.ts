import { MessageFlag } from '../../../constants';
import { hasRow, IS_DUE } from '../statements';
import type { Store } from '../Store';

/** Letters written on this device that are still to be uploaded to their server: drafts, and copies of sent letters. */

const DELAYS_MS = {
  /** For letters that were just sent: some services store a copy themselves a moment later, and then no upload is needed. */
  justGone: 5000,
  /**
   * For letters during whose upload the connection broke. If a letter breaks it each time, for example because it is too large,
   * an immediate retry would keep the other letters from being uploaded. Also for drafts while they are being uploaded.
   */
  brokenOff: 1_800_000,
};
type Delay = keyof typeof DELAYS_MS;

const notBefore = (delay: Delay): number => Date.now() + DELAYS_MS[delay];

/**
 * Queues a letter for upload. If it was just sent (`justGone`), the upload is delayed, as the service may store a copy itself.
 */
export const markAsUnfiled = (store: Store, previewId: number, justGone = false): void =>
  void store.run(
    'INSERT INTO UnfiledPreview (previewId, notBefore) VALUES (?, ?) ON CONFLICT DO NOTHING',
    previewId,
    justGone ? notBefore('justGone') : 0,
  );

/**
 * Postpones an upload to the next sync, or by `delay`. Other letters are uploaded first then, as this one may break the
 * connection each time. Does nothing if another process has uploaded the letter.
 */
export const postponeUpload = (store: Store, previewId: number, delay?: Delay): void =>
  void store.run(
    'UPDATE UnfiledPreview SET notBefore = ? WHERE previewId = ?',
    delay ? notBefore(delay) : Date.now(),
    previewId,
  );

export const isUnfiled = (store: Store, previewId: number): boolean =>
  hasRow(store, 'SELECT 1 FROM UnfiledPreview WHERE previewId = ?', previewId);

/**
 * Whether a sent letter is still to be uploaded to this folder. If it is, the same letter on the server is a copy that the
 * service has stored itself.
 */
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

/** Removes a letter from the upload queue: its server has it, or will never get it. */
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
