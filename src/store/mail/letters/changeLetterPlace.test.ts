/*
 * Checks which letters are really sent to the backend when rows are moved, deleted, thrown away or
 * kept on the device, and what the store holds afterwards. Tests usually fill the shown list with
 * `choose`, turn the ticked rows into letters through `chosen`, dispatch an action and inspect the
 * calls to `ask`, the one replacement for all backend requests. Order matters: the folder must be
 * chosen before `choose`, because the list key depends on it, and `chosen` reads the state at the
 * moment it is called. Each test programs `ask` anew after `mockReset`, so no reply carries over.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { DeleteMessagesRequest, MessageRef, MoveMessagesRequest } from '../../../types/mailRequests';
import type { StoredPreview } from '../../../types/messagePreview';
import { FolderFlag, FolderSubtype } from '../../../constants/mailFlags';
import { previewToMail } from '../../../shared/mail/mailMessages';
import { contactsSlice } from '../../contacts/contactsSlice';
import { type AppStore, createAppStore } from '../../createAppStore';
import { newestVersion } from '../../requests/drafts';
import { applySearch } from '../../searchActions';
import { mailAccountsActions, mailAccountsSlice } from '../accounts/mailAccountsSlice';
import { messagesActions, messagesSlice } from '../messagesSlice';
import { MAIL_ROUTE, type MailFolderEntry, shownListKey } from '../messagesState';
import { setLocalOnly } from './setLocalOnly';
import { deleteLetters, moveLetters } from './changeLetterPlace';
import {
  deleteChosen,
  setChosenLocalOnly,
  moveChosen,
  readRows,
  selectShowsSaved,
  selectTargets,
  selectOnlyDeletableForever,
  throwAwayChosen,
} from './chosenLetters';

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }));
vi.mock('../../requests/invokeBackend', () => ({ invokeBackend: ask }));
// Has no default reply. It is needed only for letters in a drafts folder, so the draft test alone
// gives it a value.
vi.mock('../../requests/drafts', () => ({ newestVersion: vi.fn() }));

/**
 * The shared folder 3, account 1 and thread 7 match what `beforeEach` chooses; tests override
 * single fields to place a letter elsewhere.
 */
const aRow = (id: number) => ({ id, folderId: 3, accountId: 1, threadId: 7, references: [] });
/** Letters of a conversation, each given by its id and date. */
const aThread = (...letters: (readonly [id: number, date: string])[]) =>
  letters.map(([id, date]) => ({ ...aRow(id), date, messageId: `${id}@x`, chainLength: letters.length }));
let store: AppStore;
const chosen = () => store.dispatch(readRows(selectTargets(store.getState())));

/** Fills the folder with `count` letters and ticks them all. */
function choose(count: number, habits: object = {}): void {
  const account = { id: 1, mailAccountCommonParams: habits } as unknown as MailAccountRecord;
  // Ids run from 1 to `count`. The date '2' equals that of letter 1 in the conversations built
  // with `aThread`, which decides which of their letters count as newer than the row.
  const preview = Array.from({ length: count }, (_, id) => ({
    ...aRow(id + 1),
    date: '2',
  })) as unknown as StoredPreview[];
  store.dispatch(mailAccountsActions.saveMailAccount([account]));
  // The key belongs to whatever is shown now, so a folder chosen after this call would show a
  // different list, without these letters.
  const list = shownListKey(store.getState().messages);
  store.dispatch(messagesActions.setMessages({ list, count, preview }));
  store.dispatch(messagesActions.setCheckedMessages(preview.map(({ id }) => id)));
}

beforeEach(() => {
  store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  store.dispatch(mailAccountsActions.saveChoosedMailAccountId(1));
  store.dispatch(messagesActions.chooseFolder({ id: 3 }));
});

it('takes the copies of a letter together, however many letters there are', async () => {
  // Makes 134 messages with three copies each, spread over folders 3, 4 and 5. A cut after 200
  // letters would separate the copies of the 67th message, so the portion has to run on to 201.
  const rows = Array.from({ length: 402 }, (_, index) => ({
    ...{ ...aRow(index + 1), folderId: 3 + (index % 3) },
    ...{ date: '2', messageId: `${Math.floor(index / 3)}@x` },
  }));
  const taken: MessageRef[][] = [];
  ask.mockReset().mockImplementation((_, { messagesToMove }: MoveMessagesRequest) => {
    // Requests that carry no `messagesToMove` are not moves and must not be counted as portions.
    if (messagesToMove) taken.push([...messagesToMove]);
    return Promise.resolve({ data: { status: true, suberrors: [] } });
  });
  const letters = previewToMail(rows as unknown as StoredPreview[]);
  await store.dispatch(moveLetters(MAIL_ROUTE, letters, { targetAccountId: 1, targetFolderId: 9 }));
  expect(taken.map(({ length }) => length)).toEqual([201, 201]);
});

it('gives up where a server refuses everything, and tells the reason once', async () => {
  const failure = { title: 'Не удалось удалить письмо', text: 'Нет связи' };
  const sent: number[] = [];
  ask.mockReset().mockImplementation((_, { messagesToRemove }: DeleteMessagesRequest) => {
    sent.push(messagesToRemove.length);
    // The first portion, ids 1 to 200, is removed in full. From the second on nothing is removed
    // and an error comes back, which `takeAway` reports as hopeless.
    const removed = messagesToRemove.map(({ id }) => id).filter((id) => id <= 200);
    const folderChanges = [{ folderId: 3, recieved: [], changed: [], removed }];
    const data = { status: true, suberrors: [], profileChanges: { accountId: 1, folderChanges } };
    return Promise.resolve({ data, errorMsgs: removed.length > 0 ? [] : [failure] });
  });
  choose(1000);
  await store.dispatch(deleteChosen(chosen()));
  // Of the five possible portions the last two are never requested. The 800 letters that were not
  // removed, including those 400, must still be ticked.
  expect(sent).toEqual([200, 200, 200]);
  const { messages, user } = store.getState();
  expect(Object.values(user.errors).flat()).toEqual([expect.objectContaining(failure)]);
  expect(messages.checkedMessagesIds, 'nobody has to choose again what has stayed').toHaveLength(800);
  // `endRemoval` has to balance each `beginRemoval` even for portions that failed; a count above 0
  // would mean a removal that never ends.
  expect(messages).toMatchObject({ removalsUnderWay: 0, longAction: undefined, needToRefreshFolders: true });
});

it('deletes a draft that was stored anew just before the click', async () => {
  ask.mockReset().mockResolvedValue({});
  const drafts = { id: 3, flags: FolderFlag.FolderFlagDrafts, parsedFlags: {} } as MailFolderEntry;
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [drafts] }));
  choose(1);
  // The list still shows row 1 while the newest version is row 8. A request with id 1 would name a
  // row that the last save has replaced.
  vi.mocked(newestVersion).mockResolvedValueOnce(8);
  await store.dispatch(deleteChosen(chosen()));
  const messagesToRemove = [expect.objectContaining({ id: 8 })];
  expect(ask).toHaveBeenCalledWith('deleteMessage', expect.objectContaining({ messagesToRemove }));
});

it('lets no account wait for the server of another one', async () => {
  const failure = { title: 'Не удалось удалить письмо', text: 'Нет связи' };
  let fail = (_: unknown) => {};
  // Account 1 gets a promise that stays pending until the test calls `fail`, while account 2 is
  // answered at once.
  ask
    .mockReset()
    .mockImplementation((_, { accountId }: DeleteMessagesRequest) =>
      accountId === 1 ? new Promise((_resolve, reject) => (fail = reject)) : Promise.resolve({}),
    );
  const rows = [aRow(1), { ...aRow(2), accountId: 2 }] as unknown as StoredPreview[];
  const deleting = store.dispatch(deleteLetters(MAIL_ROUTE, previewToMail(rows)));
  // Accounts are handled in ascending order, so if they were served one after another, the pending
  // account 1 would hold back the second call and this wait would time out.
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  fail([failure]);
  expect(await deleting).toBe(false);
  expect(store.getState().user.errors[MAIL_ROUTE]).toMatchObject([failure]);
});

it('deletes of a saved conversation only what is saved: the server has the others', async () => {
  ask.mockReset().mockImplementation((name) => {
    // Both letters belong to the conversation, but only letter 1 carries `localMessage`, so letter
    // 2 must not appear in the delete request.
    const found = [aRow(2), { ...aRow(1), localMessage: 1 }];
    return Promise.resolve(name === 'getMessagesThreadsById' ? found : {});
  });
  store.dispatch(messagesActions.chooseFolder({ id: 0, subtype: FolderSubtype.localMail }));
  choose(1, { lettersGrouping: true });
  await store.dispatch(deleteChosen(chosen()));
  const messagesToRemove = [expect.objectContaining({ id: 1 })];
  expect(ask).toHaveBeenCalledWith('deleteMessage', expect.objectContaining({ messagesToRemove }));
});

// The row stands for letter 1 with date '2'. Letters 2 and 3, dated '0' and '1', go with it, while
// letter 4, dated '3', stays because the user has not seen it in this row.
it.each([
  ['a conversation, but no letter that has come since', { lettersGrouping: true }, [2, 3, 1]],
  ['a single letter where reports are kept apart', { lettersGrouping: true, hideReports: true }, [1]],
  ['a single letter', {}, [1]],
])('moves what a row stands for: %s', async (_, habits, expected) => {
  const moved: number[] = [];
  ask.mockReset().mockImplementation((name, { messagesToMove = [] }: { messagesToMove?: MessageRef[] }) => {
    moved.push(...messagesToMove.map(({ id }) => id));
    const thread = aThread([2, '0'], [3, '1'], [1, '2'], [4, '3']);
    return Promise.resolve(name === 'getMessagesThreadsById' ? thread : {});
  });
  choose(1, habits);
  await store.dispatch(moveChosen(chosen(), { targetAccountId: 1, targetFolderId: 4 }));
  expect(moved).toEqual(expected);
});

// In the first case three letters, 2, 3 and 1, reach up to the date of the row, although it
// promised 2. In the second the number agrees, but letter 1 itself is gone, so comparing lengths
// alone would not notice the change.
it.each([
  ['has been joined with another one', aThread([2, '0'], [3, '1'], [1, '2'], [4, '3']), 2],
  ['has lost its last letter', aThread([2, '0'], [3, '1']), 2],
])('takes nothing of a conversation that %s since, and says so', async (_, thread, chainLength) => {
  ask
    .mockReset()
    .mockImplementation((name) => Promise.resolve(name === 'getMessagesThreadsById' ? thread : {}));
  choose(1, { lettersGrouping: true });
  store.dispatch(messagesActions.changeMessage({ id: 1, changes: { chainLength } }));
  await store.dispatch(deleteChosen(chosen()));
  // The single call is the one that reads the conversation; no delete request may follow it.
  expect(ask).toHaveBeenCalledOnce();
  expect(store.getState().user.errors[MAIL_ROUTE]).toMatchObject([{ title: 'Цепочка писем изменилась' }]);
});

it('deletes of conversations in the trash only what lies there', async () => {
  const trash = { id: 3, parsedFlags: { Trash: true } } as MailFolderEntry;
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [trash] }));
  // Letter 2 of the same conversation lies in folder 4, outside the trash. Deleting it as well
  // would destroy for ever a letter that was never thrown away.
  const thread = aThread([2, '0'], [1, '2']).map((letter) => ({
    ...letter,
    folderId: letter.id === 1 ? 3 : 4,
  }));
  ask
    .mockReset()
    .mockImplementation((name) => Promise.resolve(name === 'getMessagesThreadsById' ? thread : {}));
  choose(1, { lettersGrouping: true });
  await store.dispatch(deleteChosen(chosen()));
  const messagesToRemove = [expect.objectContaining({ id: 1 })];
  expect(ask).toHaveBeenLastCalledWith('deleteMessage', expect.objectContaining({ messagesToRemove }));
});

it('throws letters of several accounts into the trash of their own', async () => {
  const moved: unknown[] = [];
  ask
    .mockReset()
    .mockImplementation((_, { accountId, targetFolderId, messagesToMove }: MoveMessagesRequest) => {
      moved.push([accountId, targetFolderId, messagesToMove.map(({ id }) => id)]);
      return Promise.resolve({ data: { status: true, suberrors: [] } });
    });
  for (const [profileId, id] of [
    [1, 10],
    [2, 20],
  ] as const) {
    const trash = { id, name: 'Trash', flags: FolderFlag.FolderFlagTrash, parsedFlags: { Trash: true } };
    store.dispatch(messagesActions.setFolders({ profileId, foldersToSet: [trash as MailFolderEntry] }));
  }
  // Each letter has the id of its account. Accounts 1 and 2 have a trash, account 3 has none.
  const preview = [1, 2, 3].map((accountId) => ({
    ...aRow(accountId),
    accountId,
  })) as unknown as StoredPreview[];
  const list = shownListKey(store.getState().messages);
  store.dispatch(messagesActions.setMessages({ list, count: 3, preview }));
  store.dispatch(messagesActions.setCheckedMessages([1, 2, 3]));
  const left = selectOnlyDeletableForever(store.getState());
  expect(left).toMatchObject([{ id: 3 }]);
  // `throwAwayLetters` relies on a trash in each account it is given, so letter 3 has to be taken
  // out before the call. It keeps its tick, as the last expectation shows.
  const thrown = selectTargets(store.getState()).filter((letter) => !left.includes(letter));
  await store.dispatch(throwAwayChosen(store.dispatch(readRows(thrown))));
  expect(moved).toEqual([
    [1, 10, [1]],
    [2, 20, [2]],
  ]);
  expect(store.getState().messages).toMatchObject({ removalsUnderWay: 0, checkedMessagesIds: [3] });
});

it('keeps on the device only what a server has: a POP3 account has its folders here', async () => {
  ask.mockReset().mockResolvedValue([]);
  const folders = [{ id: 3 }, { id: 4, local: 1 }] as MailFolderEntry[];
  for (const folder of folders) Object.assign(folder, { parsedFlags: {} });
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: folders }));
  choose(2);
  // Must come after `choose`, which puts both letters into folder 3. Letter 2 now lies in the
  // folder marked `local`, so the one request may name letter 1 alone.
  store.dispatch(messagesActions.changeMessage({ id: 2, changes: { Folder_ID: 4 } }));
  await store.dispatch(setChosenLocalOnly(chosen(), true));
  expect(ask.mock.calls).toEqual([['removeMessagesFromServer', [expect.objectContaining({ id: 1 })]]]);
});

it('goes on keeping letters on the device where single ones fail, and tells each reason once', async () => {
  const failure = { title: 'Не удалось', text: 'Слишком велико' };
  const asked: number[] = [];
  ask.mockReset().mockImplementation((_, refs: MessageRef[]) => {
    asked.push(refs.length);
    return Promise.resolve(
      refs.map(({ id }) =>
        id % 200 === 0 || id > 800
          ? { status: false, messagesChanged: 0, suberrors: [failure] }
          : { status: true, messagesChanged: 1, suberrors: [] },
      ),
    );
  });
  choose(2000);
  await store.dispatch(setLocalOnly(MAIL_ROUTE, selectTargets(store.getState()), true));
  expect(asked, 'until none of a portion succeeds').toEqual([200, 200, 200, 200, 200]);
  expect(store.getState().user.errors[MAIL_ROUTE]).toMatchObject([failure]);
});

it('does not take a move to another account for done that has failed as a whole', async () => {
  // The reply has errors but no `data`. `moveTo` turns the missing list into one undefined result,
  // which counts as failed; an empty list of results would look like success.
  ask.mockReset().mockResolvedValue({ errorMsgs: [{ title: 'Нет связи' }] });
  choose(1);
  const target = { targetAccountId: 2, targetFolderId: 4 };
  expect(await store.dispatch(moveLetters(MAIL_ROUTE, selectTargets(store.getState()), target))).toBe(false);
});

it('knows in the own tab of a letter where it was moved from the list, also when another one has gone', async () => {
  choose(2);
  for (const id of [1, 2]) {
    const preview = [aRow(id)] as unknown as StoredPreview[];
    store.dispatch(messagesActions.changeMessagesToView({ key: id, preview }));
  }
  // Reading both opened letters together fails. Asked for singly, letter 1 is found in folder 4
  // and letter 2 is gone, which must not keep the tab of letter 1 from being updated.
  ask.mockReset().mockImplementation(async (name: string, { previewId }: { previewId: number }) => {
    if (name === 'getMessagesByIds') throw [{ title: 'Ошибка при получении сообщения' }];
    if (name === 'getUpdatedPreview')
      return { data: previewId === 1 ? { ...aRow(1), folderId: 4 } : undefined };
    return { data: { status: true, suberrors: [] } };
  });
  const target = { targetAccountId: 1, targetFolderId: 4 };
  await store.dispatch(moveLetters(MAIL_ROUTE, selectTargets(store.getState()), target));
  // The move does not wait for the opened letters to be renewed, so the new folder can appear
  // after `moveLetters` has resolved.
  await vi.waitFor(() =>
    expect(store.getState().messages.messagesToView[1]).toMatchObject([{ Folder_ID: 4 }]),
  );
});

it('takes only saved letters for saved: a search that begins among them finds others, too', () => {
  const showsSaved = () => selectShowsSaved(store.getState());
  store.dispatch(messagesActions.chooseFolder({ id: 0, subtype: FolderSubtype.localMail }));
  expect(showsSaved()).toBe(true);
  // The saved folder was the starting point, yet the search is not limited to it. Only the
  // explicit `localMessage` filter below makes the result count as saved again.
  store.dispatch(applySearch({ route: MAIL_ROUTE, text: 'договор' }));
  expect(showsSaved()).toBe(false);
  store.dispatch(messagesActions.saveFilterParams({ containWords: 'договор', localMessage: true }));
  expect(showsSaved()).toBe(true);
});
