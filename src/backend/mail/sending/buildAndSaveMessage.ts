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
import { buildMessage, nonEmptyAddresses, encodedMessageId } from './buildMessage';
import { changesOf } from './changesOf';
import { trackUpload } from './saveSentCopy';
import { uploadFailure, uploadLetter } from './uploadLetter';
import { quotedHeader } from './quotedLetters';
import { removeDraftsLocally, removeDraftsOnServer } from './removeDrafts';
import { storeLetter } from './storeLetter';

const letterOf = ({ message }: SendMessageParams): string => message.Message_ID || String(message.id);

/** How long saving waits for the mail server. After that, the upload continues in the background. */
const PATIENCE_MS = 3000;

/**
 * Saves a letter that is being written, and deletes its earlier versions: first on this device, then on the server. Failures of
 * the server are in `suberrors`, or sent to the window by `autoSyncMail` if they come after `PATIENCE_MS`.
 */
export async function buildAndSaveMessage(params: SendMessageParams): Promise<MessageSaveResult> {
  try {
    const draft = await storeDraft(params);
    const here = removeDraftsLocally(draft.earlier);
    // Avoids an unhandled rejection: `replacing` awaits this promise, but maybe much later.
    here.catch(() => {});
    // A draft that is about to be sent is not uploaded now. If sending fails, the next sync uploads it.
    const replacing = params.isBeingSent ? replaceHere(here) : replaceEarlier({ params, draft, here });
    const replaced = await waitAtMost(PATIENCE_MS, replacing);
    if (!replaced) trackUpload(tellLater(draft, replacing));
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
  /** Ids of the earlier versions, which this one replaces. */
  readonly earlier: readonly number[];
  readonly suberrors: readonly ErrorMsg[];
}

/** Stores the versions of a letter one after another, without waiting for a server. */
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
  const messageId = encodedMessageId(message);
  const drafts = dataBase.getDrafts({ id, messageId });
  // If another program has changed or sent the draft, this version gets a new Message-ID. Servers drop a second letter with the
  // same Message-ID, so the recipient would never see it.
  const [sent] = dataBase.getFolderIdsByAccIdAndType(message.profileId, { SentMail: true });
  const isAlone =
    dataBase.getDraftsByMessageId(messageId).every((version) => drafts.includes(version)) &&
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
    const asDraft = {
      ...buildedMessage,
      header: { ...header, extraHeaders, bcc: nonEmptyAddresses(message.Bcc) },
    };
    const source = await composeMessage(asDraft, folder);
    // Drafts are neither signed nor encrypted: that happens when the letter is sent.
    const unprotected = { ...params, sign: false, encrypted: false };
    const letter = {
      ...{ account, params: unprotected, message: buildedMessage, source },
      ...{ hiddenCopies: [], isSignatureRight: false },
    };
    // The draft of a letter that will be encrypted stays on this device, so that the mail server cannot read it.
    return storeLetter(letter, folderId, { isKeptHere: params.encrypted });
  });
  return {
    accountId: account.id,
    previewId,
    folderId,
    messageId: header.messageID,
    // If an attachment could not be read, keep the oldest version, which may have the only copy.
    earlier: unread.length > 0 ? drafts.slice(1) : drafts,
    // If the letter is about to be sent, do not warn of changed files: sending fails because of them and tells the user.
    suberrors: [...unread, ...(params.isBeingSent ? [] : changed), ...suberrors],
  };
});

/** The result of deleting the earlier versions and uploading the new one. */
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
    suberrors: [uploadFailure(error)],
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
  /** The result of deleting the earlier versions on this device. */
  readonly here: ReturnType<typeof removeDraftsLocally>;
}

const replaceEarlier = serializeByKey(
  ({ params }: SavedDraft) => letterOf(params),
  async ({ draft: { previewId }, here }): Promise<Replaced> => {
    const sessions = ServerSessions.shared();
    try {
      const removed = await here;
      const unsent: ErrorMsg[] = [];
      await uploadLetter(sessions, previewId).catch((error: unknown) => unsent.push(uploadFailure(error)));
      const { folderChanges, suberrors } = await removeDraftsOnServer(sessions, removed);
      // If the upload failed, the deletion fails for the same reason: report only one error. The next sync repeats both.
      return { folderChanges, suberrors: unsent.length > 0 ? unsent : suberrors };
    } finally {
      void sessions.end();
    }
  },
);
