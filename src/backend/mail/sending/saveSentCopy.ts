import type { MailMessage } from '../../../types/mailMessage';
import type { MailOperationResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { waitAtMost } from '../../concurrency';
import { dataBase } from '../../singletons';
import { serverFolder } from '../server/serverFolders';
import { ServerSessions, withSessions } from '../server/ServerSessions';
import { sessionLoginIfNeeded } from '../sessions/statuses';
import { encodedMessageId } from './buildMessage';
import { changesOf } from './changesOf';
import { removeDrafts } from './removeDrafts';
import { retrySentCopy } from './retrySentCopy';
import { saveSendedMessage, type SentCopy } from './saveSendedMessage';
import { storeLetter } from './storeLetter';
import type { WrittenLetter } from './writeLetter';

/** Sent letters whose copies are being stored on this device. */
const storing = new Set<Promise<unknown>>();

export const waitForStoredCopies = async (): Promise<void> => void (await Promise.allSettled(storing));

/** Sent letters whose copies are being uploaded to their servers. */
const underWay = new Set<Promise<void>>();

/** How long to wait for the server of the copy. The letter itself is sent by then, and the user must not wait for more. */
const PATIENCE_MS = 1000;

/**
 * Waits a moment for running uploads before the next of many letters is sent, so that few are open at a time. A server that
 * does not respond must not stop the sending.
 */
export const throttleCopyUploads = (): Promise<unknown> => waitAtMost(PATIENCE_MS, waitForCopyUploads());

/** Waits for running uploads before the process ends. The next sync repeats those that are cut off. */
export const waitForCopyUploads = async (): Promise<void> => void (await Promise.allSettled(underWay));

/** Stores the copy on this device. `waitForStoredCopies` waits for this before the process ends. */
function store(letter: WrittenLetter, folderId: number): ReturnType<typeof storeLetter> {
  const { account, message, params } = letter;
  const write = async () => {
    if (params.message.mailRead) dataBase.markReadReceiptSent(account.id, message.header.inReplyTo[0] ?? '');
    return storeLetter(letter, folderId);
  };
  const stored = write().finally(() => storing.delete(stored));
  storing.add(stored);
  return stored;
}

/**
 * Stores a sent letter in the Sent folder of its account and deletes the draft. The upload to the server follows in the
 * background, and `autoSyncMail` reports its result. `files` is the folder with the files of the letter.
 */
export async function saveSentCopy(letter: WrittenLetter, files: string): Promise<MailOperationResult> {
  const { account, message, params } = letter;
  const [folderId] = dataBase.getFolderIdsByAccIdAndType(account.id, { SentMail: true });
  const written = { id: params.message.id, messageId: message.header.messageID };
  if (!folderId) {
    await withSessions((sessions) => removeDrafts(sessions, dataBase.getDrafts(written)));
    throw failure({
      title: 'Отсутствует папка $Sent$. Письмо было отправлено без сохранения копии в папке "Исходящие".',
      text: `sendMessageOperation: ${account.id}`,
    });
  }

  const { previewId, suberrors } = await store(letter, folderId).catch(async (error: unknown) => {
    await retrySentCopy(letter, files, (sent) => storeAndFile(sent, written));
    throw error;
  });
  const drafts = { ...written, sentCopy: previewId };
  const sessions = ServerSessions.shared();
  const folder = serverFolder(folderId);
  if (!folder) {
    const removed = await removeDrafts(sessions, dataBase.getDrafts(drafts));
    void sessions.end();
    const failures = [...suberrors, ...removed.suberrors];
    if (failures.length > 0) throw failures;
    const profileChanges = changesOf(account.id, folderId, previewId, removed.folderChanges);
    return { status: true, suberrors: [], profileChanges };
  }

  const login = sessions.of(account.id).then(sessionLoginIfNeeded);
  const { status = 0, title, reason } = (await waitAtMost(PATIENCE_MS, login)) ?? {};
  if (status !== 0) {
    // The login failed, so this deletes the drafts only on this device. The next sync deletes them on the server.
    await removeDrafts(sessions, dataBase.getDrafts(drafts));
    void sessions.end();
    throw failure({
      title: `Письмо отправлено. Не удалось сохранить на сервере: ${title}`,
      text: `imapSession.loginIfNeeded: ${reason}: ${title}. Code: ${status}`,
    });
  }
  fileCopy(sessions, { folder, previewId, drafts, suberrors, justGone: true });
  return { status: true, suberrors: [] };
}

/** Stores the copy in a retry. No caller waits for the result any more, so `autoSyncMail` reports it. */
async function storeAndFile(letter: WrittenLetter, drafts: SentCopy['drafts']): Promise<void> {
  const accountId = letter.account.id;
  const [id] = dataBase.getFolderIdsByAccIdAndType(accountId, { SentMail: true });
  const { previewId, suberrors } = await store(letter, id ?? 0);
  await saveSendedMessage(ServerSessions.shared(), {
    folder: { id: id!, accountId },
    ...{ previewId, drafts, suberrors },
  });
}

const fileCopy = (...copy: Parameters<typeof saveSendedMessage>): void =>
  trackUpload(saveSendedMessage(...copy));

/** Lets an upload run in the background, and registers it for `waitForCopyUploads`. */
export function trackUpload(filing: Promise<void>): void {
  underWay.add(filing);
  void filing.catch((error: unknown) => console.error(error)).finally(() => underWay.delete(filing));
}

/**
 * Completes what a dead process has left undone after sending a letter. Returns false if there is no copy of the letter: then
 * it may be sent again.
 */
export function completeInterruptedSend(message: MailMessage): boolean {
  const { id, profileId: accountId } = message;
  const messageId = encodedMessageId(message);
  const [folderId] = dataBase.getFolderIdsByAccIdAndType(accountId, { SentMail: true });
  const previewId = folderId && dataBase.getSentCopy({ draftId: id, messageId, folderId });
  if (!previewId) return false;
  // `storeLetter` has queued the copy for upload. This queues it again if the server has refused it since.
  if (serverFolder(folderId) && dataBase.getMessageIsLocal(previewId)) dataBase.markAsUnfiled(previewId);
  const drafts = { id, messageId };
  const folder = { id: folderId, accountId };
  fileCopy(ServerSessions.shared(), { folder, previewId, drafts, suberrors: [] });
  return true;
}
