import { createSelector } from '@reduxjs/toolkit';
import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk, RootState } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { selectAccount, selectChosenAccount } from '../accounts/mailAccountsSlice';
import { selectListQuery, showsThreads } from '../list/listQuery';
import { messagesActions, selectShownList } from '../messagesSlice';
import { folderKey, type LetterList, MAIL_ROUTE, SAVED, shownListKey } from '../messagesState';
import { setLocalOnly } from './setLocalOnly';
import { asNewestVersion } from './asNewestVersion';
import {
  deleteLetters,
  type FolderTarget,
  moveLetters,
  throwAwayLetters,
  trashOf,
} from './changeLetterPlace';
import { markRead } from './markRead';
import { type ActionLetters, withConversations } from './withConversations';

const NONE: readonly MailMessage[] = [];

const pick = (ids: readonly number[], known: readonly MailMessage[]): readonly MailMessage[] => {
  const letters = new Map(known.map((letter) => [letter.id, letter]));
  return ids.flatMap((id) => letters.get(id) ?? []);
};
const rowsOf = (list: LetterList | undefined) => Object.values(list?.rows ?? {});

/** The ticked letters, also when the list has been scrolled far away from them. */
export const selectTicked = createSelector(
  [
    ({ messages }: RootState) => messages.checkedMessagesIds,
    ({ messages }: RootState) => messages.lists.chosen,
  ],
  (ids, chosen) => pick(ids, rowsOf(chosen)),
);

export const selectSelected = createSelector(
  [
    ({ messages }: RootState) => messages.selectedMessageId,
    ({ messages }: RootState) => messages.messagesToView[0],
    ({ messages }: RootState) => messages.lists.chosen,
    selectShownList,
  ],
  (id, opened = [], chosen, shown): MailMessage | undefined =>
    id ? pick([id], [...opened, ...rowsOf(chosen), ...rowsOf(shown)])[0] : undefined,
);

/** Letters that an action is for: the ticked ones, or else the selected one. */
export const selectTargets = createSelector(
  [
    selectTicked,
    (state: RootState) => (state.messages.checkedMessagesIds.length > 0 ? undefined : selectSelected(state)),
  ],
  (ticked, selected) => (ticked.length > 0 ? ticked : selected ? [selected] : NONE),
);

/** Whether letters are opened with their whole conversation. */
export const selectIsGrouped = (state: RootState): boolean =>
  Boolean(selectChosenAccount(state)?.mailAccountCommonParams?.lettersGrouping);

/** Whether each row of the list on the screen is a whole conversation. */
export const selectShowsThreads = (state: RootState): boolean =>
  showsThreads(selectListQuery(state, shownListKey(state.messages)));

/** Whether the list on the screen shows letters that are kept on this device alone, or search results among them. */
export const selectShowsSaved = ({ messages }: RootState): boolean =>
  folderKey(messages.selectedFolderId, messages.selectedFolderSubtype) === SAVED &&
  (!messages.isFilterActive || messages.filter.localMessage);

/** Whether the row of a letter is selected. A conversation stays selected when its row changes to a newer letter. */
export const selectIsSelected = (state: RootState, { id, threadId }: MailMessage): boolean =>
  state.messages.selectedMessageId === id ||
  (selectShowsThreads(state) && threadId !== 0 && selectSelected(state)?.threadId === threadId);

/** Ids of the trash folders of all accounts. Deleting letters there deletes them for ever. */
export const selectTrashIds = createSelector(
  [({ messages }: RootState) => messages.folders],
  (folders): ReadonlySet<number> =>
    new Set(
      Object.values(folders).flatMap((some) =>
        some.filter(({ parsedFlags }) => parsedFlags.Trash).map(({ id }) => id),
      ),
    ),
);

/** Returns a function that tells whether the folder of a letter exists on a server. */
export const selectHasServer = createSelector(
  [({ messages }: RootState) => messages.folders],
  (folders): (({ Folder_ID }: Pick<MailMessage, 'Folder_ID'>) => boolean) => {
    const onServers = new Set(
      Object.values(folders).flatMap((some) => some.filter(({ local }) => !local).map(({ id }) => id)),
    );
    return ({ Folder_ID }) => onServers.has(Folder_ID);
  },
);

/**
 * Whether the folders of the letter's account are loaded; only then it is known whether there is a trash. A removed account has
 * no folders to wait for.
 */
export const selectAreFoldersRead = (state: RootState, { profileId }: MailMessage): boolean =>
  state.messages.folders[profileId] !== undefined || !selectAccount(state, profileId);

/** The ticked or selected letters of accounts without a trash, which can only be deleted for ever. */
export const selectOnlyDeletableForever = createSelector(
  [selectTargets, ({ messages }: RootState) => messages.folders],
  (letters, folders) => {
    const haveTrash = new Set(
      Object.keys(folders)
        .filter((id) => trashOf(folders[Number(id)]))
        .map(Number),
    );
    return letters.filter(({ profileId }) => !haveTrash.has(profileId));
  },
);

/**
 * Returns a function that replaces the row of the conversation opened beside the list by the last letter shown there. An action
 * then leaves out letters that have arrived since, which the user may not have seen.
 */
const asOpened = ({ messages, user }: RootState): ((row: MailMessage) => MailMessage) => {
  const opened = (user.showRightPanel && messages.messagesToView[0]) || NONE;
  const last = opened.at(-1);
  return (row) =>
    row.threadId && row.threadId === last?.threadId ? { ...last, chainLength: opened.length } : row;
};

/** Reads the letters that will be moved or deleted with these rows. */
export const readRows =
  (rows: readonly MailMessage[]): AppThunk<Promise<ActionLetters>> =>
  (dispatch, getState) =>
    dispatch(readWhole(rows, selectShowsThreads(getState()) ? rows.map(asOpened(getState())) : rows));

/**
 * Reads all letters that rows of the list on the screen stand for, such as those of a conversation. In the list of letters saved
 * on this device, these are only saved letters. For rows in the trash, they are only letters in the trash.
 */
const readWhole =
  (rows: readonly MailMessage[], seen = rows): AppThunk<Promise<ActionLetters>> =>
  async (dispatch, getState) => {
    const state = getState();
    if (!selectShowsThreads(state)) {
      const letters = await Promise.all(rows.map((row) => dispatch(asNewestVersion(row))));
      return { letters, changed: 0 };
    }
    const isSaved = shownListKey(state.messages) === SAVED;
    const trash = selectTrashIds(state);
    const areInTrash = rows.every(({ Folder_ID }) => trash.has(Folder_ID));
    return withConversations(
      seen,
      ({ localMessage, Folder_ID }) => (!isSaved || localMessage) && (!areInTrash || trash.has(Folder_ID)),
    );
  };

/** Runs `act` on the letters. Conversations that have changed since the user saw them are left out, with a notice. */
export const actOn = (
  route: string,
  taken: Promise<ActionLetters>,
  act: (letters: readonly MailMessage[]) => AppThunk<Promise<unknown>>,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    const { letters, changed } = await taken;
    if (changed > 0) {
      dispatch(messagesActions.markListsStale(undefined));
      dispatch(notifyFailure(route, [hasChanged(changed)]));
    }
    if (letters.length > 0) await dispatch(act(letters));
  });

const hasChanged = (count: number) => ({
  title: count > 1 ? `Изменились цепочки писем: ${count}` : 'Цепочка писем изменилась',
  text: 'Эти письма остались на месте. Посмотрите на них ещё раз',
  service: SECTION.mail,
  timestamp: timestampOf(),
});

/**
 * Moves letters to a folder. `taken` is the result of `readRows`. If the user is asked first, call `readRows` before the
 * question, so that only letters which the user has seen are moved.
 */
export const moveChosen =
  (taken: Promise<ActionLetters>, target: FolderTarget): AppThunk<Promise<void>> =>
  (dispatch, getState) => {
    const from = { ...target, shownFolderId: getState().messages.selectedFolderId };
    return dispatch(actOn(MAIL_ROUTE, taken, (letters) => moveLetters(MAIL_ROUTE, letters, from)));
  };

/** Moves each letter to the trash of its own account. */
export const throwAwayChosen = (taken: Promise<ActionLetters>): AppThunk<Promise<void>> =>
  actOn(MAIL_ROUTE, taken, (letters) => throwAwayLetters(MAIL_ROUTE, letters));

export const deleteChosen = (taken: Promise<ActionLetters>): AppThunk<Promise<void>> =>
  actOn(MAIL_ROUTE, taken, (letters) => deleteLetters(MAIL_ROUTE, letters));

/** Keeps letters on this device alone, or puts them back on their servers. Letters in local folders are skipped. */
export const setChosenLocalOnly =
  (taken: Promise<ActionLetters>, isKeptHere: boolean): AppThunk<Promise<void>> =>
  (dispatch, getState) =>
    dispatch(
      actOn(MAIL_ROUTE, taken, (letters) =>
        setLocalOnly(MAIL_ROUTE, letters.filter(selectHasServer(getState())), isKeptHere),
      ),
    );

/** Marks letters as read or unread: the rows at once, then all letters of their conversations. */
export const markChosenRead =
  (rows: readonly MailMessage[], isViewed: boolean): AppThunk<Promise<void>> =>
  async (dispatch) => {
    dispatch(messagesActions.changeReadMessages({ ids: rows.map(({ id }) => id), isViewed }));
    const isDone = await dispatch(
      withFailureNotice(MAIL_ROUTE, async () => {
        const { letters, changed } = await dispatch(readWhole(rows));
        return (await dispatch(markRead(MAIL_ROUTE, letters, isViewed))) && changed === 0;
      }),
    );
    if (!isDone) dispatch(messagesActions.markListsStale(undefined));
  };
