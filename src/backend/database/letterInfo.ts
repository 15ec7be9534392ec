import type { Store } from './Store';

/** Data from which the paths of a letter's files are made. */
interface MsgInfo {
  readonly id: number;
  readonly date: string | null;
  readonly accountId: number;
  readonly accountEmail: string | null;
  readonly accountName: string | null;
  readonly folderId: number;
  readonly folderName: string | null;
  readonly UID: number | null;
  readonly messageId: string | null;
}

/** Returns an empty record if the letter, its folder or its account is deleted. */
export function getMsgInfo(store: Store, previewId: number): MsgInfo | Partial<MsgInfo> {
  const info = store.row<MsgInfo>(
    `SELECT letter.id, letter.date, account.id AS accountId, account.email AS accountEmail,
       account.name AS accountName, folder.id AS folderId, folder.decodedName AS folderName,
       letter.UID, letter.messageId
     FROM Preview AS letter
       JOIN Folder AS folder ON folder.id = letter.folderId
       JOIN MailAccount AS account ON account.id = folder.accountId
     WHERE letter.id = ?`,
    previewId,
  );
  return info ?? {};
}

/** Returns the Message-IDs of the References header, in their order. */
export const getReferences = (store: Store, previewId: number): string[] =>
  store
    .rows<{ refMessageId: string }>(
      'SELECT refMessageId FROM "References" WHERE previewId = ? ORDER BY rowid',
      previewId,
    )
    .map(({ refMessageId }) => refMessageId);
