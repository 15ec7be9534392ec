import { withCarriedPictures } from '../../../shared/cidAddress';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import { flushEditors } from '../../richText/openEditors';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { AppThunk, RootState } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { telling } from '../../user/telling';
import { userActions } from '../../user/userSlice';
import { answerWithLetter } from '../../webApi/letterCommands';
import { whenAllSaved } from '../accounts/changeAccount';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { applySyncChanges } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { type AttachedFile, type ChosenSign, MAIL_ROUTE, type MessageDraft } from '../messagesState';
import { noteBesideDraft } from './besideDrafts';
import { attachmentsFor } from './inlineImages';
import { flushLetter, releaseLetter } from './letterEditors';
import { habitsOf } from './openNewLetter';

/** A letter as it stands at some moment. Its tab may be closed while something is still done with it. */
export interface Written {
  readonly draft: MessageDraft;
  readonly files: readonly AttachedFile[];
  readonly sign?: ChosenSign;
}

/** What the store has of each letter being written, or what the letter began with. */
interface Kept {
  readonly print: string;
  /** How the stored draft is kept; nothing while there is none. */
  readonly encrypt?: boolean;
  /** Where it stands. */
  readonly row?: Row;
}
type Row = Pick<MailMessage, 'id' | 'Folder_ID' | 'Message_ID'>;
const kept = new Map<string, Kept>();
/** The last save of each. They go one after another: a later one has to know the row of the one before. */
const saving = new Map<string, Promise<unknown>>();
/** Those that are being sent; true for each that has gone out. */
const sending = new Map<string, Promise<boolean>>();
/** Letters that have gone out: closing their tabs keeps no draft. */
const sent = new Set<string>();
/** Letters whose tabs have been closed and that are still being stored, or sent before that. */
interface Closed {
  readonly messageId: string;
  readonly now?: Written;
  readonly settling: Promise<void>;
}
const closing = new Map<string, Closed>();
/** Those that could not be kept when their tabs were closed. */
const refused = new Map<string, string>();
/** The same for the end of the program. */
const refusedAtEnd = new Map<string, string>();

/** The letter as it is written now, with keys that its editor has not handed over yet. */
export const readLetter =
  (index: string): AppThunk<Written | undefined> =>
  (_dispatch, getState) => {
    flushLetter(index);
    return written(getState(), index);
  };

const written = ({ messages }: RootState, index: string): Written | undefined => {
  const draft = messages.messageDrafts[index];
  return draft && { draft, files: messages.attachedFiles[index] ?? [], sign: messages.choosedSign[index] };
};

/** Where the last version of a letter is stored, also when its tab has been closed since. */
export const lastVersion =
  (index: string, { draft }: Written): AppThunk<Row> =>
  (_dispatch, getState) =>
    written(getState(), index)?.draft.message ?? kept.get(index)?.row ?? draft.message;

const EMPTY_TEXT = /^(<p>(<br>)?<\/p>\s*)?$/;

/** Tells whether anything was changed that is worth keeping. */
const fingerprint = ({ draft: { message }, files }: Written): string => {
  const { To, Cc, Bcc, Subject, content, profileId } = message;
  return JSON.stringify([
    To,
    Cc,
    Bcc,
    Subject,
    content?.replace(EMPTY_TEXT, ''),
    profileId,
    files.map(({ name, size, path }) => [name, size, path]),
  ]);
};

/** A draft that was stored before it was to be encrypted may lie on the server. */
const isKept = (index: string, now: Written): boolean => {
  const { print, encrypt = now.draft.encrypt } = kept.get(index) ?? {};
  return print === fingerprint(now) && encrypt === now.draft.encrypt;
};

/** To be called when a letter is shown to be written: as it is then, it needs no saving. */
export const rememberDraft =
  (index: string): AppThunk =>
  (_dispatch, getState) => {
    const now = written(getState(), index);
    if (!now || kept.has(index)) return;
    const { message, encrypt } = now.draft;
    kept.set(index, { print: fingerprint(now), ...(message.id && { encrypt }) });
  };

/** Nothing more is done with a letter: whoever has asked for it hears what became of it. */
const forget =
  (index: string): AppThunk =>
  (dispatch) => {
    dispatch(answerWithLetter(index, sent.has(index)));
    for (const known of [kept, saving, sending, sent, refused, refusedAtEnd]) known.delete(index);
    releaseLetter(index);
  };

/** Once no save of the letter is under way. */
const savesOf = (index: string): Promise<unknown> => saving.get(index) ?? Promise.resolve();

/** Sends a letter, unless that is being done already. */
export function sendOnce(index: string, send: () => Promise<boolean>): Promise<boolean> {
  const underWay = sending.get(index);
  if (underWay) return underWay;
  const sends = send().then((isSent) => {
    if (isSent) sent.add(index);
    else sending.delete(index);
    return isSent;
  });
  sending.set(index, sends);
  return sends;
}

/** Rejects only when the worker has died over the letter: then the next one stores it. */
const storeDraft = (letter: SendMessageParams) =>
  invokeBackend('saveMessageDraft', letter).catch(() => invokeBackend('saveMessageDraft', letter));

const keep =
  (index: string, now: Written, isBeingSent: boolean): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { encrypt } = now.draft;
    // Saved meanwhile, the letter has a row that its next version takes the place of.
    const { id, Folder_ID, Message_ID } = dispatch(lastVersion(index, now));
    const message = { ...now.draft.message, id, Folder_ID, Message_ID };
    const content = message.content ?? '';
    const attaches = await attachmentsFor(now.files, { content, msgId: id || undefined });
    const { data, errorMsgs } = await storeDraft({
      message: { ...message, content: withCarriedPictures(content) },
      attaches,
      sign: false,
      encrypted: encrypt,
      isDraft: true,
      isBeingSent,
    });
    if (!data?.status) throw errorMsgs;
    const { messageId, msgId, profileChanges } = data;
    const folderId = profileChanges?.folderChanges.at(-1)?.folderId;
    const row = { id: msgId ?? id, Folder_ID: folderId ?? Folder_ID, Message_ID: messageId ?? Message_ID };
    kept.set(index, { print: fingerprint(now), encrypt, row });
    dispatch(messagesActions.saveMessageId({ index, messageId, id: msgId, folderId }));
    dispatch(applySyncChanges([data]));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
    if (errorMsgs?.length) dispatch(tellFailure(MAIL_ROUTE, errorMsgs));
    if (messageId) await dispatch(noteBeside(messageId, now));
  };

const noteBeside =
  (messageId: string, { draft, sign: signature }: Written): AppThunk<Promise<void>> =>
  (_dispatch, getState) => {
    const { message, quotedIds, sign, encrypt } = draft;
    const habits = habitsOf(selectAccount(getState(), message.profileId));
    const isUsual = sign === habits.sign && encrypt === habits.encrypt;
    return noteBesideDraft(messageId, {
      quotedIds,
      sign: signature,
      protection: isUsual ? undefined : { sign, encrypt },
    });
  };

const saveChanged =
  (index: string, now: Written | undefined, isBeingSent = false): AppThunk<Promise<void>> =>
  async (dispatch) => {
    if (!now || sent.has(index)) return;
    const isStored = () => Boolean(dispatch(lastVersion(index, now)).id);
    const isSafe = () => isKept(index, now) && (!isBeingSent || isStored());
    if (isSafe()) {
      const { id, Message_ID } = now.draft.message;
      // Its signature alone may have changed.
      if (id && Message_ID) await dispatch(noteBeside(Message_ID, now));
      return;
    }
    const turn = savesOf(index).then(async () => {
      if (!isSafe()) await dispatch(keep(index, now, isBeingSent));
    });
    saving.set(
      index,
      turn.catch(() => {}),
    );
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

/** Another tab is shown: what was written is safe from now on, or the reason is told in its tab. */
export const saveDraftOnLeaving =
  (index: string, route: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // Whoever sends a letter or closes its tab sees to it.
    const isOpen = getState().user.userTabs.some((tab) => tab.route === route);
    if (!isOpen || sending.has(index)) return;
    await dispatch(telling(route, () => dispatch(saveChanged(index, dispatch(readLetter(index))))));
  };

/**
 * The program ends and waits for the answer. Letters on their way are kept, too, also those whose tabs have been closed:
 * whoever sends them removes their drafts when they have arrived.
 */
export const keepAllDrafts = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  // Mail signatures have editors, too.
  flushEditors();
  const isOpen = (index: string): boolean => index in getState().messages.messageDrafts;
  const open = Object.keys(getState().messages.messageDrafts);
  const closed = [...closing].filter(([index]) => !open.includes(index));
  const areKept = await Promise.all([
    ...open.map((index) => dispatch(keepAtEnd(index, dispatch(readLetter(index))))),
    ...closed.map(async ([index, { now, settling }]) => {
      if (sending.has(index)) return dispatch(keepAtEnd(index, now));
      await settling;
      // One that could not be kept has its tab again.
      return !isOpen(index);
    }),
  ]);
  await whenAllSaved().catch(() => {});
  await requestMain('pageIsDone', areKept.every(Boolean));
};

/** False when the letter cannot be kept, and its tab says why. One that has not changed since then is given up. */
const keepAtEnd =
  (index: string, now: Written | undefined): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    try {
      await dispatch(saveChanged(index, now));
      return true;
    } catch (error) {
      const print = now && fingerprint(now);
      if (!print || refusedAtEnd.get(index) === print) return true;
      refusedAtEnd.set(index, print);
      const routes = [`/message/:${index}`, `/messageDraft/:${index}`];
      const tab = getState().user.userTabs.find(({ route }) => routes.includes(route));
      if (tab) dispatch(userActions.createNewTab(tab));
      dispatch(tellFailure(tab?.route ?? MAIL_ROUTE, error));
      return false;
    }
  };

const reopen =
  (index: string, route: string, { draft, files, sign }: Written): AppThunk =>
  (dispatch) => {
    dispatch(messagesActions.saveMessageDraft({ index, draft }));
    dispatch(messagesActions.deleteAttachedFiles({ index, fileIndex: 'all' }));
    dispatch(messagesActions.saveAttachedFiles({ index, data: files }));
    dispatch(messagesActions.changeChoosedSign({ index, params: sign }));
    dispatch(userActions.createNewTab({ route, label: 'Черновик', parentRoute: MAIL_ROUTE }));
  };

/**
 * The tab has been closed. A letter that could not be sent or kept comes back with the reason; one that is closed again as it
 * is, and still cannot be kept, is given up.
 */
export const closeDraft =
  (index: string, route: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const now = dispatch(readLetter(index));
    // The state of the tab is dropped before a large file has been read.
    dispatch(messagesActions.holdFiles({ index, files: now?.files }));
    const messageId = now?.draft.message.Message_ID ?? '';
    const settling = dispatch(settle(index, route, now));
    closing.set(index, { messageId, now, settling });
    await settling;
    if (closing.get(index)?.settling === settling) closing.delete(index);
    dispatch(messagesActions.holdFiles({ index }));
  };

/** Before a draft is opened again: until then the store has an older version. */
export const whenClosed = async (messageId: string | null): Promise<void> => {
  const versions = [...closing.values()].filter((letter) => letter.messageId === (messageId ?? ''));
  await Promise.all(versions.map(({ settling }) => settling));
};

const settle =
  (index: string, route: string, now: Written | undefined): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const onItsWay = sending.get(index);
    if (onItsWay && !(await onItsWay)) {
      if (now) dispatch(reopen(index, route, now));
      return;
    }
    try {
      await dispatch(saveChanged(index, now));
      dispatch(forget(index));
    } catch (error) {
      const print = now && fingerprint(now);
      if (!print || refused.get(index) === print) dispatch(forget(index));
      else {
        refused.set(index, print);
        dispatch(reopen(index, route, now));
      }
      dispatch(tellFailure(route, error));
    }
  };
