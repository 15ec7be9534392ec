import { composeMessage } from '../../../../platform/mail/mime/composeMessage';
import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { FolderChanges, MessageSaveResult } from '../../../types/mailResults';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { failure } from '../../failure';
import { inTempSubfolder } from '../../files';
import { reportAll } from '../../report';
import { waitAtMost, serializeByKey } from '../../concurrency';
import { dataBase } from '../../singletons';
import { ServerSessions } from '../server/ServerSessions';
import { prefixError } from '../sync/prefixError';
import { snapshotAttachment } from './snapshotAttachment';
import { buildMessage, filledIn, messageIdOf } from './buildMessage';
import { changesOf } from './changesOf';
import { noteFiling } from './saveSentCopy';
import { notOnServer, uploadLetter } from './uploadLetter';
import { quotedHeader } from './quotedLetters';
import { removeDraftsHere, removeDraftsThere } from './removeDrafts';
import { storeLetter } from './storeLetter';

const letterOf = ({ message }: SendMessageParams): string => message.Message_ID || String(message.id);

/** A letter that is safe here must not wait for its server before it can go out. */
const PATIENCE_MS = 3000;

/**
 * Keeps a letter that is being written in place of its earlier versions: first on this device, then on the server when that
 * can be reached. What goes wrong after the first stands in `suberrors`, or is told by `autoSyncMail` when it takes long.
 */
export async function buildAndSaveMessage(params: SendMessageParams): Promise<MessageSaveResult> {
  try {
    const draft = await storeDraft(params);
    const here = removeDraftsHere(draft.earlier);
    // Whoever waits for it hears of a failure, maybe much later.
    here.catch(() => {});
    // The server hears of a letter that is being sent with the next synchronisation, when it has not gone out by then.
    const replacing = params.isBeingSent ? replaceHere(here) : replaceEarlier({ params, draft, here });
    const replaced = await waitAtMost(PATIENCE_MS, replacing);
    if (!replaced) noteFiling(tellLater(draft, replacing));
    const { folderChanges = [], suberrors = [] } = replaced ?? {};
    return resultOf(draft, folderChanges, [...draft.suberrors, ...suberrors]);
  } catch (error) {
    throw prefixError(error, 'buildAndSaveMessage', 'Не удалось сохранить сообщение');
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
const storeDraft = serializeByKey(letterOf, async (params: SendMessageParams): Promise<StoredDraft> => {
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
  // What another program has made of the draft meanwhile stays beside it, as a letter of its own. So does what it has sent: servers
  // take two letters with one Message-ID for the same, and the recipient would never see the second.
  const [sent] = dataBase.getFolderIdsByAccIdAndType(message.profileId, { SentMail: true });
  const isAlone =
    dataBase.getDraftsNamed(messageId).every((version) => drafts.includes(version)) &&
    !(sent && dataBase.getSentCopy({ draftId: 0, messageId, folderId: sent }));
  const changed: ErrorMsg[] = [];
  const earlier = drafts.map((draft) => dataBase.getAttachesInfo(draft));
  const { buildedMessage, errorMsgs: unread } = await buildMessage(
    isAlone ? message : { ...message, Message_ID: '' },
    account,
    attaches &&
      (await Promise.all(
        attaches.map((attachment) => snapshotAttachment(attachment, attaches, earlier, changed)),
      )),
  );
  const { header } = buildedMessage;
  const { previewId, suberrors } = await inTempSubfolder(async (folder) => {
    const extraHeaders = { ...header.extraHeaders, ...quotedHeader(params.quotedIds) };
    const asDraft = { ...buildedMessage, header: { ...header, extraHeaders, bcc: filledIn(message.Bcc) } };
    const source = await composeMessage(asDraft, folder);
    // A draft is neither signed nor encrypted: that happens when the letter is sent.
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
    // A letter that is being sent does not go out with them, and says so.
    suberrors: [...unread, ...(params.isBeingSent ? [] : changed), ...suberrors],
  };
});

/** What has come of the earlier versions, and of the new one on its server. */
interface Replaced {
  readonly folderChanges: readonly FolderChanges[];
  readonly suberrors: readonly ErrorMsg[];
}

const replaceHere = async (here: SavedDraft['here']): Promise<Replaced> => ({
  folderChanges: (await here).folderChanges,
  suberrors: [],
});

async function tellLater(draft: StoredDraft, replacing: Promise<Replaced>): Promise<void> {
  const { accountId, folderId, previewId } = draft;
  const { folderChanges, suberrors } = await replacing.catch((error: unknown) => ({
    folderChanges: [],
    suberrors: [notOnServer(error)],
  }));
  const profileChanges = changesOf(accountId, folderId, previewId, folderChanges);
  sendMessageToRenderer('autoSyncMail', {
    data: [{ status: suberrors.length === 0, suberrors: [], profileChanges }],
    errorMsgs: reportAll(suberrors, { service: SECTION.mail, operation: 'Сохранение черновика' }),
  });
}

const resultOf = (
  { accountId, previewId, folderId, messageId }: StoredDraft,
  removed: readonly FolderChanges[],
  suberrors: readonly ErrorMsg[],
): MessageSaveResult => ({
  status: true,
  messageId,
  msgId: previewId,
  suberrors: suberrors.map((record) => prefixError(record, 'buildAndSaveMessage')),
  profileChanges: changesOf(accountId, folderId, previewId, removed),
});

interface SavedDraft {
  readonly params: SendMessageParams;
  readonly draft: StoredDraft;
  /** What this device has lost of earlier versions: that waits for no server. */
  readonly here: ReturnType<typeof removeDraftsHere>;
}

const replaceEarlier = serializeByKey(
  ({ params }: SavedDraft) => letterOf(params),
  async ({ draft: { previewId }, here }): Promise<Replaced> => {
    const sessions = ServerSessions.shared();
    try {
      const removed = await here;
      const unsent: ErrorMsg[] = [];
      await uploadLetter(sessions, previewId).catch((error: unknown) => unsent.push(notOnServer(error)));
      const { folderChanges, suberrors } = await removeDraftsThere(sessions, removed);
      // Without a connection the server keeps its old version until the next time.
      return { folderChanges, suberrors: unsent.length > 0 ? unsent : suberrors };
    } finally {
      void sessions.end();
    }
  },
);
