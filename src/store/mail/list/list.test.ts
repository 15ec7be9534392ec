/*
 * Runs the mail list with a real store against a simulated backend. The tests change `stored`,
 * which is what the worker has, mark the lists stale where the store should notice, look at a span
 * of rows and then examine the state or the requests. Ids of letters start out equal to their
 * places in the list, so a shifted row shows at once. Before each test the backend mock, the
 * stored letters and the store are made anew, with folder 3 of account 1 open.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { FolderFlag } from '../../../constants/mailFlags';
import type { MailAccountRecord } from '../../../types/mailAccount';
import { contactsSlice } from '../../contacts/contactsSlice';
import { type AppStore, createAppStore } from '../../createAppStore';
import { newestVersion } from '../../requests/drafts';
import { userActions } from '../../user/userSlice';
import { mailAccountsActions, mailAccountsSlice } from '../accounts/mailAccountsSlice';
import { refreshMailCounters } from '../folders/refreshFolders';
import { verifyOrDecryptMessage } from '../letters/verifyOrDecryptMessage';
import { markChosenRead, selectTargets } from '../letters/chosenLetters';
import { messagesActions, messagesSlice } from '../messagesSlice';
import { type ListKey, type MailFolderEntry, shownListKey } from '../messagesState';
import { selectListQuery } from './listQuery';
import { loadRowsInView } from './loadRows';
import { showLetter } from './showLetter';
import { tickAll } from './tickAll';
import { tickRange } from './tickRange';

/**
 * Vitest moves `vi.mock` above the imports, so the mock that its factory uses has to be created
 * there too.
 */
const { ask } = vi.hoisted(() => ({ ask: vi.fn() }));
vi.mock('../../requests/invokeBackend', () => ({ invokeBackend: ask }));
vi.mock('../../requests/drafts', () => ({ newestVersion: vi.fn() }));

/** Ids of the letters that the worker has stored, in the order of the list. */
let stored: number[];
let store: AppStore;
const aRow = (id: number) => ({ id, folderId: 3, accountId: 1, references: [] });
/**
 * `letters(3, 2000)` gives 2000, 2001 and 2002; without `first` the ids start at 0.
 */
const letters = (count: number, first = 0) => Array.from({ length: count }, (_, place) => first + place);

interface Request {
  readonly offset?: number;
  readonly count?: number;
  readonly startIndex?: number;
  readonly stopIndex?: number;
  readonly ids?: readonly number[];
}
/**
 * Answers like the worker would for a folder of plain letters. Without a page, `count` is Infinity
 * and the slice runs to the end, as for a request for the whole list.
 */
async function answer(
  name: string,
  { offset = 0, count = Infinity, startIndex, stopIndex, ids }: Request = {},
) {
  // This name also ends in "Count" but is answered with a bare number, so it must be tested before
  // the next line.
  if (name === 'getFilteredPreviewCount') return stored.length;
  if (name.endsWith('Count')) return { total: stored.length, unread: 0 };
  // Filters `stored` and not `ids`, so the rows come in the order of the list, and letters that
  // are no longer stored are left out.
  if (ids) return stored.filter((id) => ids.includes(id)).map(aRow);
  // Accepts both ways to name a page: offset 60 with count 60 ends at 119, as does a `stopIndex`
  // of 119.
  const [first, last] = [startIndex ?? offset, stopIndex ?? offset + count - 1];
  return stored.slice(first, last + 1).map(aRow);
}

/**
 * Stores account 1 with the given settings. `choose()` without any leaves grouping and hiding of
 * reports off.
 */
const choose = (habits: object = {}) => {
  const account = { id: 1, mailAccountCommonParams: habits } as unknown as MailAccountRecord;
  store.dispatch(mailAccountsActions.saveMailAccount([account]));
};
/**
 * Evaluated at each look, so a folder, filter or setting that a test has just changed is taken
 * into account.
 */
const question = () => selectListQuery(store.getState(), shownListKey(store.getState().messages));
const look = (first: number, last: number) => store.dispatch(loadRowsInView(question(), first, last));
const list = () => store.getState().messages.lists[shownListKey(store.getState().messages)];
/**
 * The default is for requests without parameters, such as some counts.
 */
const asked = () => ask.mock.calls.map(([name, { offset } = {} as Request]) => [name, offset]);

beforeEach(() => {
  stored = letters(1000);
  // The reset also drops one-time answers that an earlier test has not used up.
  ask.mockReset().mockImplementation(answer);
  store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  store.dispatch(mailAccountsActions.saveChoosedMailAccountId(1));
  store.dispatch(messagesActions.chooseFolder({ id: 3 }));
  choose();
});

it('asks for every kind of list and counts the same rows', async () => {
  const place = { accountId: 1, folderId: 3 };
  const order = { orderField: 'subjectDataKey', orderAscending: 'ASC' };
  const page = { offset: 0, count: 60 };
  store.dispatch(
    userActions.changeSortParams({
      index: '/mail',
      data: { sortBy: 'subjectDataKey', sortDirection: 'ASC' },
    }),
  );
  // Each case holds the list, the account settings, the request for rows with its parameters, and
  // the request for the count with its parameters. In the third case hidden reports override
  // grouping, so single letters are asked for. Saved letters and reports are expected without an
  // order.
  const cases: [ListKey, object, string, object, string, object?][] = [
    ['folder.3', {}, 'getMessages', { ...place, ...order, hideReports: false }, 'getMessagesCount', place],
    ['folder.3', { lettersGrouping: true }, 'getThreads', { ...place, ...order }, 'getThreadsCount', place],
    [
      'folder.3',
      { lettersGrouping: true, hideReports: true },
      'getMessages',
      { ...place, ...order, hideReports: true },
      'getMessagesCount',
      { ...place, hideReports: true },
    ],
    ['virtual.0', { hideReports: true }, 'getMessages', { ...order, hideReports: true }, 'getMessagesCount'],
    ['virtual.1', { lettersGrouping: true }, 'getLocalThreads', {}, 'getLocalThreadsCount'],
    ['virtual.1', {}, 'getLocalMessages', {}, 'getLocalMessagesCount'],
    ['virtual.2', { lettersGrouping: true }, 'getReports', { accountId: 1 }, 'getReportsCount'],
  ];
  for (const [key, habits, rows, request, count, counted = {}] of cases) {
    choose(habits);
    const [kind, number] = key.split('.');
    // With no list remembered, the next look has to ask for the count as well as for rows.
    store.dispatch(messagesActions.forgetLists());
    // "folder.3" becomes folder 3, while "virtual.2" becomes id 0 with subtype 2.
    store.dispatch(
      messagesActions.chooseFolder(
        kind === 'folder' ? { id: Number(number) } : { id: 0, subtype: Number(number) as 0 },
      ),
    );
    ask.mockClear();
    await look(0, 9);
    expect(ask.mock.calls.map(([name]) => name)).toEqual([count, rows]);
    // The count of saved letters has no parameters, hence the empty object. This comparison allows
    // further fields.
    expect(ask.mock.calls[0]![1] ?? {}).toMatchObject(counted);
    // Compares the whole request, so a stray order or folder would fail here. The view has 10
    // rows, but a page of 60 is read.
    expect(ask.mock.calls[1]![1]).toEqual({ ...page, ...request });
  }
});

it('searches for names in the address books too, and hides reports in a folder alone', async () => {
  // Reports are hidden throughout, yet the first filter below expects `hideReports` to be false
  // because it names no folder.
  choose({ hideReports: true });
  const contact = (email: string, name: string, surname: string) =>
    ({ type: 1, email, name, surname }) as never;
  const local = { 1: contact('anna@b.ru', 'Анна', 'Белова'), 2: contact('vera@b.ru', 'Вера', 'Орлова') };
  const state = store.getState().contacts.contacts;
  // Builds a second store from the state of the first, to have contacts in it from the start.
  store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice], {
    ...store.getState(),
    contacts: { ...store.getState().contacts, contacts: { ...state, 1: local } },
  });
  // The name is typed in small letters and still finds Анна Белова, but not the other contact. The
  // second filter has no name to look up, so its contacts must be an empty list.
  for (const [filter, contacts, hideReports] of [
    [
      { From: 'анна белова' },
      [{ email: 'anna@b.ru', searchByFullName: 'АннаБелова|АннаБелова|БеловаАнна' }],
      false,
    ],
    [{ withAttachment: true, folder: 3 }, [], true],
  ] as const) {
    store.dispatch(messagesActions.saveFilterParams(filter));
    await look(0, 9);
    const request = { choosedMailAccountId: 1, filter, contacts, hideReports, startIndex: 0 };
    // `toMatchObject` below compares the other fields; a search must send `startIndex` and not an
    // offset.
    expect(ask).toHaveBeenLastCalledWith('getFilteredPreview', expect.objectContaining({ contacts }));
    expect(ask.mock.lastCall![1]).toMatchObject(request);
  }
});

it('counts only what a list of conversations shows, where reports have no place', async () => {
  const none = { total: 0, unread: 0 };
  for (const [habits, hideReports] of [
    [{ lettersGrouping: true }, true],
    [{}, false],
  ] as const) {
    choose(habits);
    // Answers only the next request, the one for the counters. The search afterwards gets its
    // answer from `answer` again.
    ask.mockResolvedValueOnce({ folders: {}, allMail: none, saved: none, reports: none });
    await store.dispatch(refreshMailCounters());
    expect(ask).toHaveBeenCalledWith('getMailCounts', { accountId: 1, hideReports });
    // The search in the folder must agree with the counters about reports, or the numbers beside
    // the folders would not match the list.
    store.dispatch(messagesActions.saveFilterParams({ readStatus: '=', folder: 3 }));
    await look(0, 9);
    expect(ask.mock.lastCall![1]).toMatchObject({ hideReports });
  }
});

it('asks only for what is still in view when the last answer has come', async () => {
  await look(0, 9);
  // Forgets the first look, which has already fetched the count, so only requests for rows are
  // left to compare.
  ask.mockClear();
  // The first view is asked for at once. While its answer is awaited the view moves to 500 and on
  // to 700, so nobody needs the rows around 500 any more and they are skipped.
  await Promise.all([look(300, 310), look(500, 510), look(700, 710)]);
  expect(asked()).toEqual([
    ['getMessages', 270],
    ['getMessages', 660],
  ]);
  expect(list()?.rows[700]?.id).toBe(700);
  // These rows came along with the request that started at 660, so there must be no third one.
  await look(705, 712);
  expect(ask).toHaveBeenCalledTimes(2);
});

it('reads a list again where it is looked at, with the letters that new ones have moved', async () => {
  await look(500, 510);
  // With 70 new letters on top, letter 500 moves from place 500 to 570, and the count grows from
  // 1000 to 1070.
  stored.unshift(...letters(70, 2000));
  store.dispatch(messagesActions.markListsStale(undefined));
  await look(500, 510);
  expect(list()).toMatchObject({ count: 1070, rows: { 570: { id: 500 }, 580: { id: 510 } } });
  // Only the surroundings of the view are read again; the top of the list is forgotten until
  // someone looks there.
  expect(list()!.rows[0]).toBeUndefined();

  // If letters arrive while the list is being read, it is read again.
  store.dispatch(messagesActions.markListsStale(undefined));
  // Replaces just the first request of this reading, so the mark is set while the reading is under
  // way.
  ask.mockImplementationOnce(async (name) => {
    store.dispatch(messagesActions.markListsStale(undefined));
    return answer(name);
  });
  await look(500, 510);
  // The end of a reading must not clear a mark that was set after it began, or the newest letters
  // would stay unseen.
  expect(list()!.isStale).toBe(true);
});

it('calls an opened folder empty only if no letters can have come since it was read', async () => {
  stored = [];
  await look(0, 9);
  store.dispatch(messagesActions.chooseFolder({ id: 3 }));
  // Nothing was marked stale, so the known count of 0 survives choosing the folder again and can
  // be shown at once.
  expect(list()).toMatchObject({ count: 0 });
  store.dispatch(messagesActions.markListsStale(undefined));
  store.dispatch(messagesActions.chooseFolder({ id: 3 }));
  // Letters may have come since, so no list is kept that could be taken for an empty one.
  expect(list()).toBeUndefined();
});

it('shows letters as read that come into view while the store is marking them', async () => {
  // What the database has for every letter: unread until the flag change below is through.
  let isViewed = 0;
  const none = { total: 0, unread: 0 };
  ask.mockImplementation(async (name, request) => {
    if (name === 'processFlagChanges') {
      // Has to finish before `isViewed` changes, so that these rows arrive as unread in the middle
      // of the marking.
      await look(500, 510);
      isViewed = 1;
      return {};
    }
    // This name ends in "Counts", so `answer` would take it for a request for rows.
    if (name === 'getMailCounts') return { folders: {}, allMail: none, saved: none, reports: none };
    const found = await answer(name, request);
    return Array.isArray(found) ? found.map((row) => ({ ...row, isViewed })) : found;
  });
  await look(0, 9);
  // Ticks letter 505 too, although its row has not been loaded yet.
  await store.dispatch(tickAll());
  await store.dispatch(markChosenRead(selectTargets(store.getState()), true));
  await look(500, 510);
  expect(list()?.rows[505]?.isViewed).toBe(true);
});

it('keeps ticked letters at hand when the list forgets them, and ticks the whole list', async () => {
  const targets = () => selectTargets(store.getState()).map(({ id }) => id);
  await look(0, 9);
  store.dispatch(messagesActions.setCheckedMessages([3, 5]));
  store.dispatch(messagesActions.markListsStale(undefined));
  await look(500, 510);
  expect(list()!.rows[3]).toBeUndefined();
  // The list no longer has rows 3 and 5, so their letters must come from what was kept when they
  // were ticked.
  store.dispatch(messagesActions.setCheckedMessages([3, 5, 505]));
  expect(targets()).toEqual([3, 5, 505]);

  // The store is not told of this, so `tickAll` must ask for the letters and cannot rely on the
  // 1000 it has counted.
  stored.shift();
  await store.dispatch(tickAll());
  // One letter arrives and ticked letter 800 disappears. Of the 999 ticks 998 remain, and 2000
  // must not get one just because everything was ticked before.
  stored = [2000, ...stored.filter((id) => id !== 800)];
  store.dispatch(messagesActions.markListsStale(undefined));
  await look(0, 9);
  expect(targets(), 'without the new one').toEqual(stored.slice(1));
});

it('takes the ticks from letters that a list no longer has, and then acts on the selected one', async () => {
  const targets = () => selectTargets(store.getState()).map(({ id }) => id);
  await look(0, 9);
  store.dispatch(messagesActions.changeSelectedMessageId(4));
  store.dispatch(messagesActions.setCheckedMessages([3, 5]));
  // First letter 3 goes and the tick on 5 remains. Then 5 goes too, and with no ticks left the
  // action applies to the selected letter 4.
  for (const [left, chosen] of [
    [[2000, ...letters(1000).filter((id) => id !== 3)], [5]],
    [letters(1000).filter((id) => id !== 3 && id !== 5), [4]],
  ] as const) {
    stored = [...left];
    store.dispatch(messagesActions.markListsStale(undefined));
    await look(0, 9);
    expect(targets()).toEqual(chosen);
  }
});

it('knows of a ticked letter that was just sent when its server has it', async () => {
  ask.mockImplementation(async (name, request) => {
    const found = await answer(name, request);
    // Counts pass through unchanged; only rows get the marks of a letter that its server does not
    // have yet.
    return Array.isArray(found) ? found.map((row) => ({ ...row, localMessage: 1, isUnfiled: true })) : found;
  });
  await look(0, 1);
  store.dispatch(messagesActions.setCheckedMessages([1]));
  expect(selectTargets(store.getState())).toMatchObject([{ id: 1, localMessage: true }]);
  // The next answers lack both marks but have the same id. `findChosen` would take the row for
  // unchanged if the ticked letter were not marked `isUnfiled`.
  ask.mockImplementation(answer);
  store.dispatch(messagesActions.markListsStale(undefined));
  await look(0, 1);
  expect(selectTargets(store.getState())).toMatchObject([{ id: 1, localMessage: false }]);
});

it('keeps the tick and the selection of a draft that was stored anew', async () => {
  const drafts = { id: 3, flags: FolderFlag.FolderFlagDrafts, parsedFlags: {} } as MailFolderEntry;
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [drafts] }));
  await look(0, 9);
  store.dispatch(messagesActions.changeSelectedMessageId(4));
  store.dispatch(messagesActions.setCheckedMessages([4, 5]));
  // Letter 4 has been stored again as 2000, while 5 has no newer version.
  vi.mocked(newestVersion).mockImplementation(async ({ id }) => (id === 4 ? 2000 : id));
  stored = [2000, ...letters(1000).filter((id) => id !== 4 && id !== 5)];
  store.dispatch(messagesActions.markListsStale(undefined));
  await look(0, 9);
  const { selectedMessageId, checkedMessagesIds } = store.getState().messages;
  // The tick and the selection of 4 pass to 2000. The tick of 5 is dropped, as neither the letter
  // nor a successor is in the list.
  expect([selectedMessageId, checkedMessagesIds]).toEqual([2000, [2000]]);
});

it('does not ask for all ticked letters after each portion of them that leaves, but once all have left', async () => {
  await store.dispatch(tickAll());
  const letter = (id: number) => ({ id, Folder_ID: 3 }) as never;
  const asksForTicked = async () => {
    ask.mockClear();
    store.dispatch(messagesActions.markListsStale(undefined));
    await look(0, 9);
    // Reading a page or the whole list sends no `ids`, so their presence shows that particular
    // letters were asked for.
    return ask.mock.calls.some(([, request]) => (request as Request | undefined)?.ids);
  };
  // While this action is under way, the ticks are not compared with the database after each
  // portion.
  store.dispatch(messagesActions.setLongAction({ name: 'Перемещение писем', done: 0, total: 1000 }));
  store.dispatch(messagesActions.beginRemoval({ letters: letters(200).map(letter), targetFolderId: 4 }));
  expect(await asksForTicked()).toBe(false);
  // Leaves 201 to 999. Letter 200 was not among the 200 that were moved, so its tick can go only
  // if the store asks about it afterwards.
  stored = letters(799, 201);
  store.dispatch(messagesActions.endRemoval());
  store.dispatch(messagesActions.setLongAction(undefined));
  expect(await asksForTicked()).toBe(true);
  // The ticks must be exactly the 799 letters that are left.
  expect(store.getState().messages.checkedMessagesIds).toEqual(stored);
});

it('keeps the tick and the selection of a conversation that a reply joins, wherever its row stands', async () => {
  choose({ lettersGrouping: true });
  /** The last letter of each conversation, in the order of the list. */
  let threads = letters(100).map((threadId) => ({
    ...aRow(threadId),
    threadId: threadId + 1000,
    chainLength: 1,
  }));
  ask.mockImplementation(async (name, { offset = 0, count = Infinity, threadIds }) => {
    if (name === 'getThreadsCount') return { total: threads.length };
    // A request for certain conversations has no page, so the defaults return all that were found.
    const rows = threadIds ? threads.filter(({ threadId }) => threadIds.includes(threadId)) : threads;
    return rows.slice(offset, offset + count);
  });
  const chosen = () => {
    const { checkedMessagesIds, selectedMessageId } = store.getState().messages;
    return [checkedMessagesIds, selectedMessageId, selectTargets(store.getState()).map(({ id }) => id)];
  };
  // Loads all 100 rows, so that the letters ticked and selected next are known to the store.
  await look(0, 99);
  store.dispatch(messagesActions.changeSelectedMessageId(98));
  store.dispatch(messagesActions.setCheckedMessages([1, 99]));
  // A reply joins three conversations: the last letters 1, 98 and 99 become 501, 598 and 599. The
  // `threadId` stays, and it is the only link between the old row and the new one.
  threads = threads.map((row) =>
    row.id === 1 || row.id > 97 ? { ...row, id: row.id + 500, chainLength: 2 } : row,
  );
  store.dispatch(messagesActions.markListsStale(undefined));
  await look(0, 9);
  // Row 99 is outside what was read again, so its new letter must have been found by its
  // conversation.
  expect(list()!.rows[99]).toBeUndefined();
  expect(chosen()).toEqual([[501, 599], 598, [501, 599]]);
  // Without ticks the action falls back to the selected conversation, which must already be known
  // by its new letter.
  store.dispatch(messagesActions.setCheckedMessages([]));
  expect(chosen()).toEqual([[], 598, [598]]);
});

it('ticks and unticks a range with the letters in it that were never loaded', async () => {
  const ticked = () => store.getState().messages.checkedMessagesIds;
  await look(0, 9);
  // An id equals its index unless the test gives another one.
  const at = (index: number, id: number | undefined = index) => ({ index, id });
  // Both ends are included: 5 to 500 are 496 letters, most of which no look has loaded.
  await store.dispatch(tickRange(at(5), at(500), true));
  expect(ticked()).toEqual(letters(496, 5));
  expect(selectTargets(store.getState())).toHaveLength(496);
  // Letters have been added above the rows, and for one row only the id is known.
  stored.unshift(...letters(3, 2000));
  // The range runs upwards, and its indexes are 3 too low after the new letters, so the ids must
  // decide. It unticks 10 to 490.
  await store.dispatch(tickRange(at(490), at(10), false));
  // Index -1 matches no row, so 495 can be found by its id alone. After 495 to 499 are unticked, 5
  // to 9, 491 to 494 and 500 remain.
  await store.dispatch(tickRange(at(-1, 495), at(499), false));
  expect(ticked()).toEqual([...letters(5, 5), ...letters(4, 491), 500]);

  // Not awaited, so that the folder changes while the range is still being read. Ticks from folder
  // 3 must not appear in folder 4.
  const ticking = store.dispatch(tickRange(at(5), at(500), true));
  store.dispatch(messagesActions.chooseFolder({ id: 4 }));
  await ticking;
  expect(ticked()).toEqual([]);
});

it('asks again for what the worker has died over', async () => {
  // Only the first request fails, so the rows can come only from another attempt within the same
  // look.
  ask.mockRejectedValueOnce(new Error());
  await look(0, 9);
  expect(list()).toMatchObject({ rows: { 1: { id: 1 } } });
});

it('ends a list where its rows end, whatever was counted', async () => {
  await look(0, 9);
  // Cuts the stored letters to 0 to 94 without marking the list stale, so the store still believes
  // in 1000.
  stored.length = 95;
  // The answer ends before row 99, and that short answer must correct the count to 95.
  await look(80, 99);
  expect(list()).toMatchObject({ count: 95, rows: { 94: { id: 94 } } });
});

it('shows the rest of a list while a silent server lets letters leave it', async () => {
  vi.useFakeTimers();
  // Moves the simulated clock while the look is pending, or anything in it that waits for a timer
  // would never go on.
  const lookPatiently = (first: number, last: number) =>
    Promise.all([look(first, last), vi.advanceTimersByTimeAsync(1000)]);
  await look(0, 9);
  const leaving = [2, 3].map((id) => list()!.rows[id]!);
  // The removal stays pending and `stored` still has both letters, so the list itself must leave
  // them out.
  store.dispatch(messagesActions.beginRemoval({ letters: leaving }));
  await lookPatiently(500, 509);
  // The 1000 stored letters less 2 give 998. Letter 4 moves up to row 2, and letter 502 to row
  // 500.
  expect(list()).toMatchObject({ count: 998, rows: { 1: { id: 1 }, 2: { id: 4 }, 500: { id: 502 } } });
  // Letters that are being moved elsewhere must not be ticked with the rest.
  const ticked = () => store.getState().messages.checkedMessagesIds;
  // The indexes refer to the rows as shown, so 1 to 3 are letters 1, 4 and 5.
  await store.dispatch(tickRange({ index: 1 }, { index: 3 }, true));
  expect(ticked()).toEqual([1, 4, 5]);
  await store.dispatch(tickAll());
  expect(ticked()).toHaveLength(998);
  // The user moves another letter into the folder. It appears at the top.
  const arriving = [{ id: 2000, Folder_ID: 4 }] as never;
  store.dispatch(messagesActions.beginRemoval({ letters: arriving, targetFolderId: 3 }));
  stored.unshift(2000);
  // One removal has ended, but letters 2 and 3 are still leaving and must stay hidden.
  store.dispatch(messagesActions.endRemoval());
  await lookPatiently(900, 909);
  // 1001 stored letters less 2 give 999. One letter came in above and two are hidden, so row 900
  // has letter 901.
  expect(list()).toMatchObject({ count: 999, rows: { 900: { id: 901 } } });
  stored.unshift(2001);
  store.dispatch(messagesActions.markListsStale(undefined));
  await lookPatiently(0, 9);
  // The list now begins with 2001, 2000, 0, 1 and 4, and 1002 less 2 gives 1000.
  expect(list()).toMatchObject({ count: 1000, rows: { 0: { id: 2001 }, 4: { id: 4 } } });
  stored = stored.filter((id) => id !== 2 && id !== 3);
  store.dispatch(messagesActions.endRemoval());
  await lookPatiently(0, 9);
  // The database has dropped 2 and 3 itself, so they must not be subtracted a second time: the
  // count stays 1000.
  expect(list()).toMatchObject({ count: 1000, rows: { 0: { id: 2001 }, 4: { id: 4 } } });
  vi.useRealTimers();
});

it('opens beside the list only what is still selected, and leaves nothing else there when that fails', async () => {
  const letter = (id: number) => ({ id, threadId: 7 }) as never;
  ask.mockImplementation(async (_, id: number) => aRow(id));
  store.dispatch(messagesActions.changeSelectedMessageId(2));
  // Both are asked for at once, but 2 is selected, so the answer for 1 must not be shown,
  // whichever comes first.
  await Promise.all([store.dispatch(showLetter(letter(1))), store.dispatch(showLetter(letter(2)))]);
  expect(store.getState().messages.messagesToView[0]?.map(({ id }) => id)).toEqual([2]);
  choose({ lettersGrouping: true });
  ask.mockImplementation(async () => [aRow(1), aRow(2)]);
  await store.dispatch(showLetter(letter(2)));
  // With grouping on, the conversation is requested by its `threadId` and not by the letter's id.
  expect(ask).toHaveBeenLastCalledWith('getMessageThreadById', 7);
  expect(store.getState().messages.messagesToView[0]).toHaveLength(2);
  ask.mockRejectedValue([{ title: 'Фоновый процесс завершился' }]);
  // All requests fail now. Letter 2 is already open, so its conversation of two letters stays. For
  // letter 3 the view must be emptied, or it would show letters that are not selected.
  for (const [id, left] of [
    [2, 2],
    [3, 0],
  ] as const) {
    store.dispatch(messagesActions.changeSelectedMessageId(id));
    await store.dispatch(showLetter(letter(id)));
    expect(store.getState().messages.messagesToView[0]).toHaveLength(left);
  }
});

it.each([
  ['just before the click', [8]],
  ['while it is being read', [7, 8, 8]],
])('opens the next version of a draft that was stored anew %s', async (_, versions) => {
  const drafts = { id: 3, flags: FolderFlag.FolderFlagDrafts, parsedFlags: {} } as MailFolderEntry;
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [drafts] }));
  ask.mockImplementation(async (_, id: number) => {
    // Version 7 can no longer be read, so the draft opens only if the store turns to version 8.
    if (id === 7) throw [{ title: 'Запрос не вернул данных' }];
    return aRow(id);
  });
  // The answers are used up in order. In the second case 7 still counts as the newest at first,
  // and only a later question, after reading it has failed, yields 8.
  for (const id of versions) vi.mocked(newestVersion).mockResolvedValueOnce(id);
  store.dispatch(messagesActions.changeSelectedMessageId(7));
  await store.dispatch(showLetter({ id: 7, profileId: 1, Folder_ID: 3 } as never));
  const { selectedMessageId, messagesToView } = store.getState().messages;
  // The selection must move to 8 together with the opened letter, or the two would disagree.
  expect([selectedMessageId, messagesToView[0]?.map(({ id }) => id)]).toEqual([8, [8]]);
});

it.each([
  ['in the place of its copy from another folder', 'a@x', [3, 2]],
  ['alone, once it has left its conversation', 'c@x', [3]],
])('opens the very letter that was clicked: %s', async (_, messageId, expected) => {
  choose({ lettersGrouping: true });
  // The conversation has letters 1 and 2, and letter 3 is read by itself. With the Message-ID
  // "a@x" it replaces its copy 1, which gives 3 and 2. With "c@x" it matches neither and is shown
  // alone.
  ask.mockImplementation(async (name) =>
    name === 'getMessageThreadById'
      ? [
          { ...aRow(1), messageId: 'a@x', plainText: 'Two words' },
          { ...aRow(2), messageId: 'b@x' },
        ]
      : // Servers change blanks on the way.
        [{ ...aRow(3), messageId, plainText: 'Two  words\n' }],
  );
  store.dispatch(messagesActions.changeSelectedMessageId(3));
  await store.dispatch(showLetter({ id: 3, threadId: 7 } as never));
  expect(store.getState().messages.messagesToView[0]?.map(({ id }) => id)).toEqual(expected);
});

it('checks a letter anew that is opened again while its last check is under way', async () => {
  const opened = () => store.getState().messages.messagesToView[0]!;
  const open = () => {
    // Puts a fresh row in the view, which knows nothing of a check that is already under way.
    store.dispatch(messagesActions.changeMessagesToView({ key: 0, preview: [aRow(1)] as never }));
    return store.dispatch(verifyOrDecryptMessage('/mail', opened()[0]!));
  };
  const answerOf = (verifyResult: boolean) => ({ data: { isSigned: true, verifyResult } });
  let end: ((answer: object) => void) | undefined;
  // The first check waits until `end` is called, while the second is answered at once with the
  // opposite result.
  ask.mockReturnValueOnce(new Promise((resolve) => (end = resolve))).mockResolvedValueOnce(answerOf(false));
  const checks = [open(), open()];
  // The older answer comes last and says true; it must not replace the false of the newer check.
  end!(answerOf(true));
  // Also whoever began the first check learns how the last one ended, or else the user would wait in vain for a notice.
  const result = { isBeingChecked: false, verifyStatus: false };
  expect(await Promise.all(checks)).toMatchObject([result, result]);
  expect(opened()).toMatchObject([result]);
});

it('shows the text of a letter that is opened again while an authority is silent', async () => {
  const opened = () => store.getState().messages.messagesToView[0]!;
  const open = () => {
    store.dispatch(messagesActions.changeMessagesToView({ key: 0, preview: [aRow(1)] as never }));
    // Not awaited, because the patient request below never ends and the test would hang.
    void store.dispatch(verifyOrDecryptMessage('/mail', opened()[0]!));
  };
  const data = { isSigned: true, isPreliminary: true, decryptResult: true, contentHtml: 'Тайна' };
  // The patient request never gets an answer. The other one brings a preliminary result at once,
  // with the decrypted text.
  ask.mockImplementation((_, { isPatient }) => (isPatient ? new Promise(() => undefined) : { data }));
  // In the second round the patient request of the first is still open, and it must not keep the
  // reopened letter from getting its text.
  for (const _ of ['first', 'again']) {
    open();
    // The text is there although the check goes on, so both must be true at the same time.
    await vi.waitFor(() => expect(opened()).toMatchObject([{ isBeingChecked: true, content: 'Тайна' }]));
  }
});
