import { createSelector } from '@reduxjs/toolkit';
import { groupByKey } from '../../../shared/lists';
import { previewToMail } from '../../../shared/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk, RootState } from '../../state';
import { telling } from '../../user/telling';
import { selectChosenAccount } from '../accounts/mailAccountsSlice';
import { selectListQuestion, showsThreads } from '../list/listQuestion';
import { selectShownList } from '../messagesSlice';
import { folderKey, MAIL_ROUTE, SAVED, shownListKey } from '../messagesState';
import { deleteLetters, type FolderTarget, moveLetters } from './changeLetterPlace';

const NONE: readonly number[] = [];

/** Letters that an action is for: the ticked ones, or else the selected one. */
const selectTargetIds = createSelector(
  [
    ({ messages }: RootState) => messages.checkedMessagesIds,
    ({ messages }: RootState) => messages.selectedMessageId,
  ],
  (checked, selected) => (checked.length > 0 ? checked : selected ? [selected] : NONE),
);

/** The letters themselves, also when the list has been scrolled far away from them. */
export const selectTargets = createSelector(
  [
    selectTargetIds,
    ({ messages }: RootState) =>
      messages.checkedMessagesIds.length > 0 ? undefined : selectShownList({ messages }),
    ({ messages }: RootState) => messages.lists.ticked,
    ({ messages }: RootState) => messages.messagesToView[0],
  ],
  (ids, shown, ticked, opened = []): readonly MailMessage[] => {
    const known = shown ? [...opened, ...Object.values(shown.rows)] : Object.values(ticked?.rows ?? {});
    const letters = new Map(known.map((letter) => [letter.id, letter]));
    return ids.flatMap((id) => letters.get(id) ?? []);
  },
);

/** Letters are opened with their conversation. */
export const selectIsGrouped = (state: RootState): boolean =>
  Boolean(selectChosenAccount(state)?.mailAccountCommonParams?.lettersGrouping);

/** A row of the list on the screen stands for a whole conversation. */
export const selectShowsThreads = (state: RootState): boolean =>
  showsThreads(selectListQuestion(state, shownListKey(state.messages)));

/** The list on the screen holds letters that are kept on this device alone, or what was found among them. */
export const selectShowsSaved = ({ messages }: RootState): boolean =>
  folderKey(messages.selectedFolderId, messages.selectedFolderSubtype) === SAVED &&
  (!messages.isFilterActive || messages.filter.localMessage);

/**
 * The letters of a conversation up to the last one that its row knows of: what has come since is seen neither there nor beside
 * the list. Copies of a letter follow one another.
 */
function knownTo(row: MailMessage | undefined, conversation: readonly MailMessage[]): readonly MailMessage[] {
  const last = conversation.findLastIndex(
    ({ id, Message_ID }) => id === row?.id || (Message_ID && Message_ID === row?.Message_ID),
  );
  return last === -1 ? conversation : conversation.slice(0, last + 1);
}

/** All letters that rows of the list on the screen stand for; among the saved ones, only those of them that are saved. */
const lettersOfRows =
  (rows: readonly MailMessage[]): AppThunk<Promise<readonly MailMessage[]>> =>
  async (_dispatch, getState) => {
    const state = getState();
    if (!selectShowsThreads(state)) return rows;
    const single = rows.filter(({ threadId }) => !threadId);
    const threadIds = new Set(rows.flatMap(({ threadId }) => threadId || []));
    if (threadIds.size === 0) return single;
    const stored = previewToMail(await invokeBackend('getMessagesThreadsById', [...threadIds]));
    const rowOf = new Map(rows.map((row) => [row.threadId, row]));
    const conversations = groupByKey(stored, ({ threadId }) => threadId);
    const found = [...conversations].flatMap(([id, letters]) => knownTo(rowOf.get(id), letters));
    const isSaved = shownListKey(state.messages) === SAVED;
    return [...single, ...found.filter(({ localMessage }) => !isSaved || localMessage)];
  };

const actOnRows = (
  rows: readonly MailMessage[],
  act: (letters: readonly MailMessage[]) => AppThunk<Promise<unknown>>,
): AppThunk<Promise<void>> =>
  telling(MAIL_ROUTE, async (dispatch) => {
    await dispatch(act(await dispatch(lettersOfRows(rows))));
  });

/** All letters that the rows stand for. Those are of the moment when the user was asked: `selectTargets` may give others by now. */
export const moveChosen = (rows: readonly MailMessage[], target: FolderTarget): AppThunk<Promise<void>> =>
  actOnRows(rows, (letters) => moveLetters(MAIL_ROUTE, letters, target));

export const deleteChosen = (rows: readonly MailMessage[]): AppThunk<Promise<void>> =>
  actOnRows(rows, (letters) => deleteLetters(MAIL_ROUTE, letters));
