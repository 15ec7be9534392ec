import type { MailMessage } from '../../../types/mailMessage';
import type { MailOperationResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { waitAtMost } from '../../concurrency';
import { dataBase } from '../../singletons';
import { serverFolder } from '../server/serverFolders';
import { ServerSessions, withSessions } from '../server/ServerSessions';
import { sessionLoginIfNeeded } from '../sessions/statuses';
import { messageIdOf } from './buildMessage';
import { changesOf } from './changesOf';
import { removeDrafts } from './removeDrafts';
import { retrySentCopy } from './retrySentCopy';
import { saveSendedMessage, type SentCopy } from './saveSendedMessage';
import { storeLetter } from './storeLetter';
import type { WrittenLetter } from './writeLetter';

/** Letters that have gone out and are still being stored here. */
const storing = new Set<Promise<unknown>>();

export const copiesStored = async (): Promise<void> => void (await Promise.allSettled(storing));

/** Letters that are still being filed on their servers. */
const underWay = new Set<Promise<void>>();

/** A letter that has gone out is told as sent, whatever the server of its copy does. */
const PATIENCE_MS = 1000;

/** Before the next of many letters: each is filed in the background, and a silent server must not stop them. */
export const fewCopies = (): Promise<unknown> => waitAtMost(PATIENCE_MS, sentCopies());

/** For the end of the process: a copy that is cut off goes to its server with the next synchronisation. */
export const sentCopies = async (): Promise<void> => void (await Promise.allSettled(underWay));

/** The end of the process waits for it. */
function store(letter: WrittenLetter, folderId: number): ReturnType<typeof storeLetter> {
  const { account, message, params } = letter;
  const write = async () => {
    if (params.message.mailRead) dataBase.readReceiptWasSent(account.id, message.header.inReplyTo[0] ?? '');
    return storeLetter(letter, folderId);
  };
  const stored = write().finally(() => storing.delete(stored));
  storing.add(stored);
  return stored;
}

/**
 * Puts a letter that has gone out into the account's Sent folder, and removes its draft. Once it is stored here it counts as
 * kept; the server gets it afterwards, and `autoSyncMail` tells what has come of that. `files` is the folder that holds its own.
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
    // The drafts go from this device now, and from the server with the next synchronisation.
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

/** Of a letter that nobody waits for any more: what comes of it is told by `autoSyncMail`. */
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
  noteFiling(saveSendedMessage(...copy));

/** Nobody waits for it but the end of the process. */
export function noteFiling(filing: Promise<void>): void {
  underWay.add(filing);
  void filing.catch((error: unknown) => console.error(error)).finally(() => underWay.delete(filing));
}

/** Goes on with a letter whose process has died. False when it has not got as far as to have a copy: it may be sent again. */
export function finishSending(message: MailMessage): boolean {
  const { id, profileId: accountId } = message;
  const messageId = messageIdOf(message);
  const [folderId] = dataBase.getFolderIdsByAccIdAndType(accountId, { SentMail: true });
  const previewId = folderId && dataBase.getSentCopy({ draftId: id, messageId, folderId });
  if (!previewId) return false;
  // The process that sent the letter may have died before it noted that the copy is still to be filed.
  if (serverFolder(folderId) && dataBase.getMessageIsLocal(previewId)) dataBase.markAsUnfiled(previewId);
  const drafts = { id, messageId };
  const folder = { id: folderId, accountId };
  fileCopy(ServerSessions.shared(), { folder, previewId, drafts, suberrors: [] });
  return true;
}
