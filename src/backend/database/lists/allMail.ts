import { FolderFlag, NOT_IN_ALL_MAIL } from '../../../constants';
import { LABEL_FOLDERS, NOT_REPEATED } from './repeated';

/** Folders whose letters are shown in lists across several folders. */
export const LISTED_FOLDERS = `(SELECT id FROM Folder WHERE coalesce(flags, 0) & ${NOT_IN_ALL_MAIL} = 0)`;

const THROWN_AWAY = FolderFlag.FolderFlagTrash | FolderFlag.FolderFlagSpam;

/**
 * Folders whose letters are in the list of saved letters. For removed accounts these include Sent and Drafts, as no other list
 * shows them.
 */
const SAVED_FOLDERS = `(SELECT Folder.id FROM Folder LEFT JOIN MailAccount ON MailAccount.id = Folder.accountId
  WHERE coalesce(Folder.flags, 0) & iif(MailAccount.inactive = 1, ${THROWN_AWAY}, ${NOT_IN_ALL_MAIL}) = 0)`;

/**
 * SQL condition for the list of saved letters, which are kept only on this device. `folderId` is 0 if their folder is deleted.
 */
export const IS_SAVED_LETTER = `localMessage = 1 AND (folderId = 0 OR folderId IN ${SAVED_FOLDERS})`;

/** SQL condition: the conversation has a saved letter. Reads only indexes. */
export const WITH_SAVED = `localMessagesCount <> 0 AND EXISTS (
  SELECT 1 FROM Preview INDEXED BY preview_by_thread_counts WHERE threadId = Thread.id AND ${IS_SAVED_LETTER})`;

/** The folders of the list "all mail", without those of removed accounts. */
export const ALL_MAIL_FOLDERS = `(SELECT Folder.id FROM Folder JOIN MailAccount ON MailAccount.id = Folder.accountId
  WHERE coalesce(Folder.flags, 0) & ${NOT_IN_ALL_MAIL} = 0 AND MailAccount.inactive <> 1)`;

/**
 * SQL condition for "all mail". Services with labels have a folder for each label, so a conversation with several labels would be
 * listed several times. This condition keeps it in one folder only.
 */
export const LISTED_ONCE = `(link.folderId NOT IN ${LABEL_FOLDERS} OR link.folderId = (
  SELECT min(folderId) FROM Preview WHERE threadId = link.threadId AND folderId IN ${ALL_MAIL_FOLDERS} AND ${NOT_REPEATED}))`;

/** A request with both ids is for one folder, otherwise for all mail. */
export const isOneFolder = (accountId?: number, folderId?: number): boolean => !!accountId && !!folderId;
