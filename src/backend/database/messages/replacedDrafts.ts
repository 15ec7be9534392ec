import type { MessagePreview } from '../../../types/messagePreview';
import { hasRow } from '../statements';
import type { Store } from '../Store';
import { removeMessages } from './removeMessages';
import { IS_MIRROR } from './unsettledMessages';

/**
 * A draft that is still to be deleted on its server. It is already deleted here, because a newer version or the sent letter
 * replaces it.
 */
export interface ReplacedDraft {
  readonly rowid: number;
  readonly folderId: number;
  /** 0 if the draft may have been uploaded, but the server did not report a UID. */
  readonly UID: number;
  /** UIDVALIDITY of the folder when the UID was stored. */
  readonly uidValidity: number;
  /** The same for all versions of a letter. */
  readonly messageId: string;
  /** Tells the versions apart if the UID is unknown. */
  readonly date: string;
  /** Id of the deleted row. If the upload of the draft is still running, it stores the UID by this id. */
  readonly previewId: number;
}

const MAY_HAVE_ARRIVED = `EXISTS (
  SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id AND movingTo = Preview.folderId)`;
const IS_ALONE_HERE = `localMessage = 1 AND UID = 0
  AND NOT EXISTS (SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id)`;
const IS_THERE = `messageId <> ''
  AND ((${IS_MIRROR} AND UID > 0) OR (localMessage = 1 AND UID = 0 AND ${MAY_HAVE_ARRIVED}))`;

/**
 * Deletes a replaced draft on this device at once, so that the user cannot continue an old version while its server is slow, and
 * notes that it must be deleted there. If the draft has no Message-ID, or an earlier action on it was interrupted, deletes
 * nothing and returns false: the caller must then delete the draft on the server first.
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

/** Whether the draft is being uploaded, or its upload was interrupted. */
export const isDraftOnItsWay = (store: Store, previewId: number): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM Preview WHERE id = ? AND localMessage = 1 AND UID = 0 AND ${MAY_HAVE_ARRIVED}`,
    previewId,
  );

/** Stores the UID of a draft that was replaced during its upload. */
export const setReplacedDraftUid = (store: Store, previewId: number, UID: number): void =>
  void store.run('UPDATE ReplacedDraft SET UID = ? WHERE previewId = ? AND UID = 0', UID, previewId);

export const getReplacedDrafts = (store: Store, folderId: number): ReplacedDraft[] =>
  store.rows('SELECT rowid, * FROM ReplacedDraft WHERE folderId = ?', folderId);

/**
 * Whether a letter on the server is a replaced draft that is still to be deleted there. If its UID is unknown, compares
 * Message-ID and date.
 */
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

/**
 * Whether this device has another copy of the letter, equally new or newer: in another folder, or without a UID. Otherwise the
 * draft on the server may be the only copy.
 */
export const isKeptElsewhere = (store: Store, draft: ReplacedDraft): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM Preview WHERE messageId = @messageId AND (folderId <> @folderId OR UID = 0)
       AND substr(date, 1, 19) >= substr(@date, 1, 19)`,
    draft,
  );
