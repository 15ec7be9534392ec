import type { Store } from '../Store';

/** Letters written on this device that their server has still to get: drafts, and copies of what was sent. */

/** Some services file their own copy of what is sent through them a moment after they have taken it. */
const COPY_MAY_COME_MS = 5000;

/** One that has `justGone` out gets its server only after a while. */
export function markAsUnfiled(store: Store, previewId: number, justGone = false): void {
  store.run(
    'INSERT INTO UnfiledPreview (previewId, notBefore) VALUES (?, ?) ON CONFLICT DO NOTHING',
    previewId,
    justGone ? Date.now() + COPY_MAY_COME_MS : 0,
  );
}

/**
 * Its server has the letter, will never get it, or is about to. False when it was no longer marked: then another process has
 * taken it on.
 */
export const markAsFiled = (store: Store, previewId: number): boolean =>
  store.run('DELETE FROM UnfiledPreview WHERE previewId = ?', previewId).changes > 0;

export const getUnfiledMessages = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT letter.id FROM UnfiledPreview AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
       WHERE letter.accountId = ? AND coalesce(mark.notBefore, 0) <= ? ORDER BY letter.id`,
      accountId,
      Date.now(),
    )
    .map(({ id }) => id);
