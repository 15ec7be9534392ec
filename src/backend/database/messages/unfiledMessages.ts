import { hasRow } from '../statements';
import type { Store } from '../Store';

/** Letters written on this device that their server has still to get: drafts, and copies of what was sent. */

export function markAsUnfiled(store: Store, previewId: number): void {
  store.run('INSERT INTO UnfiledPreview (previewId) VALUES (?) ON CONFLICT DO NOTHING', previewId);
}

/** Its server has the letter, or will never get it. */
export function markAsFiled(store: Store, previewId: number): void {
  store.run('DELETE FROM UnfiledPreview WHERE previewId = ?', previewId);
}

export const isUnfiled = (store: Store, previewId: number): boolean =>
  hasRow(store, 'SELECT 1 FROM UnfiledPreview WHERE previewId = ?', previewId);

export const getUnfiledMessages = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT letter.id FROM UnfiledPreview AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
       WHERE letter.accountId = ? ORDER BY letter.id`,
      accountId,
    )
    .map(({ id }) => id);
