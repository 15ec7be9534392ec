import { MailError } from '../../../../platform/mail/connection/MailError';
import { dataBase } from '../../singletons';
import { uidOfArrival } from '../server/findUidOnServer';
import { markAllOrNone } from '../server/markAllOrNone';
import { ensureFolderOpened, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { letterSource } from './letterSource';

const NO_CONTENT = 'Ошибка при извлечении сообщения:Ивлечённое сообщение не содержит данных';

/**
 * Uploads a stored letter into a folder of a server and returns its UID there. Call it in an action of `runLetterAction` or
 * `runBulkAction`. Until the caller stores the UID, the letter is marked as moving, so that a later action finds its copy if this
 * one is interrupted.
 */
export async function appendLetter(
  sessions: ServerSessions,
  previewId: number,
  target: ServerFolder,
): Promise<number> {
  const session = await sessions.of(target.accountId);
  // Open the folder before the upload. If the server refused to open it only afterwards, the letter would count as not
  // uploaded, and its copy would stay there.
  await ensureFolderOpened(session, target);
  const source = await letterSource(previewId);
  if (!source) throw new Error(NO_CONTENT);
  const place = dataBase.getPreviewUidFolderAndAccount(previewId);
  if (!place) throw new Error(`Не найдено сообщение с идентификатором ${previewId}`);
  markAllOrNone([{ id: previewId, ...place }], (letter) => dataBase.markAsMoving(letter, target.id));
  const { date } = dataBase.getMsgInfo(previewId);
  const flags = dataBase.getPreviewFlags(previewId) ?? 0;
  try {
    const came = Number.isNaN(Date.parse(date ?? '')) ? undefined : new Date(date!);
    const arrived = await session.appendMessageAsync(target.name, source, flags, came);
    const UID = await uidOfArrival(session, target, arrived, previewId);
    if (!UID) throw new MailError('gone', 'Письма больше нет на сервере');
    return UID;
  } catch (error) {
    // Only a refusal proves that the letter is not on the server. After any other error it may be there, so the mark stays.
    if (error instanceof MailError && error.failure === 'refused') dataBase.markAsSettled(previewId);
    throw error;
  }
}
