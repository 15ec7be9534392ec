/*
 * Saves small sets of letters in a mail store and checks which conversations they end up in,
 * reading back the Thread rows and the link tables as well as the lists that the database returns.
 * A typical test saves letters, asks for their current conversation ids, changes something (a
 * flag, a folder, a membership) and compares the counters again. The steps of a test build on each
 * other, so their order matters. Expected values follow from the SQL for counters, copies and
 * links, and change with it.
 */
import { expect, it, vi } from 'vitest';
import { FolderFlag, MessageFlag } from '../../../constants';
import { DataBase } from '..';
import { eachMailStore } from '../eachMailStore.fixture';
import { addAccount, addAccountWith } from '../mailStore.fixture';

/**
 * The first test counts every row of Thread, so it relies on a store that has no conversations
 * when it starts.
 */
const store = eachMailStore();

/**
 * Reads the id anew on each call, because merges and moves give a letter another conversation.
 * Keep a result only to compare with the state at that moment.
 */
const threadOf = (id: number) => store.dataBase.getMessagePreviewInfoById(id)!.threadId!;
/**
 * Gives undefined once the conversation is deleted, which later tests use to check that it is
 * gone.
 */
const row = (threadId: number) =>
  store.dataBase.executeQuery('SELECT * FROM Thread WHERE id = ?', true, threadId)[0];
/**
 * The names of table and column become part of the SQL text, as SQLite accepts parameters only for
 * values.
 */
const links = (table: string, column: string, threadId: number) =>
  store.dataBase
    .executeQuery(`SELECT ${column} AS value FROM ${table} WHERE threadId = ?`, true, threadId)
    .map(({ value }) => value);

it('joins letters through their References, in whatever order they come', async () => {
  const other = addAccount(store.dataBase, 'other@x');
  // The order is deliberately not chronological. "fourth" refers to a letter that comes last, so
  // it has a conversation of its own until "third" arrives and connects it with "first" and
  // "second".
  const ids = await store.saveThreaded(
    { messageId: 'second', references: ['first'] },
    { messageId: 'apart', inReplyTo: 'first' },
    { messageId: 'fourth', references: ['third'] },
    { messageId: 'first', date: '2020-01-01T00:00:00.000Z' },
    {
      messageId: 'elsewhere',
      references: ['first'],
      accountId: other.accountId,
      folderId: other.folders.INBOX,
    },
    { messageId: 'third', references: ['first', 'second'] },
  );
  const [second, apart, fourth, first, elsewhere, third] = ids.map(threadOf);
  expect([first, third, fourth]).toEqual([second, second, second]);
  // "apart" names "first" only in inReplyTo, which the search does not follow, and "elsewhere"
  // belongs to another account. Each therefore stays alone, which makes three conversations.
  expect(new Set([first, apart, elsewhere]).size).toBe(3);
  expect(row(first!)).toMatchObject({ threadLength: 4, unread: 4, localMessagesCount: 0, endId: ids.at(-1) });
  const messageIds = store.dataBase.getThreadById(first!).map(({ messageId }) => messageId);
  // Sorted by date and then id, so "first" leads with its date in 2020 although it was saved
  // fourth.
  expect(messageIds).toEqual(['first', 'second', 'fourth', 'third']);
  expect(store.dataBase.executeQuery('SELECT 1 FROM Thread')).toHaveLength(3);
});

it('leaves letters in Trash alone, but reaches others through them', async () => {
  const { dataBase, folders, accountId } = store;
  const [first, deleted, answer] = await store.saveThreaded(
    { messageId: 'first' },
    { messageId: 'deleted', references: ['first'], folderId: folders.Trash },
    { messageId: 'answer', references: ['deleted'] },
  );
  expect(threadOf(answer!)).toBe(threadOf(first!));
  expect(threadOf(deleted!)).not.toBe(threadOf(first!));
  // The query passes through the letter in Trash to reach "first", and drops it only in the final
  // selection by folder flags.
  const conversation = dataBase.buildThreadByIdAndAccount('answer', accountId, false);
  expect(conversation.map(({ messageId }) => messageId)).toEqual(['first', 'answer']);
});

it('joins many answers to a letter in Trash without looking for the others again for each', async () => {
  const { dataBase, folders, aLetter } = store;
  const answers = (folderId: number) =>
    Array.from({ length: 40 }, () => aLetter({ references: ['deleted'], folderId }));
  await dataBase.saveMessages([
    aLetter({ messageId: 'deleted', folderId: folders.Trash }),
    ...answers(folders.Trash),
  ]);
  // The spy still runs the real method and records what it returns, so the rows read while saving
  // can be added up.
  const reading = vi.spyOn(dataBase, 'rows');
  const saved = await dataBase.saveMessages(answers(folders.INBOX));
  const read = reading.mock.results.reduce((sum, { value }) => sum + (value as unknown[]).length, 0);
  const threads = saved.map((one) => one.status === 'fulfilled' && threadOf(one.value));
  expect(new Set(threads).size).toBe(1);
  // If each of the 40 searches continued from the letter in Trash, it would get the 40 answers
  // there again, at least 1600 rows in all. With `PassedLetters`, later searches stop at that
  // letter.
  expect(read).toBeLessThan(1000);
});

it('counts copies of a letter once, as read when one copy is', async () => {
  const { dataBase, accountId, folders } = store;
  const letter = { messageId: 'a', subject: 'Счёт' };
  const answer = { messageId: 'b', subject: 'Re: Счёт', references: ['a'] };
  const [inInbox] = await store.saveThreaded(
    letter,
    { ...letter, folderId: folders.Archive, from: 'petr@c.ru', plainText: 'Те кст\r\n' },
    answer,
    { ...answer, folderId: folders.Archive },
  );
  const threadId = threadOf(inInbox!);
  // Four stored rows make two letters. The Archive copy of "a" has its sender and text written
  // differently, yet must yield the same `writing` as the one in the inbox.
  expect(row(threadId)).toMatchObject({ threadLength: 2, unread: 2 });
  expect(links('ThreadByFolder', 'folderId', threadId)).toEqual([folders.INBOX, folders.Archive]);
  dataBase.saveFlagsIntoDatabase({ accountId, folderId: folders.INBOX, previewId: inInbox!, isViewed: true });
  expect(row(threadId)).toMatchObject({ unread: 1 });
  // The server now reports the copy as read, too.
  dataBase.messageUpdateFlagsIfChanged(accountId, folders.Archive, 2, MessageFlag.MessageFlagSeen);
  expect(row(threadId)).toMatchObject({ unread: 1 });
  expect(dataBase.getThreadById(threadId)).toHaveLength(2);
  // The copy in Archive keeps the letter in the conversation, so the length stays 2. As that copy
  // was marked as read above, unread stays 1; otherwise it would rise to 2.
  dataBase.removeMessageFromThread(inInbox!);
  expect(row(threadId)).toMatchObject({ threadLength: 2, unread: 1 });
});

it('shows each of several letters that share a Message-ID, in one folder or in several', async () => {
  const real = { messageId: 'a', subject: 'Счёт', plainText: 'Счёт 111' };
  const ids = await store.saveThreaded(
    real,
    { ...real, plainText: 'Счёт 666', date: '2020-01-01T00:00:00.000Z' },
    { ...real, folderId: store.folders.Archive },
    { ...real, folderId: store.folders.Archive, from: 'Пётр <eve@c.ru>' },
    { ...real, folderId: store.folders.Archive, subject: 'Счёт 2' },
  );
  const threadId = threadOf(ids[0]!);
  // Only the third letter is a copy of the first: same content, other folder. The second has
  // another text, the fourth another sender and the fifth another subject, so 5 rows count as 4
  // letters.
  expect(row(threadId)).toMatchObject({ threadLength: 4, unread: 4 });
  const shown = store.dataBase.getThreadById(threadId).map(({ id }) => id);
  expect(shown).toEqual([ids[1], ids[0], ids[3], ids[4]]);
});

it('takes a letter to oneself from the inbox: among the sent ones it was always read', async () => {
  const { dataBase, accountId, folders } = store;
  dataBase.saveMailFolder({ path: 'Sent', flags: FolderFlag.FolderFlagSentMail }, accountId, 'Sent', 0);
  const folderId = dataBase.getFoldersForAccount(accountId).find(({ name }) => name === 'Sent')!.id;
  // Both copies need the same date, so that the folder decides which one becomes endId. With
  // different dates, the later copy would win.
  const letter = { messageId: 'a', subject: 'Себе', date: '2024-01-01T00:00:00.000Z' };
  const [id] = await store.saveThreaded(letter, {
    ...letter,
    folderId,
    allFlags: MessageFlag.MessageFlagSeen,
  });
  const threadId = threadOf(id!);
  // The copy in Sent is read, but `LETTERS` considers it only if there is no other copy, so unread
  // is 1.
  expect(row(threadId)).toMatchObject({ threadLength: 1, unread: 1, endId: id });
  expect(dataBase.getThreadById(threadId)).toMatchObject([{ id, isViewed: 0 }]);
  dataBase.saveFlagsIntoDatabase({ accountId, folderId: folders.INBOX, previewId: id!, isViewed: true });
  expect(row(threadId)).toMatchObject({ unread: 0 });
});

it('shows a conversation by the sent copy of its newest letter on services with labels, also when stored earlier', async () => {
  const { FolderFlagInbox, FolderFlagStarred, FolderFlagSentMail, FolderFlagAllMail } = FolderFlag;
  const { accountId, folders } = addAccountWith(store.dataBase, 'olga@b.ru', {
    ...{ INBOX: FolderFlagInbox, Starred: FolderFlagStarred, Sent: FolderFlagSentMail },
    ...{ Contracts: 0, All: FolderFlagAllMail },
  });
  const answer = {
    accountId,
    messageId: 'answer',
    references: ['question'],
    date: '2024-03-06T10:00:00.000Z',
  };
  const { INBOX: _, ...shown } = folders;
  // The ids follow the order of the folders above: the skipped one is the copy in Starred, the
  // next the copy in Sent. All copies share one date, so `LAST` chooses by folder.
  const [question, , sent] = await store.saveThreaded(
    { accountId, folderId: folders.INBOX, messageId: 'question' },
    ...Object.values(shown).map((folderId) => ({ ...answer, folderId })),
  );
  const threadId = threadOf(question!);
  expect(row(threadId)).toMatchObject({ threadLength: 2, endId: sent });
  // Puts an outdated endId into the row and changes the stored marker, so that opening the same
  // file again has something to mend.
  store.dataBase.run('UPDATE Thread SET endId = ?', question!);
  store.dataBase.run(`UPDATE user_params SET value = '1' WHERE name = 'earlierDataMended'`);
  new DataBase({ file: store.file }).close();
  expect(row(threadId)).toMatchObject({ endId: sent });
});

it('renews folders, addresses and counters when a letter leaves, and ends with the last one', async () => {
  const { dataBase, folders } = store;
  // The two spaces before ivan@x leave one after splitting at the comma and space, which checks
  // that addresses are trimmed.
  const [first, answer] = await store.saveThreaded(
    { messageId: 'a', from: 'Пётр <p@x>', to: 'anna@x,  ivan@x', localMessage: 1 },
    { references: ['a'], from: 'olga@x', to: 'anna@x', folderId: folders.Archive, localMessage: 1 },
  );
  const threadId = threadOf(first!);
  expect(links('ThreadByContact', 'contactEmail', threadId)).toEqual([
    'Пётр <p@x>',
    'anna@x',
    'ivan@x',
    'olga@x',
  ]);
  dataBase.removeMessageFromThread(first!);
  expect(row(threadId)).toMatchObject({ threadLength: 1, localMessagesCount: 1, endId: answer });
  expect(links('ThreadByFolder', 'folderId', threadId)).toEqual([folders.Archive]);
  // anna@x stays because the answer contains it, too. The other two addresses occurred only in the
  // letter that left.
  expect(links('ThreadByContact', 'contactEmail', threadId)).toEqual(['anna@x', 'olga@x']);
  dataBase.setMessageIsLocal(answer!, false);
  expect(row(threadId)).toMatchObject({ localMessagesCount: 0 });
  dataBase.removeMessageFromThread(answer!, threadId);
  expect(row(threadId)).toBeUndefined();
  expect(links('ThreadByFolder', 'folderId', threadId)).toEqual([]);
});

it('merges into the first thread that is still there', async () => {
  const { dataBase } = store;
  const ids = await store.saveThreaded({}, {}, {});
  const [one, two, three] = ids.map(threadOf) as [number, number, number];
  // 99 is no conversation and is skipped. The order of the list decides which one remains, not the
  // lowest id, so `three` takes the letters of the other two.
  expect(dataBase.mergeThreads([99, three, one, two])).toBe(three);
  expect(ids.map(threadOf)).toEqual([three, three, three]);
  expect([row(one), row(two)]).toEqual([undefined, undefined]);
  expect(() => dataBase.addMessageToThread(ids[0]!, one)).toThrow(
    expect.objectContaining({ title: 'Не удалось получить информацию об обновляемой цепочке' }),
  );
  expect(() => dataBase.createSingleMessageThread(99)).toThrow(
    expect.objectContaining({ title: 'Не удалось создать цепочку' }),
  );
});

it('follows many letters that are moved, and threads those that have none', async () => {
  const { dataBase, folders } = store;
  const references = ['a'];
  const ids = await store.saveThreaded({ messageId: 'a' }, { references }, { references });
  const threadId = threadOf(ids[0]!);
  const move = (folderId: number, ...moved: number[]) =>
    dataBase.moveMessages(
      moved.map((previewId) => ({ previewId })),
      { folderId },
    );
  // Sorted because the query for links sets no order.
  const state = () => [ids.map(threadOf), links('ThreadByFolder', 'folderId', threadId).sort()];

  // An unknown id is reported in the result and does not keep the other letter from being moved.
  expect(await move(folders.Archive, ids[1]!, 99)).toMatchObject([
    { text: expect.stringContaining('Не найдено сообщение с идентификатором 99') as string },
  ]);
  expect(state()).toEqual([
    [threadId, threadId, threadId],
    [folders.INBOX, folders.Archive],
  ]);
  // Each letter in Trash gets a conversation of its own. The one in Archive keeps the old id, now
  // with length 1 and without the link to the inbox.
  await move(folders.Trash, ids[0]!, ids[2]!);
  expect(new Set(ids.map(threadOf)).size).toBe(3);
  expect([row(threadId), state()[1]]).toMatchObject([{ threadLength: 1, unread: 1 }, [folders.Archive]]);
  // The letter in Archive refers to "a", so the search finds the old conversation again and both
  // letters return to it.
  await move(folders.INBOX, ids[0]!, ids[2]!);
  expect(state()).toEqual([
    [threadId, threadId, threadId],
    [folders.INBOX, folders.Archive],
  ]);
  expect(row(threadId)).toMatchObject({ threadLength: 3, unread: 3 });

  await store.save({ references });
  await store.save({ isReport: 1 });
  // `save` leaves both letters without a conversation. The only result is for the one with
  // References, whose id follows the last of `ids`; the one with isReport gets none.
  expect(await dataBase.buildThreads()).toMatchObject([{ status: true, msgId: ids[2]! + 1, suberrors: [] }]);
  expect(row(threadId)).toMatchObject({ threadLength: 4, endId: ids[2]! + 1 });
});
