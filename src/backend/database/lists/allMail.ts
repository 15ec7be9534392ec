import { FolderFlag, NOT_IN_ALL_MAIL } from '../../../constants';
import { LABELS, NOT_REPEATED } from './repeated';

/** Folders that take part in lists of more than one folder. */
export const LISTED_FOLDERS = `(SELECT id FROM Folder WHERE coalesce(flags, 0) & ${NOT_IN_ALL_MAIL} = 0)`;

const THROWN_AWAY = FolderFlag.FolderFlagTrash | FolderFlag.FolderFlagSpam;

/** The folders of accounts that were removed stand in no other list, so what they keep of sent letters and drafts counts, too. */
const SAVED_FOLDERS = `(SELECT Folder.id FROM Folder LEFT JOIN MailAccount ON MailAccount.id = Folder.accountId
  WHERE coalesce(Folder.flags, 0) & iif(MailAccount.inactive = 1, ${THROWN_AWAY}, ${NOT_IN_ALL_MAIL}) = 0)`;

/** Letters that are kept only here. Those whose folder has gone stand in none. */
export const SAVED = `localMessage = 1 AND (folderId = 0 OR folderId IN ${SAVED_FOLDERS})`;

/** Conversations with such a letter; the index alone tells. */
export const WITH_SAVED = `localMessagesCount <> 0 AND EXISTS (
  SELECT 1 FROM Preview INDEXED BY preview_by_thread_counts WHERE threadId = Thread.id AND ${SAVED})`;

/** The folders of all mail: those of accounts that were removed are left out too. */
export const ALL_MAIL = `(SELECT Folder.id FROM Folder JOIN MailAccount ON MailAccount.id = Folder.accountId
  WHERE coalesce(Folder.flags, 0) & ${NOT_IN_ALL_MAIL} = 0 AND MailAccount.inactive <> 1)`;

/** All mail has a conversation in one folder of an account with labels. */
export const ONCE = `(link.folderId NOT IN ${LABELS} OR link.folderId = (
  SELECT min(folderId) FROM Preview WHERE threadId = link.threadId AND folderId IN ${ALL_MAIL} AND ${NOT_REPEATED}))`;

/** One folder when both ids are there, otherwise all mail. */
export const isOneFolder = (accountId?: number, folderId?: number): boolean => !!accountId && !!folderId;
