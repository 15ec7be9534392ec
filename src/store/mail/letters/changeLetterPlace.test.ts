import { beforeEach, expect, it, vi } from 'vitest';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { DeleteMessagesRequest, MessageRef } from '../../../types/mailRequests';
import type { StoredPreview } from '../../../types/messagePreview';
import { FolderSubtype } from '../../../constants/mailFlags';
import { previewToMail } from '../../../shared/mailMessages';
import { contactsSlice } from '../../contacts/contactsSlice';
import { type AppStore, createAppStore } from '../../createAppStore';
import { applySearch } from '../../searchActions';
import { mailAccountsActions, mailAccountsSlice } from '../accounts/mailAccountsSlice';
import { messagesActions, messagesSlice } from '../messagesSlice';
import { MAIL_ROUTE, shownListKey } from '../messagesState';
import { changeKeeping } from './changeKeeping';
import { deleteLetters } from './changeLetterPlace';
import { deleteChosen, moveChosen, selectShowsSaved, selectTargets } from './chosenLetters';

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }));
vi.mock('../../requests/invokeBackend', () => ({ invokeBackend: ask }));

const aRow = (id: number) => ({ id, folderId: 3, accountId: 1, threadId: 7, references: [] });
let store: AppStore;

/** So many ticked letters in a folder. */
function choose(count: number, habits: object = {}): void {
  const account = { id: 1, mailAccountCommonParams: habits } as unknown as MailAccountRecord;
  const preview = Array.from({ length: count }, (_, id) => aRow(id + 1)) as unknown as StoredPreview[];
  store.dispatch(mailAccountsActions.saveMailAccount([account]));
  const list = shownListKey(store.getState().messages);
  store.dispatch(messagesActions.setMessages({ list, count, preview }));
  store.dispatch(messagesActions.setCheckedMessages(preview.map(({ id }) => id)));
}

beforeEach(() => {
  store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  store.dispatch(mailAccountsActions.saveChoosedMailAccountId(1));
  store.dispatch(messagesActions.chooseFolder({ id: 3 }));
});

it('gives up where a server refuses everything, and tells the reason once', async () => {
  const failure = { title: 'Не удалось удалить письмо', text: 'Нет связи' };
  const sent: number[] = [];
  ask.mockReset().mockImplementation((_, { messagesToRemove }: DeleteMessagesRequest) => {
    sent.push(messagesToRemove.length);
    const removed = messagesToRemove.map(({ id }) => id).filter((id) => id <= 200);
    const folderChanges = [{ folderId: 3, recieved: [], changed: [], removed }];
    const data = { status: true, suberrors: [], profileChanges: { accountId: 1, folderChanges } };
    return Promise.resolve({ data, errorMsgs: removed.length > 0 ? [] : [failure] });
  });
  choose(1000);
  await store.dispatch(deleteChosen(selectTargets(store.getState())));
  expect(sent).toEqual([200, 200, 200]);
  const { messages, user } = store.getState();
  expect(Object.values(user.errors).flat()).toEqual([expect.objectContaining(failure)]);
  expect(messages.checkedMessagesIds).toHaveLength(400);
  expect(messages).toMatchObject({ removalsUnderWay: 0, longAction: undefined, needToRefreshFolders: true });
});

it('lets no account wait for the server of another one', async () => {
  const failure = { title: 'Не удалось удалить письмо', text: 'Нет связи' };
  let fail = (_: unknown) => {};
  ask
    .mockReset()
    .mockImplementation((_, { accountId }: DeleteMessagesRequest) =>
      accountId === 1 ? new Promise((_resolve, reject) => (fail = reject)) : Promise.resolve({}),
    );
  const rows = [aRow(1), { ...aRow(2), accountId: 2 }] as unknown as StoredPreview[];
  const deleting = store.dispatch(deleteLetters(MAIL_ROUTE, previewToMail(rows)));
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  fail([failure]);
  expect(await deleting).toBe(false);
  expect(store.getState().user.errors[MAIL_ROUTE]).toMatchObject([failure]);
});

it('deletes of a saved conversation only what is saved: the server has the others', async () => {
  ask.mockReset().mockImplementation((name) => {
    const found = [aRow(2), { ...aRow(1), localMessage: 1 }];
    return Promise.resolve(name === 'getMessagesThreadsById' ? found : {});
  });
  store.dispatch(messagesActions.chooseFolder({ id: 0, subtype: FolderSubtype.localMail }));
  choose(1, { lettersGrouping: true });
  await store.dispatch(deleteChosen(selectTargets(store.getState())));
  const messagesToRemove = [expect.objectContaining({ id: 1 })];
  expect(ask).toHaveBeenCalledWith('deleteMessage', expect.objectContaining({ messagesToRemove }));
});

it.each([
  ['a conversation, but no letter that has come since', { lettersGrouping: true }, [2, 3, 1]],
  ['a single letter where reports are kept apart', { lettersGrouping: true, hideReports: true }, [1]],
  ['a single letter', {}, [1]],
])('moves what a row stands for: %s', async (_, habits, expected) => {
  const moved: number[] = [];
  ask.mockReset().mockImplementation((name, { messagesToMove = [] }: { messagesToMove?: MessageRef[] }) => {
    moved.push(...messagesToMove.map(({ id }) => id));
    return Promise.resolve(name === 'getMessagesThreadsById' ? [2, 3, 1, 4].map(aRow) : {});
  });
  choose(1, habits);
  await store.dispatch(
    moveChosen(selectTargets(store.getState()), { targetAccountId: 1, targetFolderId: 4 }),
  );
  expect(moved).toEqual(expected);
});

it('keeps on the device what is seen of a conversation, and no letter that has come since', async () => {
  ask
    .mockReset()
    .mockImplementation((name) =>
      Promise.resolve(name === 'getMessagesThreadsById' ? [2, 1, 4].map(aRow) : []),
    );
  choose(1);
  const keeping = { isKeptHere: true, areThreads: true };
  await store.dispatch(changeKeeping(MAIL_ROUTE, selectTargets(store.getState()), keeping));
  const kept = [2, 1].map((id) => expect.objectContaining({ id }));
  expect(ask).toHaveBeenCalledWith('removeMessagesFromServer', kept);
});

it('takes only saved letters for saved: a search that begins among them finds others, too', () => {
  const showsSaved = () => selectShowsSaved(store.getState());
  store.dispatch(messagesActions.chooseFolder({ id: 0, subtype: FolderSubtype.localMail }));
  expect(showsSaved()).toBe(true);
  store.dispatch(applySearch({ route: MAIL_ROUTE, text: 'договор' }));
  expect(showsSaved()).toBe(false);
  store.dispatch(messagesActions.saveFilterParams({ containWords: 'договор', localMessage: true }));
  expect(showsSaved()).toBe(true);
});
