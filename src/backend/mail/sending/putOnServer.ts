import { MailError } from '../../../../platform/mail/connection/MailError';
import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg, failure } from '../../failure';
import { dataBase } from '../../singletons';
import { letterSource } from '../letters/letterSource';
import { uidOfArrival } from '../server/findAgain';
import { onLetter } from '../server/onLetter';
import { expectNumbers, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { mailCodeToDescription } from '../sessions/statuses';

/** Why a letter is not on its server, when it is stored here all the same. */
export function notOnServer(error: unknown): ErrorMsg {
  const title = 'Не удалось сохранить на сервере';
  if (!(error instanceof MailError)) return asErrorMsg(error, 'putOnServer', { title });
  const description = mailCodeToDescription(error.status);
  const text = `${error.message}: ${description}. Code: ${error.status}`;
  return failure({ title: `${title}. ${description}`, text });
}

/** Gives a letter that is only here to its folder's server. */
export const putOnServer = (
  sessions: ServerSessions,
  folder: ServerFolder,
  previewId: number,
  flags: number,
): Promise<void> =>
  onLetter(sessions, previewId, async () => {
    const source = await letterSource(previewId);
    const session = await sessions.of(folder.accountId);
    await expectNumbers(session, folder);
    if (!source || !dataBase.markAsMoving({ id: previewId, folderId: folder.id, UID: 0 }, folder.id)) return;
    try {
      const place = await session.appendMessageAsync(folder.name, source, flags);
      const UID = await uidOfArrival(session, folder, place, previewId);
      if (!UID) return;
      dataBase.markAsOnServer(previewId, UID);
      dataBase.messageSetLastUpdatedMessageId(folder.accountId, folder.id, UID);
    } catch (error) {
      // After any other failure the letter may have arrived.
      if (error instanceof MailError && error.failure === 'refused') dataBase.markAsSettled(previewId);
      throw error;
    }
  });
