import type { MessagePreview, PreviewRow } from '../../../types/messagePreview';
import { hasRow, IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { setMessageIsLocal } from './changeFlags';
import { markAsFiled } from './unfiledMessages';

/**
 * Marks for letters whose copy on the server may differ from the store. A letter is marked before an action on the server, so
 * that an interrupted action can be finished later. Three kinds:
 * - `movingTo` is set: a copy may have arrived in that folder.
 * - `movingTo` is the letter's own folder, and `localMessage` is not 1: the server has assigned new UIDs, and may have the letter
 *   under one of them.
 * - `localMessage` is 1 (stored only on this device), but the letter has a UID or a mark: the server's copy is still to be
 *   deleted.
 *
 * If the letter has no UID, the server's copy is found by Message-ID.
 */

/** SQL condition: the letter only mirrors one on the server, and is deleted here once the server no longer has it. */
export const IS_MIRROR = `localMessage IS NOT 1
  AND NOT EXISTS (SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id)`;

/**
 * SQL condition: the letter is deleted when its folder is deleted. Unlike `IS_MIRROR`, this includes letters of the folder whose
 * UID is unknown because the server has assigned new ones.
 */
export const IS_DELETED_WITH_FOLDER = `localMessage IS NOT 1 AND NOT EXISTS (
  SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id AND movingTo IS NOT Preview.folderId)`;

/** Place of a letter, as it was read before an action on the server. */
export type KnownPlace = Pick<PreviewRow, 'id' | 'folderId' | 'UID'>;

/** False if another action has moved the letter or changed its UID since it was read. */
const isAsRead = (store: Store, letter: KnownPlace): boolean =>
  hasRow(store, 'SELECT 1 FROM Preview WHERE id = @id AND folderId = @folderId AND UID IS @UID', letter);

/** Call this before a letter is moved on its server. Returns false if it has changed since it was read, and must not be moved. */
export const markAsMoving = (store: Store, letter: KnownPlace, movingTo: number): boolean =>
  store.transaction(() => {
    if (!isAsRead(store, letter)) return false;
    store.run(
      `INSERT INTO UnsettledPreview (previewId, movingTo) VALUES (?, ?)
       ON CONFLICT (previewId) DO UPDATE SET movingTo = excluded.movingTo`,
      letter.id,
      movingTo,
    );
    return true;
  });

/**
 * Call this before the server's copy of a letter is deleted. Marks the letter as stored only on this device. Returns false if the
 * letter was moved or got another UID since it was read: then the server's copy must stay.
 */
export const markAsKeptHere = (store: Store, letter: KnownPlace): boolean =>
  store.transaction(() => {
    if (!isAsRead(store, letter)) return false;
    setMessageIsLocal(store, letter.id, true);
    return true;
  });

/**
 * Call this before the letters of a folder are deleted and fetched again because the server has assigned new UIDs. Marks letters
 * with data that the server lacks (Bcc recipients, decrypted texts), so that they stay until they are found there.
 */
export const keepUntilFound = (store: Store, folderId: number): void =>
  void store.run(
    `INSERT INTO UnsettledPreview (previewId, movingTo)
     SELECT id, folderId FROM Preview
     WHERE folderId = ? AND UID > 0 AND localMessage IS NOT 1 AND (bcc > '' OR decryptStatus = 1)
     ON CONFLICT DO NOTHING`,
    folderId,
  );

/** Stores that the server has the letter under this UID. */
export function markAsOnServer(store: Store, previewId: number, UID: number): void {
  store.transaction(() => {
    setMessageIsLocal(store, previewId, false);
    store.run('UPDATE Preview SET UID = ? WHERE id = ?', UID, previewId);
    store.run('DELETE FROM UnsettledPreview WHERE previewId = ?', previewId);
    markAsFiled(store, previewId);
  });
}

type ShownPlace = Pick<MessagePreview, 'folderId' | 'UID' | 'uidValidity'>;

/**
 * Stores the UID of a letter whose new UID was unknown, when a sync finds the letter on the server. Does nothing for letters that
 * are being moved to another folder.
 */
export const setFoundUid = (store: Store, previewId: number, shown: ShownPlace): void =>
  store.transaction(() => {
    const { changes } = store.run(
      `UPDATE Preview SET UID = @UID
       WHERE id = @previewId AND folderId = @folderId AND coalesce(UID, 0) = 0 AND localMessage IS NOT 1
         AND id IN (SELECT previewId FROM UnsettledPreview WHERE coalesce(movingTo, @folderId) = @folderId)
         AND NOT EXISTS (SELECT 1 FROM Preview WHERE folderId = @folderId AND UID = @UID)
         AND EXISTS (SELECT 1 FROM SyncMessage WHERE folderId = @folderId AND uidValidity = @uidValidity)`,
      { previewId, ...shown },
    );
    if (changes > 0) store.run('DELETE FROM UnsettledPreview WHERE previewId = ?', previewId);
  });

/**
 * Deletes the mark of a letter when the action on the server is finished. If the letter is stored only on this device, deletes
 * its UID, too, as the server no longer has a copy.
 */
export function markAsSettled(store: Store, previewId: number): void {
  store.transaction(() => {
    store.run('DELETE FROM UnsettledPreview WHERE previewId = ?', previewId);
    store.run('UPDATE Preview SET UID = 0 WHERE id = ? AND localMessage = 1 AND UID <> 0', previewId);
  });
}

export interface UnsettledMessage extends KnownPlace, Pick<PreviewRow, 'messageId' | 'localMessage'> {
  /** Folder that may have got a copy of the letter; null if none. */
  readonly movingTo: number | null;
}

/** Columns of the queries below. With CROSS JOIN, these queries start with `UnsettledPreview`, which has only few rows. */
const UNSETTLED = `SELECT letter.id, letter.folderId, letter.UID, letter.messageId, letter.localMessage, mark.movingTo`;

/**
 * Returns the letters of an account whose last action was interrupted or is still running. Includes letters that were being moved
 * into this account from a POP3 account, as no sync of the POP3 account looks for them.
 */
export const getUnsettledMessages = (store: Store, accountId: number): UnsettledMessage[] =>
  store.rows(
    `${UNSETTLED} FROM UnsettledPreview AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
       WHERE letter.accountId = @accountId
     UNION ${UNSETTLED} FROM Preview AS letter INDEXED BY preview_by_date_if_local
         LEFT JOIN UnsettledPreview AS mark ON mark.previewId = letter.id
       WHERE letter.localMessage = 1 AND letter.accountId = @accountId AND letter.UID <> 0
     UNION ${UNSETTLED} FROM UnsettledPreview AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
         JOIN Folder AS target ON target.id = mark.movingTo JOIN MailAccount AS source ON source.id = letter.accountId
       WHERE target.accountId = @accountId AND source.incomeProtocol = 'pop'
     ORDER BY letter.id`,
    { accountId },
  );

/** Returns the letter if an action on it was interrupted or is still running, otherwise undefined. */
export const getUnsettledMessage = (store: Store, previewId: number): UnsettledMessage | undefined =>
  store.row(
    `${UNSETTLED} FROM Preview AS letter LEFT JOIN UnsettledPreview AS mark ON mark.previewId = letter.id
     WHERE letter.id = ? AND (mark.previewId IS NOT NULL OR (letter.localMessage = 1 AND letter.UID <> 0))`,
    previewId,
  );

export interface LetterPlace extends Pick<PreviewRow, 'id' | 'folderId' | 'localMessage'> {
  readonly accountId: number;
  /** 1 if an action on the letter was interrupted or is still running. */
  readonly isUnsettled: number;
}

/** Returns the current places of letters by id. Deleted letters are missing. */
export const getMessagePlaces = (store: Store, previewIds: readonly number[]): Map<number, LetterPlace> => {
  const places = store.rows<LetterPlace>(
    `SELECT id, folderId, accountId, localMessage,
       (localMessage = 1 AND UID <> 0) IS TRUE
         OR EXISTS (SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id) AS isUnsettled
     FROM Preview WHERE id ${IN_JSON_LIST}`,
    JSON.stringify(previewIds),
  );
  return new Map(places.map((place) => [place.id, place]));
};

/**
 * Returns the letters with this Message-ID that are being moved from or to the folder: a letter that the server shows there may
 * be their copy. If `messageId` is empty, returns letters with a generated Message-ID, which has no "@".
 */
export const findMovingMessages = (store: Store, folderId: number, messageId: string): UnsettledMessage[] =>
  // Runs for each letter of a folder, so the join order matters: there may be thousands of marks after the server has assigned
  // new UIDs.
  store.rows(
    `${UNSETTLED} ${
      messageId
        ? `FROM Preview AS letter CROSS JOIN UnsettledPreview AS mark ON mark.previewId = letter.id
           WHERE letter.messageId = @messageId`
        : `FROM UnsettledPreview AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
           WHERE instr(letter.messageId, '@') = 0`
    } AND @folderId IN (letter.folderId, mark.movingTo)`,
    { folderId, messageId },
  );

/**
 * Returns the letters of a folder that are stored only on this device. If the server does not have the folder, these are all its
 * letters.
 */
export const getKeptMessages = (store: Store, folderId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT id FROM Preview WHERE folderId = @folderId
         AND (localMessage = 1 OR EXISTS (SELECT 1 FROM Folder WHERE id = @folderId AND local = 1))`,
      { folderId },
    )
    .map(({ id }) => id);

/** Returns letters whose processing was interrupted after they were stored: their attachments are not counted yet. */
export const getUnfinishedMessages = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT id FROM Preview INDEXED BY preview_by_account_and_date
       WHERE accountId = ? AND containAttachments IS NULL ORDER BY id`,
      accountId,
    )
    .map(({ id }) => id);

export interface ComparedMessage
  extends KnownPlace, Pick<PreviewRow, 'messageId' | 'date' | 'allFlags' | 'localMessage'> {
  /** 1 if the letter is deleted here once the server no longer has it. */
  readonly isMirror: number;
}

/** Returns the letters of a folder with UIDs from `first` to `last`, to be compared with those on the server. */
export const getMessagesByUids = (
  store: Store,
  folderId: number,
  first: number,
  last: number,
): ComparedMessage[] =>
  store.rows(
    `SELECT id, folderId, UID, messageId, date, allFlags, localMessage, ${IS_MIRROR} AS isMirror FROM Preview
     WHERE folderId = ? AND UID BETWEEN max(1, ?) AND ? ORDER BY UID, id`,
    folderId,
    first,
    last,
  );
