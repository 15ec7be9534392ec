import { MailError } from '../../../../platform/mail/connection/MailError';
import type { ErrorMsg } from '../../../types/errors';
import type { FolderChanges } from '../../../types/mailResults';
import type { ReplacedDraft } from '../../database/messages/replacedDrafts';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { deleteMessage } from '../letters/deleteMessage';
import { inTurn } from '../server/runLetterAction';
import { ensureFolderOpened, serverFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { findReplacedDraft } from './findReplacedDraft';

const notDeleted = (error: unknown): ErrorMsg =>
  asErrorMsg(error, 'deleteMessage', { title: 'Не удалось удалить прежний черновик' });

interface RemovedHere {
  readonly folderChanges: readonly FolderChanges[];
  /** Ids of drafts that must be deleted on their server first. */
  readonly left: readonly number[];
}

/**
 * Deletes replaced drafts on this device at once, so that the user cannot go on with an old version while a server is slow.
 * `removeDraftsOnServer` or the next sync deletes them on the server.
 */
export async function removeDraftsLocally(previewIds: readonly number[]): Promise<RemovedHere> {
  const folderChanges: FolderChanges[] = [];
  const left: number[] = [];
  for (const id of previewIds) {
    const folderId = dataBase.getMessagePreviewInfoById(id)?.folderId;
    if (!folderId) continue;
    // If the draft is being uploaded, do not wait for that, as the server may be slow. `removeReplaced` waits for the upload, and
    // then deletes the draft on the server.
    const turn = dataBase.isDraftOnItsWay(id) ? [] : [id];
    if (await inTurn(turn, () => dataBase.replaceDraft(id)))
      folderChanges.push({ folderId, recieved: [], changed: [], removed: [id] });
    else left.push(id);
  }
  return { folderChanges, left };
}

/** Deletes replaced drafts on this device, then on their servers. */
export const removeDrafts = async (sessions: ServerSessions, previewIds: readonly number[]) =>
  removeDraftsOnServer(sessions, await removeDraftsLocally(previewIds));

export async function removeDraftsOnServer(sessions: ServerSessions, here: RemovedHere) {
  const folderChanges = [...here.folderChanges];
  const suberrors: ErrorMsg[] = [];
  for (const id of here.left)
    try {
      const folderId = dataBase.getMessagePreviewInfoById(id)?.folderId;
      if (!(await deleteMessage(sessions, id))) throw new Error('Сервер не удаляет письмо');
      if (folderId) folderChanges.push({ folderId, recieved: [], changed: [], removed: [id] });
    } catch (error) {
      suberrors.push(notDeleted(error));
    }
  const folders = new Set(folderChanges.map(({ folderId }) => folderId));
  return { folderChanges, suberrors: [...suberrors, ...(await removeReplaced(sessions, [...folders]))] };
}

/** Deletes those drafts on their servers that `removeDraftsLocally` has deleted from these folders. Returns the failures. */
export async function removeReplaced(
  sessions: ServerSessions,
  folderIds: readonly number[],
): Promise<ErrorMsg[]> {
  const suberrors: ErrorMsg[] = [];
  for (const folderId of folderIds)
    try {
      for (const draft of dataBase.getReplacedDrafts(folderId))
        await inTurn([draft.previewId], async () => {
          const now = dataBase.getReplacedDrafts(folderId).find(({ rowid }) => rowid === draft.rowid);
          if (now) await removeThere(sessions, now);
        });
    } catch (error) {
      suberrors.push(notDeleted(error));
    }
  return suberrors;
}

async function removeThere(sessions: ServerSessions, draft: ReplacedDraft): Promise<void> {
  const folder = serverFolder(draft.folderId);
  try {
    if (folder) {
      const session = await sessions.of(folder.accountId);
      await ensureFolderOpened(session, folder);
      const UID = await findReplacedDraft(session, folder, draft);
      if (UID) await session.deleteManyAsync(folder.name, [UID]);
    }
  } catch (error) {
    // If the server refuses to delete the draft, give up: the next full sync shows it again, and the user can delete it.
    if (error instanceof MailError && error.failure === 'refused') dataBase.forgetReplacedDraft(draft);
    throw error;
  }
  dataBase.forgetReplacedDraft(draft);
}
