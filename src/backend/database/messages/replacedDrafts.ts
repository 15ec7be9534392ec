import type { MessagePreview } from '../../../types/messagePreview';
import { hasRow } from '../statements';
import type { Store } from '../Store';
import { removeMessages } from './removeMessages';
import { IS_MIRROR } from './unsettledMessages';

/** A draft that has gone from this device, for another letter stands for it by now, and that its server still has. */
export interface ReplacedDraft {
  readonly rowid: number;
  readonly folderId: number;
  /** 0 for one that the server may have got without saying so. */
  readonly UID: number;
  /** Of the folder, when the number was its. */
  readonly uidValidity: number;
  /** All versions of a letter share it. */
  readonly messageId: string;
  /** Tells the versions apart if the UID is unknown. */
  readonly date: string;
  /** The deleted row of the draft: its upload may still be running. */
  readonly previewId: number;
}

const MAY_HAVE_ARRIVED = `EXISTS (
  SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id AND movingTo = Preview.folderId)`;
const IS_ALONE_HERE = `localMessage = 1 AND UID = 0
  AND NOT EXISTS (SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id)`;
const IS_THERE = `messageId <> ''
  AND ((${IS_MIRROR} AND UID > 0) OR (localMessage = 1 AND UID = 0 AND ${MAY_HAVE_ARRIVED}))`;

/**
 * Removes a draft at once: nobody may go on with an old version because its server is slow or away. False when an action on it
 * was cut off, so that its server has to be asked first.
 */
export async function replaceDraft(store: Store, previewId: number): Promise<boolean> {
  const isGone = store.transaction(() => {
    const isLetter = (condition: string) =>
      hasRow(store, `SELECT 1 FROM Preview WHERE id = ? AND ${condition}`, previewId);
    if (isLetter(IS_ALONE_HERE)) return true;
    if (!isLetter(IS_THERE)) return false;
    const { changes } = store.run(
      `INSERT INTO ReplacedDraft (folderId, UID, uidValidity, messageId, date, previewId)
       SELECT letter.folderId, letter.UID, sync.uidValidity, letter.messageId, letter.date, letter.id
       FROM Preview AS letter JOIN SyncMessage AS sync ON sync.folderId = letter.folderId
       WHERE letter.id = ?`,
      previewId,
    );
    return changes > 0;
  });
  if (isGone) await removeMessages(store, [previewId]);
  return isGone;
}

/** Whether the draft is on its way to its server just now, or was when that was cut off. */
export const isDraftOnItsWay = (store: Store, previewId: number): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM Preview WHERE id = ? AND localMessage = 1 AND UID = 0 AND ${MAY_HAVE_ARRIVED}`,
    previewId,
  );

/** The upload of a draft has ended that was replaced meanwhile. */
export const noteArrival = (store: Store, previewId: number, UID: number): void =>
  void store.run('UPDATE ReplacedDraft SET UID = ? WHERE previewId = ? AND UID = 0', UID, previewId);

export const getReplacedDrafts = (store: Store, folderId: number): ReplacedDraft[] =>
  store.rows('SELECT rowid, * FROM ReplacedDraft WHERE folderId = ?', folderId);

/** Whether what a server shows is one that it is about to lose. It may have arrived there before its number was told. */
export const isReplacedDraft = (
  store: Store,
  folderId: number,
  letter: Pick<MessagePreview, 'UID' | 'uidValidity' | 'messageId' | 'date'>,
): boolean =>
  Boolean(letter.UID && letter.uidValidity) &&
  hasRow(
    store,
    `SELECT 1 FROM ReplacedDraft WHERE folderId = @folderId
       AND ((UID = @UID AND uidValidity = @uidValidity)
         OR (UID = 0 AND messageId = @messageId AND substr(date, 1, 19) = substr(@date, 1, 19)))`,
    { folderId, ...letter },
  );

export const forgetReplacedDraft = (store: Store, { rowid, messageId }: ReplacedDraft): void =>
  void store.run('DELETE FROM ReplacedDraft WHERE rowid = ? AND messageId = ?', rowid, messageId);

/** Whether the letter stands anywhere else as it was written then or later, be it that it has gone out. */
export const isKeptElsewhere = (store: Store, draft: ReplacedDraft): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM Preview WHERE messageId = @messageId AND (folderId <> @folderId OR UID = 0)
       AND substr(date, 1, 19) >= substr(@date, 1, 19)`,
    draft,
  );
