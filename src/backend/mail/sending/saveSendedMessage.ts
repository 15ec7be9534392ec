import type { ErrorMsg } from '../../../types/errors';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { changesOf } from './changesOf';
import { notOnServer, putOnServer } from './putOnServer';
import { removeDrafts } from './removeDrafts';

/** A letter that has gone out and is stored on this device. */
export interface SentCopy {
  readonly folder: ServerFolder;
  readonly previewId: number;
  /** Tells what the Drafts folders hold of it; a version may still be stored while it is being sent. */
  readonly drafts: { readonly id: number; readonly messageId: string };
  /** Its service may still be filing a copy of its own. */
  readonly justGone?: boolean;
  /** What went wrong so far. */
  readonly suberrors: readonly ErrorMsg[];
}

/** Sees to the copy of a sent letter on its server and removes the drafts. Never fails: a push tells what has come of it. */
export async function saveSendedMessage(sessions: ServerSessions, copy: SentCopy): Promise<void> {
  const { folder, previewId, drafts, justGone, suberrors } = copy;
  const failures: ErrorMsg[] = [];
  await putOnServer(sessions, previewId, justGone).catch((error: unknown) =>
    failures.push(notOnServer(error)),
  );
  // It is stored here in any case.
  const removed = await removeDrafts(sessions, dataBase.getDrafts(drafts));
  if (failures.length === 0) failures.push(...removed.suberrors);
  void sessions.end();

  const task = { service: 'Почта', operation: 'Сохранение отправленного сообщения' };
  const profileChanges = changesOf(folder.accountId, folder.id, previewId, removed.folderChanges);
  sendMessageToRenderer('autoSyncMail', {
    data: [{ status: failures.length === 0, suberrors: [], profileChanges }],
    errorMsgs: reportAll([...suberrors, ...failures], task),
  });
}
