import type { ErrorMsg } from '../../../types/errors';
import type { FolderChanges } from '../../../types/mailResults';
import { dataBase } from '../../singletons';
import type { ServerSessions } from '../server/ServerSessions';
import { uploadFailure, uploadLetter } from './uploadLetter';
import { removeDrafts, removeReplaced } from './removeDrafts';

/**
 * Limit per sync, so that new mail does not wait. Thousands of letters may be queued when a Sent folder is first found on the
 * server.
 */
const MOST_AT_ONCE = 100;

/**
 * Uploads drafts and sent letters that the server does not have yet, and deletes replaced drafts there. Also deletes the drafts
 * of sent letters, in case a process ended before it did so.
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
      // The server may still have earlier versions of this draft, so delete them.
      const versions = dataBase.getDrafts({ id: previewId, messageId: messageId ?? '' });
      await remove(versions.filter((id) => id < previewId));
    } catch (error) {
      suberrors.push(uploadFailure(error));
      // The connection is lost: the next sync uploads the others.
      if ((await sessions.of(accountId)).isDisconnected) break;
    }
  }
  const draftFolders = dataBase.getFolderIdsByAccIdAndType(accountId, { Drafts: true });
  suberrors.push(...(await removeReplaced(sessions, draftFolders)));
  return { folderChanges, suberrors };
}
