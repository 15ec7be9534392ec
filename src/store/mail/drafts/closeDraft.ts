import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import { flushEditors } from '../../richText/openEditors';
import type { AppThunk, RootState } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import type { UserTab } from '../../user/userState';
import { answerWithLetter } from '../../webApi/letterCommands';
import { whenAllSaved } from '../accounts/changeAccount';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { releaseLetter } from './letterEditors';
import {
  changeLetterState,
  type DraftRow,
  dropLetterState,
  isAnyBeingSent,
  letterState,
} from './letterStates';
import { reopenDraft, tellOfWaiting } from './reopenDraft';
import { fingerprint, readLetter, saveChanged } from './saveDraft';
import { forgetUnfinished, type Written } from './draftRecovery';

type NotedRow = Omit<DraftRow, 'Folder_ID'>;

/** Letters whose tabs have been closed and that are still being stored, or sent before that. */
interface Closed {
  readonly messageId: string;
  readonly now?: Written;
  readonly settling: Promise<void>;
}
const closing = new Map<string, Closed>();

/** The tab of a letter. What is stored of one that was closed stays for a moment, and is none any more. */
const tabOf = ({ user }: RootState, index: string): UserTab | undefined =>
  user.userTabs.find(({ route }) => [`/message/:${index}`, `/messageDraft/:${index}`].includes(route));

/** Nothing more is done with a letter: whoever has asked for it hears what became of it. */
const forget =
  (index: string): AppThunk =>
  (dispatch) => {
    dispatch(answerWithLetter(index, letterState(index).isSent ?? false));
    clearInterval(letterState(index).noting);
    dropLetterState(index);
    forgetUnfinished(index);
    releaseLetter(index);
  };

/**
 * The program ends and waits for the answer. Letters on their way are kept, too, also those whose tabs have been closed:
 * whoever sends them removes their drafts when they have arrived.
 */
export const keepAllDrafts = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  // Mail signatures have editors, too.
  flushEditors();
  const isOpen = (index: string): boolean => tabOf(getState(), index) !== undefined;
  const open = Object.keys(getState().messages.messageDrafts).filter(isOpen);
  const closed = [...closing].filter(([index]) => !open.includes(index));
  const areKept = await Promise.all([
    ...open.map((index) => dispatch(keepAtEnd(index, dispatch(readLetter(index))))),
    ...closed.map(async ([index, { now, settling }]) => {
      if (letterState(index).sending) return dispatch(keepAtEnd(index, now));
      await settling;
      // A letter that could not be kept has its tab again.
      return !isOpen(index);
    }),
  ]);
  await whenAllSaved().catch(() => {});
  if (isAnyBeingSent()) await invokeBackend('settleLetters').catch(() => {});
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
      if (!print || letterState(index).refusedAtEnd === print) return true;
      changeLetterState(index, { refusedAtEnd: print });
      const tab = tabOf(getState(), index);
      dispatch(notifyFailure(tab?.route ?? MAIL_ROUTE, error));
      if (tab) dispatch(tellOfWaiting(tab.route, now));
      return false;
    }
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
      [now?.draft.message.id, letterState(index).kept?.row?.id].includes(id) ||
      messageId === (Message_ID ?? ''),
  );

/** Its tab has been closed, and its server takes its time. */
export const isOnItsWay = (draft: NotedRow): boolean =>
  closingVersions(draft).some(([index]) => letterState(index).sending);

/** Before a draft is opened again: until then the store has an older version. */
export const whenClosed = async (draft: NotedRow): Promise<void> => {
  await Promise.all(closingVersions(draft).map(([, { settling }]) => settling));
};

const settle =
  (index: string, route: string, now: Written | undefined): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const onItsWay = letterState(index).sending;
    if (onItsWay && !(await onItsWay)) {
      if (now) dispatch(reopenDraft(index, route, now, 'Письмо не отправлено'));
      return;
    }
    try {
      await dispatch(saveChanged(index, now));
      dispatch(forget(index));
    } catch (error) {
      const print = now && fingerprint(now);
      if (!print || letterState(index).refused === print) dispatch(forget(index));
      else {
        changeLetterState(index, { refused: print });
        dispatch(reopenDraft(index, route, now));
      }
      dispatch(notifyFailure(route, error));
    }
  };
