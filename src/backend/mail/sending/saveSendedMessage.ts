import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import type { FolderChanges } from '../../../types/mailResults';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { report, reportAll } from '../../report';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { changesOf } from './changesOf';
import { uploadFailure, uploadLetter } from './uploadLetter';
import { removeDrafts, removeDraftsLocally, removeDraftsOnServer } from './removeDrafts';

/** A sent letter whose copy is stored on this device. */
export interface SentCopy {
  readonly folder: Pick<ServerFolder, 'id' | 'accountId'>;
  readonly previewId: number;
  /**
   * Identifies the drafts of the letter. They are looked up late, because one may still be saved while the letter is being
   * sent.
   */
  readonly drafts: { readonly id: number; readonly messageId: string };
  /** The letter was sent a moment ago, so its mail service may still be storing a copy itself. */
  readonly justGone?: boolean;
  /** Failures so far. */
  readonly suberrors: readonly ErrorMsg[];
}

/**
 * Deletes the drafts of a sent letter, and uploads its copy unless the server has one or the folder is only on this device.
 * With `justGone`, a later sync uploads the copy. Never rejects: `autoSyncMail` tells the window the result.
 */
export async function saveSendedMessage(sessions: ServerSessions, copy: SentCopy): Promise<void> {
  try {
    await fileAndTell(sessions, copy);
  } catch (error) {
    // The next sync deletes the drafts of sent letters, so no retry is needed here.
    const title = 'Письмо отправлено. Не удалось удалить его черновик';
    tell(copy, [], { status: false, errorMsgs: [report(error, { ...TASK, title })] });
  } finally {
    void sessions.end();
  }
}

async function fileAndTell(sessions: ServerSessions, copy: SentCopy): Promise<void> {
  const { previewId, justGone, suberrors } = copy;
  const drafts = { ...copy.drafts, sentCopy: previewId };
  const failures: ErrorMsg[] = [];
  // Delete the drafts here first, so that the user cannot go on with one while the server is slow.
  const here = await removeDraftsLocally(dataBase.getDrafts(drafts));
  // Not `status: true`, which the window takes as a sign that the server can be reached.
  if (here.folderChanges.length > 0) tell(copy, here.folderChanges, { status: false });
  await uploadLetter(sessions, previewId, { justGone }).catch((error: unknown) =>
    failures.push(uploadFailure(error)),
  );
  const removed = await removeDraftsOnServer(sessions, here);
  // Another version of the draft may have been saved during the upload.
  const late = await removeDrafts(sessions, dataBase.getDrafts(drafts));
  if (failures.length === 0) failures.push(...removed.suberrors, ...late.suberrors);
  tell(copy, [...removed.folderChanges, ...late.folderChanges], {
    status: failures.length === 0,
    errorMsgs: reportAll([...suberrors, ...failures], TASK),
  });
}

const TASK = { service: SECTION.mail, operation: 'Сохранение отправленного сообщения' };

function tell(
  { folder, previewId }: SentCopy,
  removed: readonly FolderChanges[],
  { status, errorMsgs }: { readonly status: boolean; readonly errorMsgs?: ErrorMsg[] },
): void {
  const profileChanges = changesOf(folder.accountId, folder.id, previewId, removed);
  sendMessageToRenderer('autoSyncMail', { data: [{ status, suberrors: [], profileChanges }], errorMsgs });
}
