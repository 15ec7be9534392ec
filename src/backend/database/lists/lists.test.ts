/*
 * Saves small sets of letters through `store` and checks what the lists, counts and searches of
 * `DataBase` return for them. Each test destructures the same `store`, fills it with
 * `saveThreaded` or `save`, and compares ids, subjects or totals. Counts are checked beside the
 * lists they belong to, because both must leave out the same letters: trash, drafts, hidden
 * reports and superfluous copies. Later steps in a test build on letters saved earlier in it, so
 * their order matters.
 */
import { expect, it, vi } from 'vitest';
import { FolderFlag } from '../../../constants/mailFlags';
import type { PreviewPageRequest } from '../../../types/letterLists';
import { DataBase } from '..';
import { eachMailStore } from '../eachMailStore.fixture';
import { addAccount, addAccountWith, EMPTY_FILTER } from '../mailStore.fixture';

/**
 * The tests expect literal values, such as UIDs 1 to 5 for the first five letters, so each must
 * start with a store that holds no letters yet.
 */
const store = eachMailStore();

/**
 * Bits for `allFlags`. A letter saved without this one counts as unread.
 */
const SEEN = 1;
const DRAFT = 16;
const subjects = (rows: readonly { readonly subject: string | null }[]) => rows.map(({ subject }) => subject);

it('lists a folder or all mail, page by page, without repeating or skipping a letter', async () => {
  const { dataBase, accountId, folders } = store;
  const date = '2024-03-05T10:00:00.000Z';
  // Equal dates and three equal subjects leave only the id to decide the order. Without that last
  // term, SQLite could order ties differently for each page, and a letter could appear twice or
  // not at all.
  const inbox = ['б', 'а', 'а', 'а', 'в'].map((subject) => ({ subject, date }));
  await store.saveThreaded(
    ...inbox,
    { subject: 'архив', folderId: folders.Archive },
    { subject: 'х', folderId: folders.Trash },
  );
  const at = { accountId, folderId: folders.INBOX };
  // Reads four pages of two. The offset 6 lies past the end of each list tested here and must give
  // an empty page, not an error.
  const pages = (request: PreviewPageRequest) =>
    [0, 2, 4, 6].map((offset) =>
      dataBase.getMessages({ ...request, offset, count: 2 }).map(({ UID }) => UID),
    );

  expect(pages(at)).toEqual([[1, 2], [3, 4], [5], []]);
  const bySubject = { orderField: 'subjectDataKey', orderAscending: 'asc' };
  expect(pages({ ...at, ...bySubject })).toEqual([[2, 3], [4, 1], [5], []]);
  // Only the subject is reversed: the three letters with equal subjects still come as 2, 3, 4,
  // because ties go by ascending id in both directions.
  expect(pages({ ...at, ...bySubject, orderAscending: 'DESC' })).toEqual([[5, 1], [2, 3], [4], []]);
  // All mail adds the archived letter, UID 6, between the equal subjects and letter 1, and leaves
  // out the one in the trash.
  expect(pages(bySubject)).toEqual([[2, 3], [4, 6], [1, 5], []]);
  await store.saveThreaded(
    { to: 'б@х', date, folderId: folders.Drafts },
    { to: 'а@х', date, folderId: folders.Drafts },
    { to: 'б@х', date: '2024-03-06T10:00:00.000Z', folderId: folders.Drafts },
  );
  const byRecipient = { folderId: folders.Drafts, orderField: 'recipientDataKey', orderAscending: 'asc' };
  const drafts = dataBase.getMessages({ accountId, ...byRecipient });
  // Equal recipients are ordered by date, newest first, even when recipients ascend. If the drafts
  // have UIDs n, n+1 and n+2, the list is n+1, n+2, n; less the middle one, that is -1, 0, -2.
  expect(drafts.map(({ UID }) => UID! - drafts[1]!.UID!)).toEqual([-1, 0, -2]);
  // `folderId` is ignored without `accountId`, and `count` without `offset`.
  expect(dataBase.getMessages({ folderId: folders.Trash, count: 2 })).toHaveLength(6);
  // A `count` of 0 means the whole list, not an empty page, since `pageOf` then sets the limit to
  // -1.
  expect(dataBase.getThreads({ ...at, offset: 0, count: 0 })).toHaveLength(5);
  const elsewhere = dataBase.getMessages({ accountId, folderId: folders.Archive })[0]!.id;
  // `ids` only narrows the list of the folder: the archived letter drops out, and the rest keep
  // the order of the list, not that of the request.
  expect(dataBase.getMessages({ ...at, ids: [4, 2, elsewhere] }).map(({ UID }) => UID)).toEqual([2, 4]);
  const { id, folderId, messageId, threadId, isViewed, localMessage } = dataBase.getMessages(at)[1]!;
  expect(dataBase.getMessages({ ...at, isBrief: true })[1]).toMatchObject({
    ...{ id, folderId, accountId, messageId, threadId, isViewed, localMessage },
  });
  // The direction becomes part of the SQL text, where no parameter can be bound, so unknown words
  // must be rejected before the query runs.
  expect(() => dataBase.getMessages({ ...at, orderAscending: 'DESC; DROP TABLE Preview' })).toThrow(
    'direction',
  );
});

it('shows a conversation by its last letter, and once for each of its folders in all mail', async () => {
  const { dataBase, accountId, folders } = store;
  const [first] = await store.saveThreaded({ subject: 'Счёт', messageId: 'a' });
  const references = ['a'];
  const [, last] = await store.saveThreaded(
    { subject: 'Re: Счёт', references, folderId: folders.Archive },
    { subject: 'Re: Re: Счёт', references, folderId: folders.Drafts, messageId: 'draft' },
    { subject: 'Другое', folderId: folders.Trash },
  );
  const archive = { accountId, folderId: folders.Archive };
  const [thread] = dataBase.getThreads(archive);
  expect(thread).toMatchObject({ subject: 'Счёт', chainLength: 2, isViewed: 0, references });
  // The draft was saved last, yet the archived letter represents the conversation, and
  // `chainLength` is 2, not 3: drafts do not count.
  expect(thread!.id).toBe(first! + 1);
  expect(last).toBe(first! + 2);
  expect(subjects(dataBase.getThreads({}))).toEqual(['Счёт', 'Счёт']);
  expect(subjects(dataBase.getThreads({ orderField: 'subjectDataKey' }))).toEqual(['Счёт', 'Счёт']);
  expect(subjects(dataBase.getThreads({ accountId, folderId: folders.Trash }))).toEqual(['Другое']);
  const { id, folderId, threadId, chainLength } = thread!;
  const brief = { ...archive, isBrief: true };
  expect(dataBase.getThreads(brief)).toMatchObject([{ id, folderId, threadId, chainLength }]);
  expect(dataBase.getCopiesOfThreads([threadId!]).map((letter) => letter.id)).toEqual([first, id]);
  expect(dataBase.getThreads({ ...archive, threadIds: [threadId!, 99] })).toEqual([thread]);
  // An empty `threadIds` selects nothing. Only a missing one means no restriction.
  expect(dataBase.getThreads({ ...archive, threadIds: [] })).toEqual([]);

  expect(dataBase.getThreadsCount(false, accountId, folders.Archive)).toBe(1);
  // The conversation has two unread letters and is listed in two folders, so the unread total is 2
  // × 2 = 4. The one in the trash adds nothing.
  expect([dataBase.getThreadsCount(), dataBase.getThreadsUnread()]).toEqual([2, 4]);
  dataBase.saveFlagsIntoDatabase({ previewId: first!, folderId: folders.INBOX, accountId, isViewed: true });
  // The letter still unread is in the archive, but the inbox counts it, since `unread` belongs to
  // the whole conversation.
  expect(dataBase.getThreadsUnread(accountId, folders.INBOX)).toBe(1);
  // In the list of saved letters, `chainLength` counts only these, as actions on the row affect no others.
  dataBase.setMessageIsLocal(first!, true);
  // The row still shows the last letter, although only the first one is saved.
  expect(dataBase.getLocalThreads(false)).toMatchObject([{ id, chainLength: 1 }]);
});

it('counts what the lists show, without reports when they are hidden', async () => {
  const { dataBase, accountId, folders } = store;
  await store.saveThreaded(
    { allFlags: SEEN },
    {},
    { isReport: 1 },
    { isReport: 1, allFlags: SEEN },
    { folderId: folders.Trash, isReport: 1 },
  );
  const inbox = [accountId, folders.INBOX] as const;
  expect([false, true].map((hidden) => dataBase.getMessagesCount(hidden, ...inbox))).toEqual([4, 2]);
  // `hidden` comes last here but first in `getMessagesCount`.
  expect([false, true].map((hidden) => dataBase.getMessagesUnread(...inbox, hidden))).toEqual([2, 1]);
  expect([false, true].map((hidden) => dataBase.getMessagesCount(hidden))).toEqual([4, 2]);
  const listed = (request: PreviewPageRequest) =>
    [false, true].map((hideReports) => dataBase.getMessages({ ...request, hideReports }).length);
  expect([listed({ accountId, folderId: folders.INBOX }), listed({})]).toEqual([
    [4, 2],
    [4, 2],
  ]);
  expect(dataBase.getReports(accountId, 0, 30)).toHaveLength(2);
  expect([dataBase.getReportsCount(accountId), dataBase.getReportsUnread(accountId)]).toEqual([2, 1]);
});

it('reads no more of a letter than its row shows', async () => {
  const { dataBase, accountId, folders } = store;
  const plainText = 'Текст '.repeat(100_000);
  await store.saveThreaded(
    { plainText, localMessage: 1 },
    { plainText, folderId: folders.Drafts, allFlags: DRAFT },
  );
  const filter = { ...EMPTY_FILTER, folder: folders.INBOX };
  const inbox = { accountId, folderId: folders.INBOX };
  // The letter is marked as saved so that all four queries find it.
  const rows = [
    ...dataBase.getMessages(inbox),
    ...dataBase.getThreads(inbox),
    ...dataBase.getLocalMessages(0, 30),
    ...(await dataBase.getFilteredPreviewQuery({ choosedMailAccountId: accountId, filter })),
  ];
  // `false` means that the row has no `htmlBody` at all, as with conversations; `null` means that
  // the field is there but was not read.
  expect(rows.map((row) => [row.plainText!.length, 'htmlBody' in row && row.htmlBody])).toEqual([
    [400, null],
    [400, false],
    [400, null],
    [400, null],
  ]);
  const drafts = { accountId, folderId: folders.Drafts };
  const [letter, thread] = [dataBase.getMessages(drafts), dataBase.getThreads(drafts)].flat();
  expect([letter!.plainText!.length, thread!.plainText!.length]).toEqual([400, 400]);
});

it('never shows a store that cannot be read as an empty one', () => {
  const { dataBase, accountId, folders } = store;
  dataBase.close();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // An empty list or a `false` would pass for a real answer, such as a letter not stored yet, so
  // each of these reads has to throw.
  for (const read of [
    () => dataBase.getMessages({}),
    () => dataBase.getThreads({}),
    () => dataBase.getReportsCount(accountId),
    () => dataBase.getMailAccounts(),
    () => dataBase.getMessagesFolders(accountId),
    () => dataBase.isMessageExistsByUid(accountId, folders.INBOX, 1),
    () => dataBase.checkMessageByPopUID('1', accountId),
    () => dataBase.isfileRegisteredAsMailingFileError('/sent.pdf'),
  ])
    expect(read).toThrow('closed');
});

it('keeps the saved letters of a removed account in their own list only', async () => {
  const { dataBase } = store;
  const other = addAccount(dataBase, 'olga@b.ru');
  const { accountId } = other;
  const [saved, draft] = await store.saveThreaded(
    { accountId, folderId: other.folders.INBOX, localMessage: 1 },
    { accountId, folderId: other.folders.Drafts, localMessage: 1, date: '2000-01-01' },
    { accountId, folderId: other.folders.Trash, localMessage: 1 },
    { subject: 'Моё' },
  );
  // While the account exists, its saved draft is left out. After the removal it appears too, last
  // because of its date in 2000; the letter in the trash appears in neither case.
  expect(dataBase.getLocalMessages(0, 30).map(({ id }) => id)).toEqual([saved]);
  expect(dataBase.getAccountIncomeMsgIds(other.accountId)).toEqual([saved]);
  await dataBase.deleteMailAccount(other.accountId, true);
  expect(subjects(dataBase.getMessages({}))).toEqual(['Моё']);
  expect(subjects(dataBase.getThreads({}))).toEqual(['Моё']);
  expect([dataBase.getMessagesUnread(), dataBase.getThreadsUnread()]).toEqual([1, 1]);
  expect(dataBase.getAccountIncomeMsgIds(other.accountId)).toEqual([]);
  expect(dataBase.getLocalMessages(0, 30).map(({ id }) => id)).toEqual([saved, draft]);
  expect(dataBase.getLocalThreads(false, 0, 30).map(({ id }) => id)).toEqual([saved, draft]);
  expect([dataBase.getLocalMessagesCount(), dataBase.getLocalThreadsCount()]).toEqual([2, 2]);
  const filter = { ...EMPTY_FILTER, localMessage: true };
  const found = await dataBase.getFilteredPreviewQuery({ choosedMailAccountId: 0, filter });
  expect(found.map(({ id }) => id)).toEqual([saved, draft]);
});

it('hides no letter of an account because another account has it too', async () => {
  const { dataBase, file } = store;
  const flags = { INBOX: FolderFlag.FolderFlagInbox, All: FolderFlag.FolderFlagAllMail };
  const accounts = ['a@mail', 'b@mail'].map((email) => addAccountWith(dataBase, email, flags));
  // Each account gets the letter in two folders. The copy in the inbox has rank 0 and the one in
  // all mail rank 3, so the inbox copy is listed. Ranking is done per account; otherwise one copy
  // of the four would remain instead of two.
  for (const { accountId, folders } of accounts)
    for (const folderId of [folders.INBOX, folders.All])
      await store.save({ accountId, folderId, messageId: 'both', date: '2024-03-05T10:00:00.000Z' });
  const listed = (from: DataBase) =>
    from.getMessages({}).flatMap(({ messageId, accountId }) => (messageId === 'both' ? [accountId] : []));
  const ids = accounts.map(({ accountId }) => accountId);
  expect(listed(dataBase).toSorted()).toEqual(ids);
  // Databases of earlier versions lack the triggers, so their letters are compared when they are opened.
  dataBase.executeCommand('DROP TRIGGER preview_repeated_added');
  const reopened = new DataBase({ file });
  expect(listed(reopened).toSorted()).toEqual(ids);
  reopened.close();
});
