import type { MessagePreview, PreviewRow } from '../../../types/messagePreview';
import { hasRow, LISTED } from '../statements';
import type { Store } from '../Store';
import { setMessageIsLocal } from './changeFlags';
import { markAsFiled } from './unfiledMessages';

/**
 * Letters of which the server does not yet hold what the store says. They are marked before the server is asked, so that
 * after a process was killed it can be told what it had begun. Three kinds:
 * - with `movingTo`: a copy may have arrived in that folder;
 * - with their own folder there, and not kept only here: it has been numbered anew, and may have them under other numbers;
 * - kept only here (`localMessage` 1), yet with a number or a mark: the server's copy still has to go.
 * Without a number the server's copy has to be found again, by its Message-ID.
 */

/** What the server decides about: a letter that it no longer has may go. */
export const IS_MIRROR = `localMessage IS NOT 1
  AND NOT EXISTS (SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id)`;

/** What goes with its folder: also a letter of which only the new number was looked for there. */
export const GOES_WITH_FOLDER = `localMessage IS NOT 1 AND NOT EXISTS (
  SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id AND movingTo IS NOT Preview.folderId)`;

/** A letter as it was read before the server was asked about it. */
export type ReadMessage = Pick<PreviewRow, 'id' | 'folderId' | 'UID'>;

/** Another run may have moved the letter since, or stored it anew. */
const isAsRead = (store: Store, letter: ReadMessage): boolean =>
  hasRow(store, 'SELECT 1 FROM Preview WHERE id = @id AND folderId = @folderId AND UID IS @UID', letter);

/** To be called before a letter is moved on its server. False when it is not what was read: then leave it alone. */
export const markAsMoving = (store: Store, letter: ReadMessage, movingTo: number): boolean =>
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
 * To be called before the server's copy of a letter is deleted that is kept here from now on. False when it is not what
 * was read: then leave it alone.
 */
export const markAsKeptHere = (store: Store, letter: ReadMessage): boolean =>
  store.transaction(() => {
    if (!isAsRead(store, letter)) return false;
    setMessageIsLocal(store, letter.id, true);
    return true;
  });

/**
 * To be called before a folder's letters are forgotten that come again under new numbers. No server knows who got a hidden copy, or
 * what a letter says that was sealed for others, or with a key that has gone since: such letters stay until they were looked for there.
 */
export const markAsToldHere = (store: Store, folderId: number): void =>
  void store.run(
    `INSERT INTO UnsettledPreview (previewId, movingTo)
     SELECT id, folderId FROM Preview
     WHERE folderId = ? AND UID > 0 AND localMessage IS NOT 1 AND (bcc > '' OR decryptStatus = 1)
     ON CONFLICT DO NOTHING`,
    folderId,
  );

/** A letter that was kept only here has been put back on its server, under this number. */
export function markAsOnServer(store: Store, previewId: number, UID: number): void {
  store.transaction(() => {
    setMessageIsLocal(store, previewId, false);
    store.run('UPDATE Preview SET UID = ? WHERE id = ?', UID, previewId);
    store.run('DELETE FROM UnsettledPreview WHERE previewId = ?', previewId);
    markAsFiled(store, previewId);
  });
}

type ShownPlace = Pick<MessagePreview, 'folderId' | 'UID' | 'uidValidity'>;

/** For a letter of which only the number was looked for, and that its server has just shown itself. Others go on their way. */
export const markAsShown = (store: Store, previewId: number, shown: ShownPlace): void =>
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

/** The server holds what the store says. Of a letter that is kept only here it has no copy any more. */
export function markAsSettled(store: Store, previewId: number): void {
  store.transaction(() => {
    store.run('DELETE FROM UnsettledPreview WHERE previewId = ?', previewId);
    store.run('UPDATE Preview SET UID = 0 WHERE id = ? AND localMessage = 1 AND UID <> 0', previewId);
  });
}

export interface UnsettledMessage extends ReadMessage, Pick<PreviewRow, 'messageId' | 'localMessage'> {
  /** Null for a letter that is kept only here. */
  readonly movingTo: number | null;
}

/** Read by CROSS JOIN, the few marks first: the database cannot know how few there are. */
const UNSETTLED = `SELECT letter.id, letter.folderId, letter.UID, letter.messageId, letter.localMessage, mark.movingTo`;

/**
 * The letters of an account whose last action was cut off, or is still under way. Nothing else finds out what has come of a letter
 * that was on its way here from a POP3 account.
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

/** The same for one letter; nothing when its server holds what the store says. */
export const getUnsettledMessage = (store: Store, previewId: number): UnsettledMessage | undefined =>
  store.row(
    `${UNSETTLED} FROM Preview AS letter LEFT JOIN UnsettledPreview AS mark ON mark.previewId = letter.id
     WHERE letter.id = ? AND (mark.previewId IS NOT NULL OR (letter.localMessage = 1 AND letter.UID <> 0))`,
    previewId,
  );

export interface LetterPlace extends Pick<PreviewRow, 'id' | 'folderId' | 'localMessage'> {
  readonly accountId: number;
  /** 1 when an action on the letter was cut off. */
  readonly isUnsettled: number;
}

/** Where many letters stand now, by their ids; those that have gone are missing. */
export const getMessagePlaces = (store: Store, previewIds: readonly number[]): Map<number, LetterPlace> => {
  const places = store.rows<LetterPlace>(
    `SELECT id, folderId, accountId, localMessage,
       (localMessage = 1 AND UID <> 0) IS TRUE
         OR EXISTS (SELECT 1 FROM UnsettledPreview WHERE previewId = Preview.id) AS isUnsettled
     FROM Preview WHERE id ${LISTED}`,
    JSON.stringify(previewIds),
  );
  return new Map(places.map((place) => [place.id, place]));
};

/**
 * Letters of the Message-ID on their way from or to the folder: what the server shows there may be their copy. For one that
 * has none all those are given for which the store has made one up, without a host.
 */
export const findMovingMessages = (store: Store, folderId: number, messageId: string): UnsettledMessage[] =>
  // After a server has numbered a folder anew there may be thousands of marks, and this is asked for each of its letters.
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

/** The folder's letters whose only copy is here: all of a folder that is itself kept only here. */
export const getKeptMessages = (store: Store, folderId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT id FROM Preview WHERE folderId = @folderId
         AND (localMessage = 1 OR EXISTS (SELECT 1 FROM Folder WHERE id = @folderId AND local = 1))`,
      { folderId },
    )
    .map(({ id }) => id);

/** Letters that came without what follows their row: their attachments were never counted. */
export const getUnfinishedMessages = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT id FROM Preview INDEXED BY preview_by_account_and_date
       WHERE accountId = ? AND containAttachments IS NULL ORDER BY id`,
      accountId,
    )
    .map(({ id }) => id);

export interface ComparedMessage
  extends ReadMessage, Pick<PreviewRow, 'messageId' | 'date' | 'allFlags' | 'localMessage'> {
  /** 1 when the letter may be removed once the server has it no more. */
  readonly isMirror: number;
}

/** The folder's letters whose numbers on the server lie between the two, to be compared with what it shows. */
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
