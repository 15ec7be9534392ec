import type { DataBase } from '../src/backend/database';
import { EMPTY_FILTER } from '../src/backend/database/mailStore.fixture';

/** Measures `work` for each item, and records the times under `name`. */
export type MeasureEach = <T>(name: string, items: readonly T[], work: (item: T) => unknown) => Promise<void>;

const PAGE = { offset: 0, count: 30 };
const ORDERS = ['dateDataKey', 'subjectDataKey', 'contactNameDataKey'].flatMap((orderField) =>
  ['DESC', 'ASC'].map((orderAscending) => ({ orderField, orderAscending })),
);
/** Words that many letters contain, a rare one, parts of words, and one that no letter contains. */
const SEARCHED = ['договор', 'Клиент', 'счёт оплата', '№17', 'став', 'акт', 'до', 'небывалое'];

/** Measures the queries of the mail screen when it opens a list, and those of the search box. */
export async function measureLists(dataBase: DataBase, each: MeasureEach): Promise<void> {
  const places = dataBase
    .getMailAccounts()
    .flatMap(({ id }) =>
      dataBase.getFoldersForAccount(id).map((folder) => ({ accountId: id, folderId: folder.id })),
    );
  const sorted = places.flatMap((place) => ORDERS.map((order) => ({ ...place, ...order, ...PAGE })));
  await each('first page of a folder, letters', sorted, (request) => dataBase.getMessages(request));
  await each('first page of a folder, conversations', sorted, (request) => dataBase.getThreads(request));
  const allMail = ORDERS.map((order) => ({ ...order, ...PAGE }));
  await each('first page of all mail, letters', allMail, (request) => dataBase.getMessages(request));
  await each('first page of all mail, conversations', allMail, (request) => dataBase.getThreads(request));
  await each('first page of a folder without reports', places, ({ accountId, folderId }) => {
    const filter = { ...EMPTY_FILTER, folder: folderId };
    return dataBase.getFilteredPreviewQuery({
      choosedMailAccountId: accountId,
      filter,
      hideReports: true,
      startIndex: 0,
      stopIndex: 30,
    });
  });
  await each('first page of saved letters and of reports', places, ({ accountId }) => [
    dataBase.getLocalMessages(0, 30),
    dataBase.getLocalThreads(false, 0, 30),
    dataBase.getReports(accountId, 0, 30),
  ]);
  await each('unread letters of a folder', places, ({ accountId, folderId }) =>
    dataBase.getMessagesUnread(accountId, folderId, true),
  );
  await each('unread conversations of a folder', places, ({ accountId, folderId }) =>
    dataBase.getThreadsUnread(accountId, folderId),
  );
  await each('unread letters of all mail', ORDERS, () => dataBase.getMessagesUnread());
  await each('unread conversations of all mail', ORDERS, () => dataBase.getThreadsUnread());

  const steps: number[] = [];
  const started = performance.now();
  for (let isMore = true; isMore;) {
    const start = performance.now();
    isMore = dataBase.indexLetters();
    steps.push(performance.now() - start);
  }
  const seconds = ((performance.now() - started) / 1000).toFixed(0);
  console.error(
    `search index made in ${seconds} s, the longest step took ${Math.max(...steps).toFixed(0)} ms`,
  );
  const search = (containWords: string) => ({
    choosedMailAccountId: places[0]!.accountId,
    filter: { ...EMPTY_FILTER, containWords },
    startIndex: 0,
    stopIndex: 30,
  });
  await each('search box: first page', SEARCHED, (text) => dataBase.getFilteredPreviewQuery(search(text)));
  await each('search box: number of letters', SEARCHED, (text) =>
    dataBase.getFilteredPreviewCountQuery(search(text)),
  );
}
