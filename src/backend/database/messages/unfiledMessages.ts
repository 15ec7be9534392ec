import type { Store } from '../Store';

/** Letters written on this device that their server has still to get: drafts, and copies of what was sent. */

export function markAsUnfiled(store: Store, previewId: number): void {
  store.run('INSERT INTO UnfiledPreview (previewId) VALUES (?) ON CONFLICT DO NOTHING', previewId);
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
       WHERE letter.accountId = ? ORDER BY letter.id`,
      accountId,
    )
    .map(({ id }) => id);
