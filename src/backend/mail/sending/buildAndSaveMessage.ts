import { composeMessage } from '../../../../platform/mail/mime/composeMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { MessageSaveResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { inTempSubfolder } from '../../files';
import { inTurn } from '../../sideBySide';
import { dataBase } from '../../singletons';
import { serverFolder } from '../server/serverFolders';
import { ServerSessions } from '../server/ServerSessions';
import { passedOn } from '../sync/passedOn';
import { buildMessage, filledIn } from './buildMessage';
import { changesOf } from './changesOf';
import { notOnServer, putOnServer } from './putOnServer';
import { removeDrafts } from './removeDrafts';
import { flagsOf, storeLetter } from './storeLetter';

/**
 * Keeps a letter that is being written in place of its earlier versions: first on this device, then on the server when that
 * can be reached. What goes wrong after the first stands in `suberrors`. Saves of one letter wait for each other, so that the
 * last one stays.
 */
export const buildAndSaveMessage = inTurn(
  ({ message }: SendMessageParams) => message.Message_ID || String(message.id),
  async (params): Promise<MessageSaveResult> => {
    const sessions = new ServerSessions();
    try {
      return await save(params, sessions);
    } catch (error) {
      throw passedOn(error, 'buildAndSaveMessage', 'Не удалось сохранить сообщение');
    } finally {
      void sessions.end();
    }
  },
);

async function save(params: SendMessageParams, sessions: ServerSessions): Promise<MessageSaveResult> {
  const { message, attaches, isDraft } = params;
  const accountId = message.profileId;
  const [folderId] = dataBase.getFolderIdsByAccIdAndType(
    accountId,
    isDraft ? { Drafts: true } : { SentMail: true },
  );
  if (!folderId) {
    const title = 'Не найдена папка с черновиками или исходящими письмами';
    throw failure({ title, text: String(accountId) });
  }
  const account = dataBase.getMailAccount(accountId);
  const { buildedMessage, errorMsgs: unread } = await buildMessage(message, account, attaches);
  const { header } = buildedMessage;
  const drafts = dataBase.getDrafts({ id: message.id, messageId: header.messageID });
  const { previewId, suberrors } = await inTempSubfolder(async (folder) => {
    const withBcc = { ...buildedMessage, header: { ...header, bcc: filledIn(message.Bcc) } };
    const source = await composeMessage(withBcc, folder);
    // Neither happens before the letter is sent.
    const unprotected = { ...params, sign: false, encrypted: false };
    const letter = { account, params: unprotected, message: buildedMessage, source, isSignatureRight: false };
    return storeLetter(letter, folderId);
  });

  const folder = account.eraseMailFromServer ? undefined : serverFolder(folderId);
  const unsent: ErrorMsg[] = [];
  if (folder)
    await putOnServer(sessions, folder, previewId, flagsOf(isDraft)).catch((error: unknown) =>
      unsent.push(notOnServer(error)),
    );
  // The first version may have what could not be read again.
  const removed = await removeDrafts(sessions, unread.length > 0 ? drafts.slice(1) : drafts);
  // Without a connection the server keeps its old version until the next time.
  const failures = [...unread, ...suberrors, ...(unsent.length > 0 ? unsent : removed.suberrors)];
  return {
    status: true,
    messageId: header.messageID,
    msgId: previewId,
    suberrors: failures.map((record) => passedOn(record, 'buildAndSaveMessage')),
    profileChanges: changesOf(accountId, folderId, previewId, removed.folderChanges),
  };
}
