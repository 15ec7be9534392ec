import type { ErrorMsg } from '../../../types/errors';
import type { FolderChanges } from '../../../types/mailResults';
import { dataBase } from '../../singletons';
import type { ServerSessions } from '../server/ServerSessions';
import { notOnServer, putOnServer } from './putOnServer';
import { removeDrafts } from './removeDrafts';

/** Thousands may wait, once a server's Sent folder has become known; new mail must not. */
const MOST_AT_ONCE = 100;

/** Puts letters on the account's server that were written here while it could not be reached. */
export async function fileLetters(sessions: ServerSessions, accountId: number) {
  const folderChanges: FolderChanges[] = [];
  const suberrors: ErrorMsg[] = [];
  for (const previewId of dataBase.getUnfiledMessages(accountId).slice(0, MOST_AT_ONCE)) {
    const letter = dataBase.getMessagePreviewInfoById(previewId);
    if (!letter) continue;
    const { folderId, messageId } = letter;
    try {
      await putOnServer(sessions, previewId);
      folderChanges.push({ folderId, recieved: [], changed: [previewId], removed: [] });
      // The server still had those that this one stands for.
      const versions = dataBase.getDrafts({ id: 0, messageId: messageId ?? '' });
      const removed = await removeDrafts(
        sessions,
        versions.filter((id) => id < previewId),
      );
      folderChanges.push(...removed.folderChanges);
      suberrors.push(...removed.suberrors);
    } catch (error) {
      suberrors.push(notOnServer(error));
    }
  }
  return { folderChanges, suberrors };
}
