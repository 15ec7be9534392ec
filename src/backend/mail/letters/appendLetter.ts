import { MailError } from '../../../../platform/mail/connection/MailError';
import { dataBase } from '../../singletons';
import { uidOfArrival } from '../server/findUidOnServer';
import { markAllOrNone } from '../server/markAllOrNone';
import { expectNumbers, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { letterSource } from './letterSource';

const NO_CONTENT = 'Ошибка при извлечении сообщения:Ивлечённое сообщение не содержит данных';

/**
 * Puts a stored letter into a folder of a server and gives its number there. It counts as on its way until the caller has
 * stored that number; to be called by an action on the letter.
 */
export async function appendLetter(
  sessions: ServerSessions,
  previewId: number,
  target: ServerFolder,
): Promise<number> {
  const session = await sessions.of(target.accountId);
  // A server that does not open the folder has to say so now: once the letter is there, it would count as not sent and stay.
  await expectNumbers(session, target);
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
    // After any other failure the letter may have arrived.
    if (error instanceof MailError && error.failure === 'refused') dataBase.markAsSettled(previewId);
    throw error;
  }
}
