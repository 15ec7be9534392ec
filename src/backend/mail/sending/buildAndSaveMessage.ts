import { composeMessage } from '../../../../platform/mail/mime/composeMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { FolderChanges, MessageSaveResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { inTempSubfolder } from '../../files';
import { inTurn } from '../../sideBySide';
import { dataBase } from '../../singletons';
import { ServerSessions } from '../server/ServerSessions';
import { passedOn } from '../sync/passedOn';
import { buildMessage, filledIn, messageIdOf } from './buildMessage';
import { changesOf } from './changesOf';
import { notOnServer, putOnServer } from './putOnServer';
import { removeDrafts, removeDraftsHere, removeDraftsThere } from './removeDrafts';
import { storeLetter } from './storeLetter';

const letterOf = ({ message }: SendMessageParams): string => message.Message_ID || String(message.id);

/**
 * Keeps a letter that is being written in place of its earlier versions: first on this device, then on the server when that
 * can be reached. What goes wrong after the first stands in `suberrors`.
 */
export async function buildAndSaveMessage(params: SendMessageParams): Promise<MessageSaveResult> {
  try {
    const draft = await storeDraft(params);
    return params.isBeingSent ? await keepBeforeSending(draft) : await replaceEarlier({ params, draft });
  } catch (error) {
    throw passedOn(error, 'buildAndSaveMessage', 'Не удалось сохранить сообщение');
  }
}

interface StoredDraft {
  readonly accountId: number;
  readonly previewId: number;
  readonly folderId: number;
  readonly messageId: string;
  /** Earlier versions that it stands for. */
  readonly earlier: readonly number[];
  readonly suberrors: readonly ErrorMsg[];
}

/** Versions of one letter are stored in the order in which they come; none waits for a server. */
const storeDraft = inTurn(letterOf, async (params: SendMessageParams): Promise<StoredDraft> => {
  const { message, attaches, isDraft } = params;
  const kind = isDraft ? { Drafts: true } : { SentMail: true };
  const [folderId] = dataBase.getFolderIdsByAccIdAndType(message.profileId, kind);
  if (!folderId) {
    const title = 'Не найдена папка с черновиками или исходящими письмами';
    throw failure({ title, text: String(message.profileId) });
  }
  const account = dataBase.getMailAccount(message.profileId);
  const { id } = message;
  const messageId = messageIdOf(message);
  const drafts = dataBase.getDrafts({ id, messageId });
  // What another program has made of the draft meanwhile stays beside it, as a letter of its own.
  const isAlone = dataBase.getDrafts({ id: 0, messageId }).every((version) => drafts.includes(version));
  const { buildedMessage, errorMsgs: unread } = await buildMessage(
    isAlone ? message : { ...message, Message_ID: '' },
    account,
    attaches,
  );
  const { header } = buildedMessage;
  const { previewId, suberrors } = await inTempSubfolder(async (folder) => {
    const withBcc = { ...buildedMessage, header: { ...header, bcc: filledIn(message.Bcc) } };
    const source = await composeMessage(withBcc, folder);
    // Neither happens before the letter is sent.
    const unprotected = { ...params, sign: false, encrypted: false };
    const letter = {
      ...{ account, params: unprotected, message: buildedMessage, source },
      ...{ hiddenCopies: [], isSignatureRight: false },
    };
    // Nobody else may read the text of a letter that is going to be encrypted, the owner of the server neither.
    return storeLetter(letter, folderId, { isKeptHere: params.encrypted });
  });
  return {
    accountId: account.id,
    previewId,
    folderId,
    messageId: header.messageID,
    // The first version may have what could not be read again.
    earlier: unread.length > 0 ? drafts.slice(1) : drafts,
    suberrors: [...unread, ...suberrors],
  };
});

/** The server hears of the draft with the next synchronisation, when the letter has not gone out by then. */
async function keepBeforeSending(draft: StoredDraft): Promise<MessageSaveResult> {
  const { folderChanges } = await removeDraftsHere(draft.earlier);
  return resultOf(draft, folderChanges, draft.suberrors);
}

const resultOf = (
  { accountId, previewId, folderId, messageId }: StoredDraft,
  removed: readonly FolderChanges[],
  suberrors: readonly ErrorMsg[],
): MessageSaveResult => ({
  status: true,
  messageId,
  msgId: previewId,
  suberrors: suberrors.map((record) => passedOn(record, 'buildAndSaveMessage')),
  profileChanges: changesOf(accountId, folderId, previewId, removed),
});

interface SavedDraft {
  readonly params: SendMessageParams;
  readonly draft: StoredDraft;
}

const replaceEarlier = inTurn(
  ({ params }: SavedDraft) => letterOf(params),
  async ({ draft }): Promise<MessageSaveResult> => {
    const { accountId, previewId, earlier, suberrors } = draft;
    const sessions = ServerSessions.shared();
    const here = await removeDraftsHere(earlier);
    const unsent: ErrorMsg[] = [];
    await putOnServer(sessions, previewId).catch((error: unknown) => unsent.push(notOnServer(error)));
    const removed = await removeDraftsThere(sessions, here);
    // The letter may have gone out meanwhile, as when the program ends just after it was sent.
    if (dataBase.getSentDrafts(accountId).includes(previewId)) await removeDrafts(sessions, [previewId]);
    void sessions.end();
    // Without a connection the server keeps its old version until the next time.
    const failures = [...suberrors, ...(unsent.length > 0 ? unsent : removed.suberrors)];
    return resultOf(draft, removed.folderChanges, failures);
  },
);
