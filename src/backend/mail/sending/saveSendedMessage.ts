import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import type { FolderChanges } from '../../../types/mailResults';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { report, reportAll } from '../../report';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { changesOf } from './changesOf';
import { notOnServer, uploadLetter } from './uploadLetter';
import { removeDrafts, removeDraftsHere, removeDraftsThere } from './removeDrafts';

/** A letter that has gone out and is stored on this device. */
export interface SentCopy {
  readonly folder: Pick<ServerFolder, 'id' | 'accountId'>;
  readonly previewId: number;
  /** Tells what the Drafts folders hold of it; a version may still be stored while it is being sent. */
  readonly drafts: { readonly id: number; readonly messageId: string };
  /** Its service may still be filing a copy of its own. */
  readonly justGone?: boolean;
  /** What went wrong so far. */
  readonly suberrors: readonly ErrorMsg[];
}

/**
 * Sees to the copy of a sent letter on its server, if it has one, and removes the drafts. Never fails: a push tells what has come of
 * it.
 */
export async function saveSendedMessage(sessions: ServerSessions, copy: SentCopy): Promise<void> {
  try {
    await fileAndTell(sessions, copy);
  } catch (error) {
    // The next synchronisation removes the drafts of letters that have gone out.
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
  // The sent letter is stored here by now: nobody may go on with its draft while the server is slow.
  const here = await removeDraftsHere(dataBase.getDrafts(drafts));
  // The window takes a success for a sign that the server answers.
  if (here.folderChanges.length > 0) tell(copy, here.folderChanges, { status: false });
  await uploadLetter(sessions, previewId, { justGone }).catch((error: unknown) =>
    failures.push(notOnServer(error)),
  );
  const removed = await removeDraftsThere(sessions, here);
  // A version may have been stored meanwhile.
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
