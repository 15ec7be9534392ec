import { FolderFlag } from '../../../constants';
import type { MessagePlace, MoveInfo, MovesInfo } from '../../../types/messageChanges';
import type { PreviewRow, StoredPreview } from '../../../types/messagePreview';
import type { Store } from '../Store';
import { toStoredPreview } from '../storedPreview';

type Found = Pick<PreviewRow, 'id' | 'messageId' | 'allFlags' | 'threadId' | 'localMessage'>;

/** Finds the letter with this UID in the folder. UID 0 finds none: it marks letters without a UID. */
export function findByUid(store: Store, accountId: number, folderId: number, uid: number): Found | undefined {
  if (!uid) return undefined;
  return store.row<Found>(
    `SELECT id, messageId, allFlags, threadId, localMessage FROM Preview
     WHERE folderId = ? AND UID = ? AND accountId = ? ORDER BY localMessage = 1, id LIMIT 1`,
    folderId,
    uid,
    accountId,
  );
}

export const isMessageExistsByUid = (
  store: Store,
  accountId: number,
  folderId: number,
  uid: number,
): boolean => findByUid(store, accountId, folderId, uid) !== undefined;

/** Finds the letter by UID, or by `messageId` if `uid` is 0. */
export function previewIdByUid(
  store: Store,
  profileId: number,
  folderId: number,
  uid: number,
  messageId?: string,
): number | undefined {
  if (uid || !messageId) return findByUid(store, profileId, folderId, uid)?.id;
  return findByMessageId(store, messageId, profileId, folderId)?.id;
}

export const messageIdByUid = (
  store: Store,
  profileId: number,
  folderId: number,
  uid: number,
): string | undefined => findByUid(store, profileId, folderId, uid)?.messageId ?? undefined;

const findByMessageId = (store: Store, messageId: string, accountId: number, folderId: number) =>
  store.row<PreviewRow>(
    'SELECT * FROM Preview WHERE messageId = ? AND folderId = ? AND accountId = ? ORDER BY id LIMIT 1',
    messageId,
    folderId,
    accountId,
  );

/**
 * Returns the copy of a sent draft in the Sent folder. Only a letter that was stored after the draft can be its copy. An older
 * one with the same Message-ID comes from an earlier attempt to send it, or from another computer.
 */
export const getSentCopy = (
  store: Store,
  letter: { readonly draftId: number; readonly messageId: string; readonly folderId: number },
): number | undefined =>
  store.row<{ id: number }>(
    `SELECT id FROM Preview WHERE messageId = nullif(@messageId, '') AND folderId = @folderId AND id > @draftId
     ORDER BY id LIMIT 1`,
    letter,
  )?.id;

/**
 * SQL condition: the letter was written on this device, and its signature was not checked since. Letters from a server get a
 * `verifyTime` when they are fetched.
 */
const isWrittenHere = (letter: string): string =>
  `(coalesce(${letter}.signingTime, '') <> '' AND coalesce(${letter}.verifyTime, '') = '')`;

/**
 * Returns the versions of a draft in the Drafts folders, oldest first: the row `id`, and letters with its Message-ID that were
 * written on this device. If another program wrote the row `id`, it may have copied another draft with its Message-ID. Older
 * letters may then be versions of that one, so they are left out. Also leaves out `sentCopy`, the copy of the sent letter, as the
 * user may have moved it to Drafts.
 */
export const getDrafts = (
  store: Store,
  letter: { readonly id: number; readonly messageId: string; readonly sentCopy?: number },
): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT letter.id FROM Preview AS letter JOIN Folder AS folder ON folder.id = letter.folderId
       WHERE folder.flags & @drafts <> 0 AND letter.id IS NOT @sentCopy AND (letter.id = @id OR (
         letter.messageId = nullif(@messageId, '') AND ${isWrittenHere('letter')} AND (
           letter.id > @id
           OR NOT EXISTS (SELECT 1 FROM Preview AS row WHERE row.id = @id AND NOT ${isWrittenHere('row')}))))
       ORDER BY letter.id`,
      { sentCopy: null, ...letter, drafts: FolderFlag.FolderFlagDrafts },
    )
    .map(({ id }) => id);

/** Returns all drafts with the Message-ID, including those of other programs. */
export const getDraftsByMessageId = (store: Store, messageId: string): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT letter.id FROM Preview AS letter JOIN Folder AS folder ON folder.id = letter.folderId
       WHERE letter.messageId = nullif(?, '') AND folder.flags & ? <> 0`,
      messageId,
      FolderFlag.FolderFlagDrafts,
    )
    .map(({ id }) => id);

/** SQL condition: `draft` was sent from this device, and the Sent folder of its account has the copy. */
export const wasSent = (draft: string): string =>
  `EXISTS (
     SELECT 1 FROM Preview AS copy JOIN Folder AS folder ON folder.id = copy.folderId
     WHERE copy.messageId = nullif(${draft}.messageId, '') AND copy.id > ${draft}.id AND ${isWrittenHere('copy')}
       AND folder.accountId = ${draft}.accountId AND folder.flags & ${FolderFlag.FolderFlagSentMail} <> 0
   )`;

/**
 * Returns drafts that this device has sent but not deleted, for example because of a crash. Leaves out drafts that another
 * computer has sent, as the user may still be editing them here. Also leaves out drafts with unsent Bcc copies (`HiddenCopy`),
 * which are needed to warn the user about these copies.
 */
export const getSentDrafts = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      // Runs in each sync. CROSS JOIN fixes the join order, or else SQLite would read all letters of the account.
      `SELECT draft.id FROM Folder AS place CROSS JOIN Preview AS draft ON draft.folderId = place.id
       WHERE place.accountId = @accountId AND place.flags & @drafts <> 0 AND ${isWrittenHere('draft')} AND ${wasSent('draft')}
         AND draft.id NOT IN (SELECT previewId FROM HiddenCopy)
       ORDER BY draft.id`,
      { accountId, drafts: FolderFlag.FolderFlagDrafts },
    )
    .map(({ id }) => id);

/**
 * Returns the letters with the Message-ID, except drafts. Letters of the account come first. `writing` is equal for copies of the
 * same letter.
 */
export const getLettersByMessageId = (
  store: Store,
  messageId: string,
  accountId: number,
): { readonly id: number; readonly writing: string }[] =>
  store.rows(
    `SELECT letter.id, what_is_written(letter."from", subject, plainText) AS writing
     FROM Preview AS letter JOIN Folder AS folder ON folder.id = letter.folderId
     WHERE letter.messageId = nullif(@messageId, '') AND coalesce(folder.flags, 0) & @drafts = 0
     ORDER BY letter.accountId = @accountId DESC, letter.id`,
    { messageId, accountId, drafts: FolderFlag.FolderFlagDrafts },
  );

export const getUid = (
  store: Store,
  messageId: string,
  accountId: number,
  folderId: number,
): number | undefined => findByMessageId(store, messageId, accountId, folderId)?.UID ?? undefined;

const findById = (store: Store, previewId: number) =>
  store.row<Pick<PreviewRow, 'id' | 'UID' | 'popUID' | 'allFlags' | 'localMessage'>>(
    'SELECT id, UID, popUID, allFlags, localMessage FROM Preview WHERE id = ?',
    previewId,
  );

export const getUidById = (store: Store, previewId: number): number => findById(store, previewId)?.UID ?? 0;

export const getPopUidById = (store: Store, previewId: number): string | undefined =>
  findById(store, previewId)?.popUID ?? undefined;

export function getPreviewFlags(store: Store, previewId: number): number | undefined {
  const letter = findById(store, previewId);
  return letter && (letter.allFlags ?? 0);
}

export const getMessageIsLocal = (store: Store, previewId: number): boolean =>
  findById(store, previewId)?.localMessage === 1;

const PLACE = `SELECT letter.id, letter.folderId, letter.threadId, letter.messageId, folder.accountId, letter.UID
  FROM Preview AS letter LEFT JOIN Folder AS folder ON folder.id = letter.folderId`;

type Place = MessagePlace & Pick<PreviewRow, 'UID'>;

const withoutUid = ({ UID: _, ...place }: Place): MessagePlace => place;

export function getMessagePreviewInfoById(store: Store, previewId: number): MessagePlace | undefined {
  const place = store.row<Place>(`${PLACE} WHERE letter.id = ?`, previewId);
  return place && withoutUid(place);
}

export function getMessageInfoByUid(store: Store, folderId: number, UID: number): MessagePlace | undefined {
  if (!UID) return undefined;
  const query = `${PLACE} WHERE letter.folderId = ? AND letter.UID = ? ORDER BY letter.id LIMIT 1`;
  const place = store.row<Place>(query, folderId, UID);
  return place && withoutUid(place);
}

export const getPreviewId = (store: Store, folderId: number, UID: number): number =>
  getMessageInfoByUid(store, folderId, UID)?.id ?? 0;

/** Returns undefined if the letter or its folder is deleted. */
export function getPreviewUidFolderAndAccount(
  store: Store,
  previewId: number,
): { UID: number | null; folderId: number; accountId: number } | undefined {
  const place = store.row<Place>(`${PLACE} WHERE letter.id = ?`, previewId);
  if (!place?.accountId) return undefined;
  return { UID: place.UID, folderId: place.folderId, accountId: place.accountId };
}

/** If no letter has the id, finds the one with the Message-ID in the folder, unless there are several. */
export function getPreviewById(
  store: Store,
  id: number,
  aditionalSearchParams?: { messageId: string; folderId: number; accountId: number },
): StoredPreview | undefined {
  let row = store.row<PreviewRow>('SELECT * FROM Preview WHERE id = ?', id);
  if (!row && aditionalSearchParams) {
    const { messageId, accountId, folderId } = aditionalSearchParams;
    const found = store.rows<PreviewRow>(
      'SELECT * FROM Preview WHERE messageId = ? AND folderId = ? AND accountId = ? LIMIT 2',
      messageId,
      folderId,
      accountId,
    );
    if (found.length === 1) [row] = found;
  }
  return row && toStoredPreview(store, row);
}

/**
 * Finds the new row of a letter that was moved on the server and fetched again. Returns undefined if several letters share its
 * Message-ID. Letters in Sent and Drafts do not count: a letter to oneself has a copy there.
 */
export function getMovedLetter(
  store: Store,
  letter: { readonly id: number; readonly messageId: string; readonly accountId: number },
): StoredPreview | undefined {
  if (findById(store, letter.id)) return undefined;
  const [found, ...others] = store.rows<PreviewRow>(
    `SELECT letter.* FROM Preview AS letter JOIN Folder AS folder ON folder.id = letter.folderId
     WHERE letter.messageId = nullif(@messageId, '') AND letter.accountId = @accountId AND letter.id > @id
       AND coalesce(folder.flags, 0) & @written = 0
     LIMIT 2`,
    { ...letter, written: FolderFlag.FolderFlagSentMail | FolderFlag.FolderFlagDrafts },
  );
  return found && others.length === 0 ? toStoredPreview(store, found) : undefined;
}

export function getMessagePreviewMoveInfoById(store: Store, previewId: number): MoveInfo | undefined {
  const letter = findById(store, previewId);
  return letter && { id: letter.id, localMessage: letter.localMessage };
}

export async function getMessagesInfo(store: Store, previewIds: readonly number[]): Promise<MovesInfo> {
  const found = previewIds.map((id) => getMessagePreviewMoveInfoById(store, id));
  return {
    resultInfos: found.filter((info) => info !== undefined),
    idsWithErrors: previewIds.filter((_, index) => !found[index]),
  };
}
