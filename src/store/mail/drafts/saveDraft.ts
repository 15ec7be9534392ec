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
import { forgetUnfinished, noteUnfinished, type Written } from './draftRecovery';

/** The letter as it is written now, with keys that its editor has not handed over yet. */
export const readLetter =
  (index: string): AppThunk<Written | undefined> =>
  (_dispatch, getState) => {
    flushLetter(index);
    return written(getState(), index);
  };

const NO_FILES: readonly AttachedFile[] = [];

const written = (state: RootState, index: string): Written | undefined => {
  const { messageDrafts, attachedFiles, choosedSign } = state.messages;
  const draft = messageDrafts[index];
  if (!draft) return undefined;
  const sign = choosedSign[index];
  const ofAccount = selectAccount(state, draft.message.profileId)?.mailAccountSignParams ?? [];
  const isOwn = sign && !ofAccount.some(({ signTextHtml }) => signTextHtml === sign.html);
  return { draft, files: attachedFiles[index] ?? NO_FILES, sign, ownSign: isOwn ? sign.html : undefined };
};

/** Where the last version of a letter is stored, also when its tab has been closed since. */
export const lastVersion =
  (index: string, { draft }: Written): AppThunk<DraftRow> =>
  (_dispatch, getState) =>
    written(getState(), index)?.draft.message ?? letterState(index).kept?.row ?? draft.message;

const EMPTY_TEXT = /^(<p>(<br>)?<\/p>\s*)?$/;

/** Tells whether anything was changed that is worth keeping. */
export const fingerprint = ({ draft: { message }, files, ownSign }: Written): string => {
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

/** A draft that was stored before it was to be encrypted may lie on the server. One whose account was removed is gone. */
const isKept = (state: RootState, index: string, now: Written): boolean => {
  const { print, encrypt = now.draft.encrypt, row = now.draft.message } = letterState(index).kept ?? {};
  const isGone = Boolean(row.id) && !selectAccount(state, now.draft.message.profileId);
  return print === fingerprint(now) && encrypt === now.draft.encrypt && !isGone;
};

const NO_ACCOUNT = {
  title: 'Письмо не сохранено: его почтовый аккаунт удалён',
  text: 'Выберите другого отправителя, чтобы сохранить или отправить письмо.',
  service: SECTION.mail,
};

/** To be called when a letter is shown to be written: as it is then, it needs no saving. */
export const rememberDraft =
  (index: string): AppThunk =>
  (_dispatch, getState) => {
    const now = written(getState(), index);
    if (!now || letterState(index).kept) return;
    const { message, encrypt } = now.draft;
    changeLetterState(index, { kept: { print: fingerprint(now), ...(message.id && { encrypt }) } });
  };

/** Once no save of the letter is under way. */
export const savesOf = (index: string): Promise<unknown> => letterState(index).saving ?? Promise.resolve();

/** Sends a letter, unless that is being done already. */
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

/** Rejects only when the worker has died over the letter: then the next one stores it. */
const storeDraft = (letter: SendMessageParams) =>
  invokeBackend('saveMessageDraft', letter).catch(() => invokeBackend('saveMessageDraft', letter));

const keep =
  (index: string, now: Written, isBeingSent: boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { encrypt } = now.draft;
    if (!selectAccount(getState(), now.draft.message.profileId))
      throw [{ ...NO_ACCOUNT, timestamp: timestampOf() }];
    // Saved meanwhile, the letter has a row that its next version takes the place of.
    const { id, Folder_ID, Message_ID } = dispatch(lastVersion(index, now));
    const message = { ...now.draft.message, id, Folder_ID, Message_ID };
    const content = message.content ?? '';
    const attaches = await attachmentsFor(now.files, { content, msgId: id || undefined });
    // After a sudden end the stored draft would not know it.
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
    forgetUnfinished(index);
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
  { draft: { quotedIds, isTextSeen, sign, encrypt }, sign: signature }: Written,
  replaced?: Omit<DraftRow, 'Folder_ID'>,
): Promise<void> =>
  saveDraftMetadata(row, { quotedIds, isTextSeen, sign: signature, protection: { sign, encrypt } }, replaced);

/** Stores what has changed of a letter since it was last stored; fails with the reason. */
export const saveChanged =
  (index: string, now: Written | undefined, isBeingSent = false): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (!now || letterState(index).isSent) return;
    // Once another computer has sent an earlier version, servers would take this one for the same letter: the store names it anew.
    const canBeSent = async (row: DraftRow) => Boolean(row.id) && !(await isMessageIdShared(row));
    const isSafe = async () =>
      isKept(getState(), index, now) && (!isBeingSent || canBeSent(dispatch(lastVersion(index, now))));
    // A save that is under way may store what the user has taken back since.
    const turn = savesOf(index).then(async () => {
      if (!(await isSafe())) return dispatch(keep(index, now, isBeingSent));
      forgetUnfinished(index);
      const row = dispatch(lastVersion(index, now));
      // The letter is stored, but its choice of signature may have changed.
      if (row.id) await noteBeside(row, now);
    });
    changeLetterState(index, { saving: turn.catch(() => {}) });
    await turn;
  };

/**
 * A letter is stored on this device before it goes out, whatever becomes of the program meanwhile. One that cannot be stored
 * goes out all the same: its copy meets the same obstacle, and then that is told.
 */
export const keepBeforeSending =
  (index: string, now: Written): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(saveChanged(index, now, true)).catch(() => {});
    await savesOf(index);
  };

/** The server may have the draft from the time before it was to be encrypted, for everybody there to read. */
const isOpenElsewhere = (index: string, { draft }: Written): boolean =>
  draft.encrypt && letterState(index).kept?.encrypt === false;

/** A sudden end of the program takes nothing of the letter that has been written before this. */
export const autosaveDraft =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const now = dispatch(readLetter(index));
    if (!now || letterState(index).sending) return;
    // How it is to go out is no part of a stored draft, and may have changed alone. Whoever leaves the letter hears of a failure.
    if (isKept(getState(), index, now)) await dispatch(saveChanged(index, now)).catch(() => {});
    else if (isOpenElsewhere(index, now))
      await dispatch(saveChanged(index, now)).catch(() => noteUnfinished(index, now));
    else await noteUnfinished(index, now);
  };

/** As much as a sudden end of the program may take from somebody who writes on and on. */
const NOTED_EACH_MS = 3000;

/** As long as the letter is open, also behind another tab: when that was chosen, there may have been no room to store it. */
export const startAutosave =
  (index: string): AppThunk =>
  (dispatch) => {
    if (letterState(index).noting) return;
    const noting = setInterval(() => void dispatch(autosaveDraft(index)), NOTED_EACH_MS);
    changeLetterState(index, { noting });
  };

/** Another tab is shown: what was written is safe from now on, or the reason is told in its tab. */
export const saveDraftOnLeaving =
  (index: string, route: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // Whoever sends a letter or closes its tab sees to it.
    const isOpen = getState().user.userTabs.some((tab) => tab.route === route);
    if (!isOpen || letterState(index).sending) return;
    await dispatch(withFailureNotice(route, () => dispatch(saveChanged(index, dispatch(readLetter(index))))));
  };
