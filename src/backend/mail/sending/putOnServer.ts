import { MailError } from '../../../../platform/mail/connection/MailError';
import { isMailboxFull } from '../../../../platform/mail/imap/connect';
import { MessageFlag } from '../../../constants';
import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg, failure } from '../../failure';
import { dataBase } from '../../singletons';
import { appendLetter } from '../letters/appendLetter';
import { keepHere } from '../letters/keepHere';
import { onLetter } from '../server/onLetter';
import { placeOf } from '../server/placeOf';
import { serverFolder, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { mayPass } from '../sessions/mayPass';
import { meaningOf } from '../sessions/statuses';
import { takeOverCopy } from './takeOverCopy';

/** Why a letter is not on its server, when it is stored here all the same. */
export function notOnServer(error: unknown): ErrorMsg {
  const title = 'Не удалось сохранить на сервере';
  if (!(error instanceof MailError)) return asErrorMsg(error, 'putOnServer', { title });
  const refusal = isMailboxFull(error) ? 'Почтовый ящик переполнен' : 'Сервер не принимает письмо';
  const description = error.failure === 'refused' ? refusal : meaningOf(error);
  const text = `${error.message}: ${description}. Code: ${error.status}`;
  return failure({ title: `${title}. ${description}`, text });
}

/**
 * Gives a letter that was written here to its folder's server, unless that has it already. Without a connection the next
 * synchronisation does it; a letter that the server refuses stays here. One that has `justGone` out is only looked for: a run
 * that comes a little later looks again, and gives it to the server if it is still missing.
 */
export const putOnServer = (sessions: ServerSessions, previewId: number, justGone = false): Promise<void> =>
  onLetter(sessions, previewId, async () => {
    if (!dataBase.markAsFiled(previewId)) return;
    const isDraft = Boolean((dataBase.getPreviewFlags(previewId) ?? 0) & MessageFlag.MessageFlagDraft);
    try {
      const folder = serverFolder(dataBase.getMessagePreviewInfoById(previewId)?.folderId ?? 0);
      if (folder) await file(sessions, folder, previewId, { isDraft, justGone });
    } catch (error) {
      // Versions of a draft share their Message-ID: where one may have arrived, a second try could leave two.
      const mayBeThere = isDraft && dataBase.getUnsettledMessage(previewId);
      if (mayPass(error) && !mayBeThere) dataBase.markAsUnfiled(previewId);
      throw error;
    }
  });

async function file(
  sessions: ServerSessions,
  folder: ServerFolder,
  previewId: number,
  { isDraft, justGone }: { readonly isDraft: boolean; readonly justGone: boolean },
): Promise<void> {
  const isErased = dataBase.getMailAccount(folder.accountId).eraseMailFromServer === 1;
  if (!isDraft && (await takeOverCopy(sessions, folder, previewId))) {
    const place = isErased && (await placeOf(sessions, previewId));
    if (place) await keepHere(sessions, [place]);
  } else if (justGone) {
    dataBase.markAsUnfiled(previewId, true);
  } else if (!isErased) {
    // When this fails nothing has been sent; after that the copy may have arrived in spite of a failure.
    await (await sessions.of(folder.accountId)).loginIfNeededAsync();
    dataBase.markAsOnServer(previewId, await appendLetter(sessions, previewId, folder));
  }
}
