import { timestampOf } from '../../../shared/timestampOf';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import { flushEditors } from '../../richText/openEditors';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { AppThunk, RootState } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { tellFailure } from '../../user/tellFailure';
import { telling } from '../../user/telling';
import { userActions } from '../../user/userSlice';
import { answerWithLetter } from '../../webApi/letterCommands';
import { whenAllSaved } from '../accounts/changeAccount';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { applySyncChanges } from '../folders/synchronise';
import { replaceShown } from '../list/showLetter';
import { messagesActions } from '../messagesSlice';
import { type AttachedFile, MAIL_ROUTE } from '../messagesState';
import { noteBesideDraft } from './besideDrafts';
import { attachmentsFor } from './inlineImages';
import { showInsertedAgain } from './insertedPictures';
import { flushLetter, releaseLetter } from './letterEditors';
import { withCarriedPictures } from './letterPictures';
import { newMessageId } from './openNewLetter';
import { forgetUnfinished, noteUnfinished, readUnfinished, type Written } from './unfinishedLetters';

/** What the store has of each letter being written, or what the letter began with. */
interface Kept {
  readonly print: string;
  /** How the stored draft is kept; nothing while there is none. */
  readonly encrypt?: boolean;
  /** Where it stands. */
  readonly row?: Row;
}
type Row = Pick<MailMessage, 'id' | 'Folder_ID' | 'Message_ID'>;
type NotedRow = Pick<Row, 'id' | 'Message_ID'>;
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
/** What notes each of them every few seconds. */
const noting = new Map<string, ReturnType<typeof setInterval>>();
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
  (index: string, { draft }: Written): AppThunk<Row> =>
  (_dispatch, getState) =>
    written(getState(), index)?.draft.message ?? kept.get(index)?.row ?? draft.message;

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
  const { print, encrypt = now.draft.encrypt, row = now.draft.message } = kept.get(index) ?? {};
  const isGone = Boolean(row.id) && !selectAccount(state, now.draft.message.profileId);
  return print === fingerprint(now) && encrypt === now.draft.encrypt && !isGone;
};

const NO_ACCOUNT = {
  title: 'Письмо не сохранено: его почтовый аккаунт удалён',
  text: 'Выберите другого отправителя, чтобы сохранить или отправить письмо.',
  service: 'Почта',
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
    clearInterval(noting.get(index));
    for (const known of [kept, saving, sending, sent, noting, refused, refusedAtEnd]) known.delete(index);
    forgetUnfinished(index);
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
      isBeingSent,
    });
    if (!data?.status) throw errorMsgs;
    const { messageId, msgId, profileChanges } = data;
    const folderId = profileChanges?.folderChanges.at(-1)?.folderId;
    const row = { id: msgId ?? id, Folder_ID: folderId ?? Folder_ID, Message_ID: messageId ?? Message_ID };
    kept.set(index, { print: fingerprint(now), encrypt, row });
    forgetUnfinished(index);
    dispatch(messagesActions.saveMessageId({ index, messageId, id: msgId, folderId }));
    if (row.id !== id)
      void dispatch(replaceShown(id, isBeingSent ? undefined : { ...message, ...row, threadId: 0 }));
    dispatch(applySyncChanges([data]));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
    if (errorMsgs?.length) dispatch(tellFailure(MAIL_ROUTE, errorMsgs));
    if (row.id) await noteBeside(row, now, message);
  };

const noteBeside = (
  row: NotedRow,
  { draft: { quotedIds, sign, encrypt }, sign: signature }: Written,
  replaced?: NotedRow,
): Promise<void> =>
  noteBesideDraft(row, { quotedIds, sign: signature, protection: { sign, encrypt } }, replaced);

const saveChanged =
  (index: string, now: Written | undefined, isBeingSent = false): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (!now || sent.has(index)) return;
    const isStored = () => Boolean(dispatch(lastVersion(index, now)).id);
    const isSafe = () => isKept(getState(), index, now) && (!isBeingSent || isStored());
    if (isSafe()) {
      forgetUnfinished(index);
      const row = dispatch(lastVersion(index, now));
      // The letter is stored, but its choice of signature may have changed.
      if (row.id) await noteBeside(row, now);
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

/** A sudden end of the program takes nothing of the letter that has been written before this. */
export const noteWriting =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const now = dispatch(readLetter(index));
    if (!now || sending.has(index)) return;
    if (isKept(getState(), index, now)) forgetUnfinished(index);
    else await noteUnfinished(index, now);
  };

/** As much as a sudden end of the program may take from somebody who writes on and on. */
const NOTED_EACH_MS = 3000;

/** As long as the letter is open, also behind another tab: when that was chosen, there may have been no room to store it. */
export const keepNoting =
  (index: string): AppThunk =>
  (dispatch) => {
    if (noting.has(index)) return;
    noting.set(
      index,
      setInterval(() => void dispatch(noteWriting(index)), NOTED_EACH_MS),
    );
  };

/** Large files of other letters lie in a folder that no start finds again. */
async function withoutLost(
  now: Written,
): Promise<{ readonly found: Written; readonly lost: readonly string[] }> {
  const isThere = async ({ path }: AttachedFile): Promise<boolean> => {
    if (!path) return true;
    const { data } = await invokeBackend('getPropertiesByFilePath', { file: path });
    return Boolean(data?.length);
  };
  const areThere = await Promise.all(now.files.map((file) => isThere(file).catch(() => false)));
  const lost = now.files.filter((_, place) => !areThere[place]).map(({ name }) => name);
  return { found: { ...now, files: now.files.filter((_, place) => areThere[place]) }, lost };
}

/** The program starts: letters that its last end has cut off wait in tabs of their own. */
export const reopenUnfinished = (): AppThunk<Promise<void>> =>
  telling(MAIL_ROUTE, async (dispatch, getState) => {
    for (const unfinished of await invokeBackend('getUnfinishedLetters')) {
      const now = readUnfinished(unfinished);
      // The key may be that of a draft or of a service, which can come again.
      const index = newMessageId(getState());
      if (now) {
        const { found, lost } = await withoutLost(now);
        await showInsertedAgain(index, found.files).catch((error: unknown) => console.error(error));
        // A stored draft that still has its files stays beside it.
        const message = { ...found.draft.message, ...(lost.length > 0 && { id: 0, Message_ID: index }) };
        const written = { ...found, draft: { ...found.draft, message } };
        const route = `/message/:${index}`;
        // Whatever it began with: it is worth keeping.
        kept.set(index, { print: '' });
        dispatch(reopen(index, route, written, 'Незаконченное письмо восстановлено'));
        const title = `Не восстановлены вложения: ${lost.join(', ')}`;
        const notice = { title, text: 'Прикрепите их ещё раз', service: 'Почта', timestamp: timestampOf() };
        if (lost.length > 0) dispatch(tellFailure(route, [notice]));
        await noteUnfinished(index, written);
      }
      await invokeBackend('forgetUnfinishedLetter', unfinished.key);
    }
  });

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
      // A letter that could not be kept has its tab again.
      return !isOpen(index);
    }),
  ]);
  await whenAllSaved().catch(() => {});
  if (sending.size > 0) await invokeBackend('settleLetters').catch(() => {});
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
      dispatch(tellFailure(tab?.route ?? MAIL_ROUTE, error));
      if (tab) dispatch(tellOfWaiting(tab.route, now));
      return false;
    }
  };

/** Whoever looks at another tab goes on there, and hears where the letter is. */
const tellOfWaiting =
  (route: string, { draft }: Written, title = 'Письмо не сохранено и не отправлено'): AppThunk =>
  (dispatch, getState) => {
    if (selectCurrentRoute(getState()) === route) return;
    const text = `Оно ждёт в своей вкладке: «${draft.message.Subject || 'Без темы'}»`;
    dispatch(tellFailure('global', [{ title, text, service: 'Почта', timestamp: timestampOf() }]));
  };

/** A letter of which the user thinks that it is done with waits behind the shown tab. */
const reopen =
  (index: string, route: string, now: Written, title?: string): AppThunk =>
  (dispatch) => {
    const { draft, files, sign } = now;
    dispatch(messagesActions.saveMessageDraft({ index, draft }));
    dispatch(messagesActions.deleteAttachedFiles({ index, fileIndex: 'all' }));
    dispatch(messagesActions.saveAttachedFiles({ index, data: files }));
    dispatch(messagesActions.changeChoosedSign({ index, params: sign }));
    const tab = { route, label: 'Черновик', parentRoute: MAIL_ROUTE };
    dispatch(userActions.createNewTab({ ...tab, isBehind: true }));
    dispatch(userActions.markTab(route));
    dispatch(tellOfWaiting(route, now, title));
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

/** Letters that are closed just now and of which this row is a version: by itself, or by the Message-ID that they alone have. */
const closingVersions = ({ id, Message_ID }: NotedRow) =>
  [...closing].filter(
    ([index, { messageId, now }]) =>
      [now?.draft.message.id, kept.get(index)?.row?.id].includes(id) || messageId === (Message_ID ?? ''),
  );

/** Its tab has been closed, and its server takes its time. */
export const isOnItsWay = (draft: NotedRow): boolean =>
  closingVersions(draft).some(([index]) => sending.has(index));

/** Before a draft is opened again: until then the store has an older version. */
export const whenClosed = async (draft: NotedRow): Promise<void> => {
  await Promise.all(closingVersions(draft).map(([, { settling }]) => settling));
};

const settle =
  (index: string, route: string, now: Written | undefined): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const onItsWay = sending.get(index);
    if (onItsWay && !(await onItsWay)) {
      if (now) dispatch(reopen(index, route, now, 'Письмо не отправлено'));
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
