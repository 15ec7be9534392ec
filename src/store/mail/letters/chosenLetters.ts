import { createSelector } from '@reduxjs/toolkit';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk, RootState } from '../../state';
import { telling } from '../../user/telling';
import { selectChosenAccount } from '../accounts/mailAccountsSlice';
import { selectListQuestion, showsThreads } from '../list/listQuestion';
import { selectShownList } from '../messagesSlice';
import { folderKey, MAIL_ROUTE, SAVED, shownListKey } from '../messagesState';
import { deleteLetters, type FolderTarget, moveLetters } from './changeLetterPlace';
import { withConversations } from './withConversations';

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

/** All letters that rows of the list on the screen stand for; among the saved ones, only those of them that are saved. */
const lettersOfRows =
  (rows: readonly MailMessage[]): AppThunk<Promise<readonly MailMessage[]>> =>
  async (_dispatch, getState) => {
    const state = getState();
    if (!selectShowsThreads(state)) return rows;
    const letters = await withConversations(rows);
    const isSaved = shownListKey(state.messages) === SAVED;
    return letters.filter(({ localMessage }) => !isSaved || localMessage);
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
