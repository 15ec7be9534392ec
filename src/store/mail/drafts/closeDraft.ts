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
import { deleteRecoveryNote, type DraftSnapshot } from './draftRecovery';

type NotedRow = Omit<DraftRow, 'Folder_ID'>;

/** A letter whose tab is closed while it is still being sent or stored. */
interface Closed {
  readonly messageId: string;
  readonly now?: DraftSnapshot;
  readonly settling: Promise<void>;
}
const closing = new Map<string, Closed>();

/** The tab of a letter; undefined if it is closed, even if the draft is still in the state. */
const tabOf = ({ user }: RootState, index: string): UserTab | undefined =>
  user.userTabs.find(({ route }) => [`/message/:${index}`, `/messageDraft/:${index}`].includes(route));

/**
 * Ends the autosave of a closed letter, and deletes its state, its editors and its copy for recovery after a crash. If a web
 * service has requested the letter, the service is told whether it was sent.
 */
const forget =
  (index: string): AppThunk =>
  (dispatch) => {
    dispatch(answerWithLetter(index, letterState(index).isSent ?? false));
    clearInterval(letterState(index).noting);
    dropLetterState(index);
    deleteRecoveryNote(index);
    releaseLetter(index);
  };

/**
 * Stores all letters being written before the program ends, then tells the main process whether all could be stored. Letters that
 * are being sent are stored too; their drafts are deleted once they are sent.
 */
export const keepAllDrafts = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  // Flush all editors, because mail signatures in the settings have some as well.
  flushEditors();
  const isOpen = (index: string): boolean => tabOf(getState(), index) !== undefined;
  const open = Object.keys(getState().messages.messageDrafts).filter(isOpen);
  const closed = [...closing].filter(([index]) => !open.includes(index));
  const areKept = await Promise.all([
    ...open.map((index) => dispatch(keepAtEnd(index, dispatch(readLetter(index))))),
    ...closed.map(async ([index, { now, settling }]) => {
      if (letterState(index).sending) return dispatch(keepAtEnd(index, now));
      await settling;
      // If the letter could not be stored, its tab was opened again.
      return !isOpen(index);
    }),
  ]);
  await whenAllSaved().catch(() => {});
  if (isAnyBeingSent()) await invokeBackend('settleLetters').catch(() => {});
  await requestMain('pageIsDone', areKept.every(Boolean));
};

/**
 * Stores a letter before the program ends. If that fails, shows the reason in its tab and returns false, so that the program
 * stays open. If the user ends the program again without changing the letter, returns true although it is not stored.
 */
const keepAtEnd =
  (index: string, now: DraftSnapshot | undefined): AppThunk<Promise<boolean>> =>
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
 * Stores a letter after its tab was closed. If it cannot be stored or sent, the tab opens again with the reason. If the user then
 * closes it without a change and storing fails again, the letter is discarded.
 */
export const closeDraft =
  (index: string, route: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const now = dispatch(readLetter(index));
    // Keep the temporary copies of attached files. They would otherwise be deleted with the state of the tab, while large files
    // are still being read.
    dispatch(messagesActions.holdFiles({ index, files: now?.files }));
    const messageId = now?.draft.message.Message_ID ?? '';
    const settling = dispatch(settle(index, route, now));
    closing.set(index, { messageId, now, settling });
    await settling;
    if (closing.get(index)?.settling === settling) closing.delete(index);
    dispatch(messagesActions.holdFiles({ index }));
  };

/** Returns those letters in `closing` that the given draft is a stored version of. Their row ids or Message-IDs are the same. */
const closingVersions = ({ id, Message_ID }: NotedRow) =>
  [...closing].filter(
    ([index, { messageId, now }]) =>
      [now?.draft.message.id, letterState(index).kept?.row?.id].includes(id) ||
      messageId === (Message_ID ?? ''),
  );

/** Whether the letter is still being sent after its tab was closed. */
export const isOnItsWay = (draft: NotedRow): boolean =>
  closingVersions(draft).some(([index]) => letterState(index).sending);

/** Resolves when a closed draft is stored. If it were opened earlier, the user would see an older version. */
export const whenClosed = async (draft: NotedRow): Promise<void> => {
  await Promise.all(closingVersions(draft).map(([, { settling }]) => settling));
};

const settle =
  (index: string, route: string, now: DraftSnapshot | undefined): AppThunk<Promise<void>> =>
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
