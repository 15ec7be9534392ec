import type { ErrorMsg } from '../../../types/errors';
import type { FolderChanges } from '../../../types/mailResults';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { deleteMessage } from '../letters/deleteMessage';
import type { ServerSessions } from '../server/ServerSessions';

/** Removes drafts that another letter stands for by now: a newer version, or the one that was sent. */
export async function removeDrafts(sessions: ServerSessions, previewIds: readonly number[]) {
  const folderChanges: FolderChanges[] = [];
  const suberrors: ErrorMsg[] = [];
  for (const id of previewIds)
    try {
      const folderId = dataBase.getMessagePreviewInfoById(id)?.folderId;
      if (!(await deleteMessage(sessions, id))) throw new Error('Сервер не удаляет письмо');
      if (folderId) folderChanges.push({ folderId, recieved: [], changed: [], removed: [id] });
    } catch (error) {
      suberrors.push(asErrorMsg(error, 'deleteMessage', { title: 'Не удалось удалить прежний черновик' }));
    }
  return { folderChanges, suberrors };
}
