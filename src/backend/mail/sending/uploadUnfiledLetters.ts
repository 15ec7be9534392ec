import type { ErrorMsg } from '../../../types/errors';
import type { FolderChanges } from '../../../types/mailResults';
import { dataBase } from '../../singletons';
import type { ServerSessions } from '../server/ServerSessions';
import { notOnServer, uploadLetter } from './uploadLetter';
import { removeDrafts, removeReplaced } from './removeDrafts';

/** Thousands may wait, once a server's Sent folder has become known; new mail must not. */
const MOST_AT_ONCE = 100;

/**
 * Puts letters on the account's server that were written here while it could not be reached, and takes drafts from it that
 * others stand for by now. Those of letters that have gone out go, too: a process may have ended before it came to that.
 */
export async function uploadUnfiledLetters(sessions: ServerSessions, accountId: number) {
  const folderChanges: FolderChanges[] = [];
  const suberrors: ErrorMsg[] = [];
  const remove = async (previewIds: readonly number[]) => {
    const removed = await removeDrafts(sessions, previewIds);
    folderChanges.push(...removed.folderChanges);
    suberrors.push(...removed.suberrors);
  };
  await remove(dataBase.getSentDrafts(accountId));
  for (const previewId of dataBase.getUnfiledMessages(accountId).slice(0, MOST_AT_ONCE)) {
    const letter = dataBase.getMessagePreviewInfoById(previewId);
    if (!letter) continue;
    const { folderId, messageId } = letter;
    try {
      await uploadLetter(sessions, previewId, { isAgain: true });
      folderChanges.push({ folderId, recieved: [], changed: [previewId], removed: [] });
      // The server still had those that this one stands for.
      const versions = dataBase.getDrafts({ id: previewId, messageId: messageId ?? '' });
      await remove(versions.filter((id) => id < previewId));
    } catch (error) {
      suberrors.push(notOnServer(error));
      // The next run goes on with the others.
      if ((await sessions.of(accountId)).isDisconnected) break;
    }
  }
  const draftFolders = dataBase.getFolderIdsByAccIdAndType(accountId, { Drafts: true });
  suberrors.push(...(await removeReplaced(sessions, draftFolders)));
  return { folderChanges, suberrors };
}
