import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { SendMessageParams } from '../../../types/mailRequests';
import { isMessageIdShared } from '../../requests/drafts';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk, RootState } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { applySyncChanges } from '../folders/synchronise';
import { replaceShown } from '../list/showLetter';
import { messagesActions } from '../messagesSlice';
import { type AttachedFile, MAIL_ROUTE } from '../messagesState';
import { saveDraftMetadata } from './draftMetadata';
import { attachmentsFor } from './inlineImages';
import { flushLetter } from './letterEditors';
import { withCarriedPictures } from './letterPictures';
import { changeLetterState, type DraftRow, letterState } from './letterStates';
import { deleteRecoveryNote, saveRecoveryNote, type DraftSnapshot } from './draftRecovery';

/** Returns a snapshot of the letter with everything typed so far; undefined if there is no such letter. */
export const readLetter =
  (index: string): AppThunk<DraftSnapshot | undefined> =>
  (_dispatch, getState) => {
    flushLetter(index);
    return written(getState(), index);
  };

const NO_FILES: readonly AttachedFile[] = [];

const written = (state: RootState, index: string): DraftSnapshot | undefined => {
  const { messageDrafts, attachedFiles, choosedSign } = state.messages;
  const draft = messageDrafts[index];
  if (!draft) return undefined;
  const sign = choosedSign[index];
  const ofAccount = selectAccount(state, draft.message.profileId)?.mailAccountSignParams ?? [];
  const isOwn = sign && !ofAccount.some(({ signTextHtml }) => signTextHtml === sign.html);
  return { draft, files: attachedFiles[index] ?? NO_FILES, sign, ownSign: isOwn ? sign.html : undefined };
};

/** Ids of the last stored version of a letter, even if its tab is closed. */
export const lastVersion =
  (index: string, { draft }: DraftSnapshot): AppThunk<DraftRow> =>
  (_dispatch, getState) =>
    written(getState(), index)?.draft.message ?? letterState(index).kept?.row ?? draft.message;

const EMPTY_TEXT = /^(<p>(<br>)?<\/p>\s*)?$/;

/** Compared to find out whether a letter has changes that must be saved. */
export const fingerprint = ({ draft: { message }, files, ownSign }: DraftSnapshot): string => {
  const { To, Cc, Bcc, Subject, content, profileId, enableDeliveryReport, enableReadReport } = message;
  return JSON.stringify([
    To,
    Cc,
    Bcc,
    Subject,
    content?.replace(EMPTY_TEXT, ''),
    profileId,
    enableDeliveryReport,
    enableReadReport,
    files.map(({ name, size, path, mtime }) => [name, size, path, mtime]),
    ownSign,
  ]);
};

/**
 * Whether the stored draft is up to date. It must be stored again if `encrypt` has changed, because only drafts that are not to
 * be encrypted may be on the server, or if it was deleted with its account.
 */
const isKept = (state: RootState, index: string, now: DraftSnapshot): boolean => {
  const { print, encrypt = now.draft.encrypt, row = now.draft.message } = letterState(index).kept ?? {};
  const isGone = Boolean(row.id) && !selectAccount(state, now.draft.message.profileId);
  return print === fingerprint(now) && encrypt === now.draft.encrypt && !isGone;
};

const NO_ACCOUNT = {
  title: 'Письмо не сохранено: его почтовый аккаунт удалён',
  text: 'Выберите другого отправителя, чтобы сохранить или отправить письмо.',
  service: SECTION.mail,
};

/** Remembers the initial state of a letter that is opened for writing, because that state needs no saving. */
export const rememberDraft =
  (index: string): AppThunk =>
  (_dispatch, getState) => {
    const now = written(getState(), index);
    if (!now || letterState(index).kept) return;
    const { message, encrypt } = now.draft;
    changeLetterState(index, { kept: { print: fingerprint(now), ...(message.id && { encrypt }) } });
  };

/** Resolves when no save of the letter is pending. */
export const savesOf = (index: string): Promise<unknown> => letterState(index).saving ?? Promise.resolve();

/** Sends a letter, unless it is being sent or was sent already. */
export function sendOnce(index: string, send: () => Promise<boolean>): Promise<boolean> {
  const underWay = letterState(index).sending;
  if (underWay) return underWay;
  const sends = send().then((isSent) => {
    changeLetterState(index, isSent ? { isSent } : { sending: undefined });
    return isSent;
  });
  changeLetterState(index, { sending: sends });
  return sends;
}

/** Retries once, because `saveMessageDraft` rejects only if the worker crashes. A new worker then stores the letter. */
const storeDraft = (letter: SendMessageParams) =>
  invokeBackend('saveMessageDraft', letter).catch(() => invokeBackend('saveMessageDraft', letter));

const keep =
  (index: string, now: DraftSnapshot, isBeingSent: boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { encrypt } = now.draft;
    if (!selectAccount(getState(), now.draft.message.profileId))
      throw [{ ...NO_ACCOUNT, timestamp: timestampOf() }];
    // An earlier save may have given the letter a new row, which this version must replace.
    const { id, Folder_ID, Message_ID } = dispatch(lastVersion(index, now));
    const message = { ...now.draft.message, id, Folder_ID, Message_ID };
    const content = message.content ?? '';
    const attaches = await attachmentsFor(now.files, { content, msgId: id || undefined });
    // Store the metadata before the draft, or else a crash could leave a draft that is not marked for encryption.
    if (encrypt) await noteBeside(message, now);
    const { data, errorMsgs } = await storeDraft({
      message: { ...message, content: withCarriedPictures(content) },
      attaches,
      sign: false,
      encrypted: encrypt,
      isDraft: true,
      quotedIds: now.draft.quotedIds,
      isBeingSent,
    });
    if (!data?.status) throw errorMsgs;
    const { messageId, msgId, profileChanges } = data;
    const folderId = profileChanges?.folderChanges.at(-1)?.folderId;
    const row = { id: msgId ?? id, Folder_ID: folderId ?? Folder_ID, Message_ID: messageId ?? Message_ID };
    changeLetterState(index, { kept: { print: fingerprint(now), encrypt, row } });
    deleteRecoveryNote(index);
    dispatch(messagesActions.saveMessageId({ index, messageId, id: msgId, folderId }));
    if (row.id !== id)
      void dispatch(replaceShown(id, isBeingSent ? undefined : { ...message, ...row, threadId: 0 }));
    dispatch(applySyncChanges([data]));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
    if (errorMsgs?.length) dispatch(notifyFailure(MAIL_ROUTE, errorMsgs));
    if (row.id) await noteBeside(row, now, message);
  };

const noteBeside = (
  row: Omit<DraftRow, 'Folder_ID'>,
  { draft: { quotedIds, isTextSeen, sign, encrypt }, sign: signature }: DraftSnapshot,
  replaced?: Omit<DraftRow, 'Folder_ID'>,
): Promise<void> =>
  saveDraftMetadata(row, { quotedIds, isTextSeen, sign: signature, protection: { sign, encrypt } }, replaced);

/** Stores a letter if it has changed since it was last stored. Rejects with the reason if that fails. */
export const saveChanged =
  (index: string, now: DraftSnapshot | undefined, isBeingSent = false): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (!now || letterState(index).isSent) return;
    // Another computer may have sent an earlier version of this draft. With the same Message-ID, servers would take both for one
    // letter. Saving the draft again gives it a new Message-ID.
    const canBeSent = async (row: DraftRow) => Boolean(row.id) && !(await isMessageIdShared(row));
    const isSafe = async () =>
      isKept(getState(), index, now) && (!isBeingSent || canBeSent(dispatch(lastVersion(index, now))));
    // Compare after the pending save, because that may be storing changes which the user has undone since.
    const turn = savesOf(index).then(async () => {
      if (!(await isSafe())) return dispatch(keep(index, now, isBeingSent));
      deleteRecoveryNote(index);
      const row = dispatch(lastVersion(index, now));
      // The draft itself is up to date. `noteBeside` updates the data that is stored beside it, such as the mail signature
      // (closing text) that the user has chosen.
      if (row.id) await noteBeside(row, now);
    });
    changeLetterState(index, { saving: turn.catch(() => {}) });
    await turn;
  };

/**
 * Stores a letter before it is sent, so that a crash cannot lose it. A failure does not stop the sending: storing the sent copy
 * will fail for the same reason and report it.
 */
export const keepBeforeSending =
  (index: string, now: DraftSnapshot): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(saveChanged(index, now, true)).catch(() => {});
    await savesOf(index);
  };

/** Whether the server may still have the draft from before encryption was switched on, readable for others. */
const isOpenElsewhere = (index: string, { draft }: DraftSnapshot): boolean =>
  draft.encrypt && letterState(index).kept?.encrypt === false;

/** Stores a copy of the letter for recovery after a crash. Saves the draft itself if the server may have it unencrypted. */
export const autosaveDraft =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const now = dispatch(readLetter(index));
    if (!now || letterState(index).sending) return;
    // The draft is stored, but data beside it may have changed, such as the option to sign the letter. Failures are reported when
    // the user leaves the letter.
    if (isKept(getState(), index, now)) await dispatch(saveChanged(index, now)).catch(() => {});
    else if (isOpenElsewhere(index, now))
      await dispatch(saveChanged(index, now)).catch(() => saveRecoveryNote(index, now));
    else await saveRecoveryNote(index, now);
  };

/** Interval of the autosave: a crash loses no more than what was typed in this time. */
const NOTED_EACH_MS = 3000;

/** Saves the letter regularly while it is open, even behind another tab, because saving it on leaving may have failed. */
export const startAutosave =
  (index: string): AppThunk =>
  (dispatch) => {
    if (letterState(index).noting) return;
    const noting = setInterval(() => void dispatch(autosaveDraft(index)), NOTED_EACH_MS);
    changeLetterState(index, { noting });
  };

/** Called when the user leaves the tab of a letter: stores it, or reports the reason in its tab. */
export const saveDraftOnLeaving =
  (index: string, route: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // Skip a letter that is being sent, or whose tab is closed: `sendLetter` and `closeDraft` store it.
    const isOpen = getState().user.userTabs.some((tab) => tab.route === route);
    if (!isOpen || letterState(index).sending) return;
    await dispatch(withFailureNotice(route, () => dispatch(saveChanged(index, dispatch(readLetter(index))))));
  };
