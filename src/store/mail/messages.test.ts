/*
 * Drives the mail reducers and the thunks built on them through a real store, with `invokeBackend`
 * replaced by a mock that gives the answers queued for it. A new store with one account, its inbox
 * and three letters is built before each test, so no mail state passes from one test to the next.
 * A test dispatches actions and then reads the state through the small helpers below. Where a
 * thunk works on after `dispatch` returns, the test polls with `vi.waitFor`, and the mocked
 * answers have to be queued before that dispatch.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { FolderFlag, FolderSubtype } from '../../constants/mailFlags';
import { groupFoldersForDisplay } from '../../shared/mail/mailFolderGroups';
import { initNewMessage } from '../../shared/mail/mailMessages';
import type { MailAccountRecord } from '../../types/mailAccount';
import type { SmimeCheckResult } from '../../types/mailResults';
import type { StoredPreview } from '../../types/messagePreview';
import { type AppStore, createAppStore } from '../createAppStore';
import { invokeBackend } from '../requests/invokeBackend';
import { mailAccountsActions, mailAccountsSlice } from './accounts/mailAccountsSlice';
import { handleSyncResults } from './folders/synchronise';
import { addToLetter } from './drafts/attachFiles';
import { replyToMessage, sendReadConfirmation } from './letters/answerLetter';
import { lettersToMarkRead } from './letters/readLetters';
import { openSignDetails } from './letters/signDetails';
import { messagesActions, messagesSlice } from './messagesSlice';

// Vitest moves this call above the imports, so the thunks imported above get the mock too. Without
// a queued answer the mock returns undefined.
vi.mock('../requests/invokeBackend', () => ({ invokeBackend: vi.fn() }));

/**
 * The list key `folder.3` is written out in the tests below, so it has to change together with
 * this id.
 */
const INBOX = 3;
/**
 * `isViewed` is a number here, as in a stored row, while the tests expect booleans in the state:
 * the conversion happens when `setMessages` or `changeMessagesToView` passes the rows through
 * `previewToMail`.
 */
const aRow = (id: number, isViewed = 0) =>
  ({
    id,
    folderId: INBOX,
    accountId: 1,
    isViewed,
    subject: `Письмо ${id}`,
    references: [],
  }) as unknown as StoredPreview;
/**
 * Each folder starts with 10 letters, 2 of them unread. `setFolders` spreads these values over a
 * known folder, so passing a fresh `aFolder` again also resets its counters.
 */
const aFolder = (id: number, name: string, flags = 0) => ({
  id,
  name,
  flags,
  decodedName: name,
  accountId: 1,
  local: 0,
  parsedFlags: {},
  messageCount: 10,
  messageUnread: 2,
});

let store: AppStore;
const messages = () => store.getState().messages;
/**
 * Gives pairs of place and id, because rows are sparse and keyed by their index in the list. A
 * list that does not exist gives an empty array.
 */
const shown = (key: 'virtual.0' | `folder.${number}`) =>
  Object.entries(messages().lists[key]?.rows ?? {}).map(([place, { id }]) => [Number(place), id]);

/** The same letters are in the inbox, in "Все входящие" and in the panel beside the list. */
beforeEach(() => {
  store = createAppStore([messagesSlice, mailAccountsSlice]);
  const { dispatch } = store;
  const foldersToSet = [aFolder(INBOX, 'INBOX', FolderFlag.FolderFlagInbox)];
  // Has to come before `setCounts`, which fills in counters only for folders that are already
  // stored.
  dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet }));
  const none = { total: 0, unread: 0 };
  const counts = {
    folders: { [INBOX]: { total: 10, unread: 2 } },
    allMail: { total: 50, unread: 5 },
    saved: none,
    reports: none,
  };
  dispatch(messagesActions.setCounts({ accountId: 1, counts }));
  const preview = [aRow(11), aRow(12), aRow(13, 1)];
  // The rows take the places 4 to 6 here but 0 to 2 in `virtual.0`, so letter 12 is at 5 in one
  // list and at 1 in the other. A change that went by place instead of id would miss it.
  dispatch(messagesActions.setMessages({ list: 'folder.3', count: 10, preview, startIndex: 4 }));
  dispatch(messagesActions.setMessages({ list: 'virtual.0', count: 50, preview }));
  dispatch(messagesActions.changeMessagesToView({ key: 0, preview: [aRow(12)] }));
});

const unread = () => [
  messages().folders[1]?.[0]?.messageUnread,
  messages().virtualFolders[FolderSubtype.allMail]?.messageUnread,
];

it('changes a letter wherever it is shown, and counts it once', () => {
  // Letter 13 is already read and 99 is not loaded, so 12 alone may lower the counters: 2 to 1 in
  // the inbox and 5 to 4 in all mail, although 12 is shown in three places.
  store.dispatch(messagesActions.changeReadMessages({ ids: [12, 13, 99], isViewed: true }));
  expect(unread()).toEqual([1, 4]);
  expect(messages().lists['folder.3']?.rows[5]?.isViewed).toBe(true);
  expect(messages().lists['virtual.0']?.rows[1]?.isViewed).toBe(true);
  expect(messages().messagesToView[0]?.[0]?.isViewed).toBe(true);
});

it('knows of an opened letter that was sent when its server has it', async () => {
  const { dispatch } = store;
  const sent = { ...aRow(20), localMessage: 1 } as unknown as StoredPreview;
  dispatch(messagesActions.changeMessagesToView({ key: 20, preview: [sent] }));
  vi.mocked(invokeBackend).mockResolvedValueOnce({ data: { ...sent, localMessage: 0 } });
  // The change names the folder but no letters, so the opened letter has to be read again without
  // its id being reported.
  const change = { folderId: INBOX, recieved: [], changed: [], removed: [] };
  const profileChanges = { accountId: 1, folderChanges: [change] };
  dispatch(handleSyncResults({ data: [{ status: true, suberrors: [], profileChanges }] }));
  await vi.waitFor(() => expect(messages().messagesToView[20]?.[0]?.localMessage).toBe(false));
});

it('has answers to a letter, and the details of its signature, go on with it when another program moves it', async () => {
  const { dispatch } = store;
  const aLetter = (id: number): StoredPreview => ({ ...aRow(id), subject: 'Договор', isSigned: 1 });
  // The texts of letters 30 and 31 are equal for more than 500 characters and differ in the number
  // at the end, so comparing just their beginnings would take them for the same letter.
  const aLongOne = (id: number): StoredPreview => {
    const plainText = `${'Уважаемый клиент! '.repeat(30)} ${id}`;
    return { ...aRow(id), subject: 'Счёт', plainText, htmlBody: plainText };
  };
  dispatch(messagesActions.changeMessagesToView({ key: 20, preview: [aLetter(20)] }));
  dispatch(messagesActions.changeMessagesToView({ key: 30, preview: [aLongOne(30)] }));
  const message = initNewMessage({ Message_ID: '1@office', profileId: 1 });
  const draft = { message, sign: false, encrypt: false, quotedIds: [12, 20] };
  dispatch(messagesActions.saveMessageDraft({ index: 'answer', draft }));
  dispatch(openSignDetails(messages().messagesToView[20]![0]!));
  // The answers are used up in the order of the calls: first the letters found for the opened
  // ones, then the signature check of the letter that replaced 20.
  vi.mocked(invokeBackend)
    .mockResolvedValueOnce([
      { previewId: 30, preview: aLongOne(31) },
      { previewId: 20, preview: aLetter(21) },
    ])
    .mockResolvedValueOnce({ data: { isSigned: true, verifyResult: true } as SmimeCheckResult });
  const folderChanges = [{ folderId: 4, recieved: [1], changed: [], removed: [] }];
  dispatch(
    handleSyncResults({
      data: [{ status: true, suberrors: [], profileChanges: { accountId: 1, folderChanges } }],
    }),
  );
  await vi.waitFor(() =>
    expect(store.getState().user.messageToShow).toMatchObject({ id: 21, verifyStatus: true }),
  );
  // The id 20 becomes 21 in its old position, and 12, which was not moved, stays.
  expect(messages().messageDrafts.answer?.quotedIds).toEqual([12, 21]);
  // A different letter with the same Message-ID does not replace it.
  expect(messages().messagesToView[30]).toMatchObject([{ id: 30 }]);
});

it('takes letters out of their lists at once, and counts them where they go', () => {
  const { dispatch } = store;
  const trash = aFolder(4, 'Trash', FolderFlag.FolderFlagTrash);
  // The stored inbox is passed along with the trash, because `setFolders` replaces all folders of
  // the account.
  dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [...messages().folders[1]!, trash] }));
  dispatch(messagesActions.changeSelectedMessageId(11));
  // Leaves 11, which is unread, and 13, which is read, so the totals change by two and the unread
  // counters by one.
  const letters = Object.values(messages().lists['folder.3']!.rows).filter(({ id }) => id !== 12);
  dispatch(messagesActions.beginRemoval({ letters, targetFolderId: 4 }));
  // Letter 12 moves up from place 5 to 4, because one removed letter stood before it. The lists
  // close the gap without being read again.
  expect(shown('folder.3')).toEqual([[4, 12]]);
  expect(shown('virtual.0')).toEqual([[0, 12]]);
  expect(messages().lists['folder.3']).toMatchObject({ count: 8, isHeld: true });
  expect(messages().folders[1]).toMatchObject([
    { messageCount: 8, messageUnread: 1 },
    { messageCount: 12, messageUnread: 3 },
  ]);
  // The trash gains both letters, yet all mail loses them: 50 to 48, and 5 to 4 unread.
  expect(messages().virtualFolders[FolderSubtype.allMail]).toEqual({ messageCount: 48, messageUnread: 4 });
  expect(messages().selectedMessageId).toBe(0);
  // Ends the one removal under way, so `removalsUnderWay` falls to 0 and the lists are released.
  // With another removal pending they would stay held.
  dispatch(messagesActions.endRemoval());
  expect(messages().lists['folder.3']).toEqual(expect.objectContaining({ isStale: true }));
});

it('shows the inbox in the place of a folder that has gone', () => {
  const foldersToSet = [aFolder(INBOX, 'INBOX'), aFolder(4, 'Договоры')];
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet }));
  store.dispatch(messagesActions.chooseFolder({ id: 4 }));
  // Account 2 had no folders before, so the shown folder cannot have gone from it. An empty list
  // for one account must not change what is shown of another.
  store.dispatch(messagesActions.setFolders({ profileId: 2, foldersToSet: [] }));
  expect(messages().selectedFolderId).toBe(4);
  // Unchanged folders keep their object, so that nothing is rendered again.
  const { folders } = messages();
  // The clone has equal content in new objects, so the identity check below holds only because
  // `setFolders` compares the folders as JSON.
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: structuredClone(foldersToSet) }));
  expect(messages().folders).toBe(folders);
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: foldersToSet.slice(0, 1) }));
  expect(messages().selectedFolderId).toBe(INBOX);
});

it('changes recipients and files of a letter being written', () => {
  const index = 'draft@office';
  const message = initNewMessage({
    Message_ID: index,
    profileId: 1,
    To: ['"Анна" <anna@office>', 'nna@office'],
  });
  const { dispatch } = store;
  dispatch(messagesActions.saveMessageDraft({ index, draft: { message, sign: false, encrypt: false } }));
  const change = { index, type: 'To' as const };
  // This address is also the end of `anna@office`, so a match on part of the text would remove
  // Anna as well.
  dispatch(messagesActions.changeMessageEmails({ ...change, action: 'remove', email: 'nna@office' }));
  dispatch(messagesActions.changeMessageEmails({ ...change, action: 'add', email: 'boris@office' }));
  // Removal goes by the bare address, although the entry also holds a display name.
  dispatch(messagesActions.changeMessageEmails({ ...change, action: 'remove', email: 'anna@office' }));
  expect(messages().messageDrafts[index]?.message.To).toEqual(['boris@office']);

  const file = (name: string, path = `/tmp/${name}`) => ({ name, path, size: 5 });
  dispatch(messagesActions.saveAttachedFiles({ index, data: [file('a'), file('b'), file('c')] }));
  dispatch(messagesActions.saveAttachedFiles({ index, data: [file('a'), file('a', '/home/a')] }));
  dispatch(messagesActions.deleteAttachedFiles({ index, fileIndex: 0, filePath: '/tmp/b' }));
  expect(messages().attachedFiles[index]).toEqual([file('c'), file('a', '/home/a')]);
  // The file has changed since it was attached.
  const changed = { ...file('c'), size: 6 };
  // Same path but size 6 instead of 5: the new entry replaces the old one and goes to the end of
  // the list.
  dispatch(addToLetter(index, '/message/:1', [changed]));
  expect(messages().attachedFiles[index]).toEqual([file('a', '/home/a'), changed]);
  // Searches the whole user state as text, so it does not matter where the notice is kept.
  expect(JSON.stringify(store.getState().user)).toContain('Файл изменился, прикреплён такой, как сейчас');
});

// The columns are the title, the sender, `replyToOne`, the expected To, Cc and Bcc, and optionally
// the recipients of the letter being answered. The user's address is spelled `Own@a`, `OWN@a` and
// `own@A` to show that case does not count.
it.each<[string, string, boolean, string[], string[], string[], string[]?]>([
  ['everybody, with the copies', 'anna@a', false, ['anna@a', 'vera@a'], ['gleb@a'], ['eva@a']],
  ['the sender alone', 'anna@a', true, ['anna@a'], [], []],
  ['whom the user has written to himself', '"Я" <Own@a>', true, ['vera@a'], [], []],
  ['everybody of his own letter', 'own@a', false, ['vera@a'], ['gleb@a'], ['eva@a']],
  ['whom the user has sent copies alone', 'own@a', true, [], ['gleb@a'], ['eva@a'], []],
])('answers %s', async (_, From, replyToOne, ...lists) => {
  // The default applies to undefined alone, so the empty array in the last row really means a
  // letter without direct recipients.
  const [, , , To = ['vera@a', 'OWN@a']] = lists;
  const account = { id: 1, mailAccountConnectionParams: { mail: 'own@A' }, mailAccountSafetyParams: {} };
  store.dispatch(mailAccountsActions.saveMailAccount([account as MailAccountRecord]));
  const people = { From, To, Cc: ['gleb@a'], Bcc: ['eva@a'] };
  const question = initNewMessage({ Message_ID: 'question@a', profileId: 1 });
  const letter = { ...question, ...people, In_Reply_To: 'offer@a' };
  await store.dispatch(replyToMessage('/mail', letter, replyToOne));
  const [draft] = Object.values(messages().messageDrafts);
  expect([draft!.message.To, draft!.message.Cc, draft!.message.Bcc]).toEqual(lists.slice(0, 3));
  expect(draft!.message.References).toEqual(['offer@a', 'question@a']);
});

it('tells a sender once that his letter was read, also for a tab that has not heard of that yet', async () => {
  const account = { id: 1, mailAccountConnectionParams: { mail: 'own@a' }, mailAccountSafetyParams: {} };
  store.dispatch(mailAccountsActions.saveMailAccount([account as MailAccountRecord]));
  const letter = { ...initNewMessage({ Message_ID: 'q@a', profileId: 1, To: ['own@a'] }), id: 31 };
  // The reset drops calls and queued answers of earlier tests, which would spoil the count at the
  // end.
  const send = vi.mocked(invokeBackend).mockReset().mockRejectedValueOnce(new Error('Нет связи'));
  // The first attempt fails and must leave the letter open for another, the second succeeds, and
  // the third must send nothing. `letter` is the same unchanged object each time, so the store has
  // to remember the receipt.
  for (let time = 1; time <= 3; time++) {
    await store.dispatch(sendReadConfirmation('/mail', letter));
    send.mockResolvedValue({ data: { status: true } } as never);
  }
  expect(send).toHaveBeenCalledTimes(2);
});

it('marks of a long conversation only letters as read that were in view, and keeps its row bold for the others', () => {
  const letters = [21, 22, 23, 24, 25].map((id) => ({ ...aRow(id), threadId: 7, isViewed: 0 }));
  const [row] = [{ ...letters[4]!, chainLength: 5, chainUnread: 5 }];
  const preview = letters as unknown as StoredPreview[];
  store.dispatch(messagesActions.setMessages({ list: 'folder.3', count: 1, preview: [row] as never }));
  store.dispatch(messagesActions.changeMessagesToView({ key: 0, preview }));
  const readFrom = (id: number) => lettersToMarkRead(messages().messagesToView[0]!, id).map((one) => one.id);
  // Opened at 25, the conversation leaves 23 and 24 unread, since they lie between the letters
  // that were in view.
  expect([readFrom(25), readFrom(22), readFrom(23)]).toEqual([
    [21, 22, 25],
    [21, 22],
    [21, 22, 23],
  ]);
  const isRowRead = () => messages().lists['folder.3']?.rows[0]?.isViewed;
  // The row has the id 25, which is among the marked ones, but 23 and 24 of thread 7 are still
  // unread in the panel, so `changeReadMessages` keeps the row unread.
  store.dispatch(messagesActions.changeReadMessages({ ids: readFrom(25), isViewed: true }));
  expect(isRowRead()).toBe(false);
  // Names 25 again because the row carries that id. Now no unread letter of the thread is left
  // outside the marked ones.
  store.dispatch(messagesActions.changeReadMessages({ ids: [23, 24, 25], isViewed: true }));
  expect(isRowRead()).toBe(true);
});

it('groups the folders of an account by their purpose', () => {
  const { FolderFlagSentMail } = FolderFlag;
  const folders = [
    aFolder(1, 'Junk', FolderFlag.FolderFlagSpam),
    aFolder(2, 'INBOX/Work'),
    aFolder(3, 'Sent/2023', FolderFlagSentMail),
    aFolder(4, 'Sent', FolderFlagSentMail),
    aFolder(5, 'INBOX'),
  ];
  // `INBOX` and `INBOX/Work` carry no flag and are grouped by name, with the inbox itself first
  // although it comes last in the input. Spam has no group of its own and falls under `other`, and
  // groups without folders are still present as empty arrays.
  const groups = Object.entries(groupFoldersForDisplay(folders));
  expect(
    Object.fromEntries(
      groups.map(([name, list]: [string, readonly { id: number }[]]) => [name, list.map(({ id }) => id)]),
    ),
  ).toEqual({
    inbox: [5, 2],
    sent: [3, 4],
    drafts: [],
    trash: [],
    other: [1],
  });
});
