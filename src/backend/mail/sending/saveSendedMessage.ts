import type { ServerMessage } from '../../../../platform/mail/imap/types';
import type { ErrorMsg } from '../../../types/errors';
import { sendMessageToRenderer } from '../../backendDriver/workerMessages';
import { asErrorMsg } from '../../failure';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';
import { keepHere } from '../letters/keepHere';
import { onLetter } from '../server/onLetter';
import { openFolder, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { fetchAndSaveImapMessages } from '../sync/fetchAndSave';
import { changesOf } from './changesOf';
import { notOnServer, putOnServer } from './putOnServer';
import { removeDrafts } from './removeDrafts';
import { flagsOf } from './storeLetter';
import { takeOverCopy } from './takeOverCopy';

/** A letter that has gone out and is stored on this device. */
export interface SentCopy {
  readonly folder: ServerFolder;
  readonly previewId: number;
  /** Tells what the Drafts folders hold of it; a version may still be stored while it is being sent. */
  readonly drafts: { readonly id: number; readonly messageId: string };
  /** What went wrong so far. */
  readonly suberrors: readonly ErrorMsg[];
}

/** Gives the copy of a sent letter to its server and removes the drafts. Never fails: a push tells what has come of it. */
export async function saveSendedMessage(sessions: ServerSessions, copy: SentCopy): Promise<void> {
  const { folder, previewId, drafts, suberrors } = copy;
  const failures: ErrorMsg[] = [];
  let arrived: readonly ServerMessage[] = [];
  try {
    arrived = await arrivedIn(sessions, folder);
    await fileCopy(sessions, folder, previewId);
  } catch (error) {
    failures.push(notOnServer(error));
  }
  // It is stored here in any case.
  const removed = await removeDrafts(sessions, dataBase.getDrafts(drafts));
  if (failures.length === 0)
    failures.push(...removed.suberrors, ...(await fetchArrived(sessions, folder, arrived)));
  void sessions.end();

  const task = { service: 'Почта', operation: 'Сохранение отправленного сообщения' };
  const profileChanges = changesOf(folder.accountId, folder.id, previewId, removed.folderChanges);
  sendMessageToRenderer('autoSyncMail', {
    data: [{ status: failures.length === 0, suberrors: [], profileChanges }],
    errorMsgs: reportAll([...suberrors, ...failures], task),
  });
}

async function fileCopy(sessions: ServerSessions, folder: ServerFolder, previewId: number): Promise<void> {
  const isErased = dataBase.getMailAccount(folder.accountId).eraseMailFromServer === 1;
  const isThere = await takeOverCopy(sessions, folder, previewId);
  if (!isThere && !isErased) await putOnServer(sessions, folder, previewId, flagsOf(false));
  if (isThere && isErased)
    await onLetter(sessions, previewId, async (place) => place && keepHere(sessions, [place]));
}

/** What has come into the folder since it was synchronised: the next time begins behind the copy. */
async function arrivedIn(sessions: ServerSessions, folder: ServerFolder): Promise<readonly ServerMessage[]> {
  const session = await sessions.of(folder.accountId);
  const { uidNext } = await openFolder(session, folder);
  const lastUid = dataBase.messageGetLastUpdatedMessageId(folder.accountId, folder.id);
  return lastUid ? session.fetchMessagesByUIDAsync(folder.name, lastUid + 1, uidNext - 1) : [];
}

async function fetchArrived(
  sessions: ServerSessions,
  folder: ServerFolder,
  arrived: readonly ServerMessage[],
): Promise<ErrorMsg[]> {
  const unknown = arrived.filter(({ uid }) => !dataBase.getPreviewId(folder.id, uid));
  if (unknown.length === 0) return [];
  try {
    const session = await sessions.of(folder.accountId);
    const results = await fetchAndSaveImapMessages(session, folder, unknown);
    return results.flatMap((result) => result.suberrors);
  } catch (error) {
    const title = `Не удалось получить сообщения в папке ${folder.name}.`;
    return [asErrorMsg(error, 'fetchMessagesByUID', { title })];
  }
}
