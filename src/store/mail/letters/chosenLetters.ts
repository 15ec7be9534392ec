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
import { type Taken, withConversations } from './withConversations';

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

/** Letters are opened with their conversation. */
export const selectIsGrouped = (state: RootState): boolean =>
  Boolean(selectChosenAccount(state)?.mailAccountCommonParams?.lettersGrouping);

/** A row of the list on the screen stands for a whole conversation. */
export const selectShowsThreads = (state: RootState): boolean =>
  showsThreads(selectListQuery(state, shownListKey(state.messages)));

/** The list on the screen holds letters that are kept on this device alone, or what was found among them. */
export const selectShowsSaved = ({ messages }: RootState): boolean =>
  folderKey(messages.selectedFolderId, messages.selectedFolderSubtype) === SAVED &&
  (!messages.isFilterActive || messages.filter.localMessage);

/** Whether the row of a letter is the selected one, also when its conversation has the row of a newer letter by now. */
export const selectIsSelected = (state: RootState, { id, threadId }: MailMessage): boolean =>
  state.messages.selectedMessageId === id ||
  (selectShowsThreads(state) && threadId !== 0 && selectSelected(state)?.threadId === threadId);

/** The folders of all accounts whose letters are deleted for ever. */
export const selectTrashIds = createSelector(
  [({ messages }: RootState) => messages.folders],
  (folders): ReadonlySet<number> =>
    new Set(
      Object.values(folders).flatMap((some) =>
        some.filter(({ parsedFlags }) => parsedFlags.Trash).map(({ id }) => id),
      ),
    ),
);

/** Whether a server has the folder of the letter, and can take or give back its copy. */
export const selectHasServer = createSelector(
  [({ messages }: RootState) => messages.folders],
  (folders): (({ Folder_ID }: Pick<MailMessage, 'Folder_ID'>) => boolean) => {
    const onServers = new Set(
      Object.values(folders).flatMap((some) => some.filter(({ local }) => !local).map(({ id }) => id)),
    );
    return ({ Folder_ID }) => onServers.has(Folder_ID);
  },
);

/** Before that nobody can tell whether the letter's account has a trash. A removed account has no folders. */
export const selectAreFoldersRead = (state: RootState, { profileId }: MailMessage): boolean =>
  state.messages.folders[profileId] !== undefined || !selectAccount(state, profileId);

/** Those that an action is for whose accounts have no trash: they can only be deleted for ever. */
export const selectWithoutTrash = createSelector(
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

/** A conversation beside the list was read as it stands there: what has come since is seen in its row at most, often far away. */
const asOpened = ({ messages, user }: RootState): ((row: MailMessage) => MailMessage) => {
  const opened = (user.showRightPanel && messages.messagesToView[0]) || NONE;
  const last = opened.at(-1);
  return (row) =>
    row.threadId && row.threadId === last?.threadId ? { ...last, chainLength: opened.length } : row;
};

/** What an action takes that moves or deletes these rows. */
export const readRows =
  (rows: readonly MailMessage[]): AppThunk<Promise<Taken>> =>
  (dispatch, getState) =>
    dispatch(readWhole(rows, selectShowsThreads(getState()) ? rows.map(asOpened(getState())) : rows));

/**
 * All letters that rows of the list on the screen stand for, as the store has them now. Among the saved ones that are only those
 * of them that are saved, and in the trash those that lie there too: a folder may have become the trash only later.
 */
const readWhole =
  (rows: readonly MailMessage[], seen = rows): AppThunk<Promise<Taken>> =>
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

/** Conversations that are left alone are told. */
export const actOn = (
  route: string,
  taken: Promise<Taken>,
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

/** What `readRows` gave when the user was asked, or gives now where he is not asked. */
export const moveChosen =
  (taken: Promise<Taken>, target: FolderTarget): AppThunk<Promise<void>> =>
  (dispatch, getState) => {
    const from = { ...target, shownFolderId: getState().messages.selectedFolderId };
    return dispatch(actOn(MAIL_ROUTE, taken, (letters) => moveLetters(MAIL_ROUTE, letters, from)));
  };

/** Each goes to the trash of its own account. */
export const throwAwayChosen = (taken: Promise<Taken>): AppThunk<Promise<void>> =>
  actOn(MAIL_ROUTE, taken, (letters) => throwAwayLetters(MAIL_ROUTE, letters));

export const deleteChosen = (taken: Promise<Taken>): AppThunk<Promise<void>> =>
  actOn(MAIL_ROUTE, taken, (letters) => deleteLetters(MAIL_ROUTE, letters));

/** Only those that a server could have: the others stay as they are. */
export const keepChosen =
  (taken: Promise<Taken>, isKeptHere: boolean): AppThunk<Promise<void>> =>
  (dispatch, getState) =>
    dispatch(
      actOn(MAIL_ROUTE, taken, (letters) =>
        setLocalOnly(MAIL_ROUTE, letters.filter(selectHasServer(getState())), isKeptHere),
      ),
    );

/** With all letters of their conversations: the rows change at once. */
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
