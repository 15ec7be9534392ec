import { hasRow } from '../statements';
import type { Store } from '../Store';
import { removeMessages } from './removeMessages';
import { IS_MIRROR } from './unsettledMessages';

/** A draft that has gone from this device, for another letter stands for it by now, and that its server still has. */
export interface ReplacedDraft {
  readonly folderId: number;
  readonly UID: number;
  /** Of the folder, when the number was its. */
  readonly uidValidity: number;
  readonly messageId: string;
}

const IS_ALONE_HERE = 'localMessage = 1 AND UID = 0';

/**
 * Removes a draft at once: nobody may go on with an old version because its server is slow or away. False when an action on it
 * was cut off, so that its server has to be asked first.
 */
export async function replaceDraft(store: Store, previewId: number): Promise<boolean> {
  const isGone = store.transaction(() => {
    const isLetter = (condition: string) =>
      hasRow(store, `SELECT 1 FROM Preview WHERE id = ? AND ${condition}`, previewId);
    if (isLetter(IS_ALONE_HERE)) return true;
    if (!isLetter(`${IS_MIRROR} AND UID > 0 AND messageId <> ''`)) return false;
    const { changes } = store.run(
      `INSERT INTO ReplacedDraft (folderId, UID, uidValidity, messageId)
       SELECT letter.folderId, letter.UID, sync.uidValidity, letter.messageId
       FROM Preview AS letter JOIN SyncMessage AS sync ON sync.folderId = letter.folderId
       WHERE letter.id = ?`,
      previewId,
    );
    return changes > 0;
  });
  if (isGone) await removeMessages(store, [previewId]);
  return isGone;
}

export const getReplacedDrafts = (store: Store, folderId: number): ReplacedDraft[] =>
  store.rows('SELECT * FROM ReplacedDraft WHERE folderId = ?', folderId);

export const forgetReplacedDraft = (store: Store, { folderId, UID }: ReplacedDraft): void =>
  void store.run('DELETE FROM ReplacedDraft WHERE folderId = ? AND UID = ?', folderId, UID);
