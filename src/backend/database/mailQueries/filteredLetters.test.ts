/*
 * Saves a few letters in a mail store and checks which of them the filter and search queries
 * return, and how many the count query reports. Letters are told apart by UID, which follows the
 * order of saving, so an expected [1, 3] means the first and the third saved. Texts must be found
 * whether or not a letter has been indexed, so several tests ask once before the `indexLetters`
 * loop and once after it. Later tests cover paging, the counts of lists, changed and removed
 * letters, and a file without its index tables.
 */
import { expect, it, vi } from 'vitest';
import { FolderSubtype } from '../../../constants/mailFlags';
import { ONE_DAY } from '../../../constants/time';
import type { FilteredPreviewRequest, MailFilter } from '../../../types/letterLists';
import type { MessagePreview } from '../../../types/messagePreview';
import { DataBase } from '..';
import { eachMailStore } from '../eachMailStore.fixture';
import { addAccount, EMPTY_FILTER } from '../mailStore.fixture';

const store = eachMailStore();

const CONTACTS = [
  { email: 'Ann@x.ru', searchByFullName: 'АннаПетровнаСидорова' },
  { email: '', searchByFullName: 'Анна' },
];

/** Returns the UIDs of the letters found. Checks that the count query returns their number. */
async function find(request: Partial<FilteredPreviewRequest>): Promise<(number | null)[]> {
  // The request is spread last, so a test can replace any of these defaults.
  const whole = {
    choosedMailAccountId: store.accountId,
    contacts: CONTACTS,
    orderAscending: 'ASC',
    ...request,
  };
  const found = await store.dataBase.getFilteredPreviewQuery(whole);
  // The count query ignores paging. The two numbers can agree only because no test passes
  // `stopIndex` here, which leaves the list without a limit.
  expect(await store.dataBase.getFilteredPreviewCountQuery(whole)).toBe(found.length);
  return found.map(({ UID }) => UID);
}

const LETTERS: Partial<MessagePreview>[] = [
  { subject: 'ДОГОВОР поставки', from: 'ann@x.ru', allFlags: 1 },
  { plainText: 'Оплатите\nсчёт №17 "срочно"', from: 'Иван <joann@x.ru>', isSigned: 1, verifyStatus: 1 },
  {
    htmlBody: '<p class="font">Приложен дого<b>вор</b> &laquo;А&raquo;</p>',
    containAttachments: 1,
  } as object,
  { to: 'anna@b.ru', cc: 'Ольга <olga@x.ru>', isEncrypted: 1, isReport: 1, plainText: 'Всего 10 000' },
  { to: 'Сидорова <ann@x.ru>', plainText: '10 штук по 5 000', date: '2024-03-06T00:00:59.900Z' },
];

// Each row gives a name, the filter fields that differ from the empty filter, and the UIDs
// expected. For the last second of a day, `toDate` 00:00:59 becomes `date < 2024-03-06T00:01:00`,
// which still takes in the letter of 00:00:59.900. The unknown state is no key of the status
// table, so its condition becomes `false` and nothing is found; it never gets into the SQL.
it.each<[string, Partial<MailFilter>, number[]]>([
  ['nothing in particular', {}, [1, 2, 3, 4, 5]],
  ['a word in other letters', { containWords: 'договор' }, [1, 3]],
  ['who has written or got them', { containWords: 'ольга' }, [4]],
  ['part of a word, across a line', { containWords: 'тите счет' }, [2]],
  ['words that stand apart, in any order', { containWords: '"срочно" иван оплатите' }, [2]],
  ['a sum, the parts of which others have, too', { containWords: '10 000' }, [4]],
  ['signs that mean something to a search', { containWords: '17 "срочно"' }, [2]],
  ['a sign that ends a text elsewhere', { containWords: 'оплатите\0счёт' }, [2]],
  ['what the index could take for an order', { containWords: '" OR subject : "дог' }, []],
  ['two signs', { containWords: '17' }, [2]],
  ['one sign at the very end', { Subject: 'и' }, [1, 2, 3, 4, 5]],
  ['no markup', { containWords: 'class' }, []],
  ['a sender by the name that only the contacts know', { From: 'анна петровна' }, [1]],
  ['a sender by the address', { From: 'ANN@X' }, [1, 2]],
  ['people in copy', { To: 'ольга' }, [4]],
  ['a recipient by name', { To: 'сидорова' }, [5]],
  ['several texts at once', { From: 'иван', containWords: 'оплат' }, [2]],
  ['read', { readStatus: '>' }, [1]],
  ['unread', { readStatus: '=' }, [2, 3, 4, 5]],
  ['neither signed nor encrypted', { mesageStatus: 'simple' }, [1, 3, 5]],
  ['signed', { mesageStatus: 'isSigned' }, [2]],
  ['an unknown state', { mesageStatus: "isSigned' OR 1=1 --" }, []],
  ['attachments', { withAttachment: true }, [3]],
  [
    'the last second of a day',
    { fromDate: '2024-03-06T00:00:00.000Z', toDate: '2024-03-06T00:00:59.000Z' },
    [5],
  ],
  ['saved letters', { localMessage: true }, []],
  ['a folder that is none', { folder: -1 }, []],
])('finds letters by %s, indexed or not', async (_, filter, expected) => {
  // Saved one after another, because the expected UIDs depend on the order.
  for (const letter of LETTERS) {
    const id = await store.save(letter);
    // The attachment filter compares the stored `containAttachments`, which is set here by a call
    // of its own.
    if (letter.containAttachments) store.dataBase.updateMsgAttachCount(id, letter.containAttachments);
  }
  expect(await find({ filter: { ...EMPTY_FILTER, ...filter } })).toEqual(expected);
  // Each call does a part of the work, and the loop ends at the first falsy result. The check
  // after it repeats the one before, now with the index filled.
  while (store.dataBase.indexLetters());
  expect(await find({ filter: { ...EMPTY_FILTER, ...filter } })).toEqual(expected);
});

it('gives the rows from the first place to the last, reports left out when hidden', async () => {
  for (const letter of [{}, { isReport: 1 }, {}, {}]) await store.save(letter);
  const request = { choosedMailAccountId: store.accountId, filter: EMPTY_FILTER, hideReports: true };
  const page = async (startIndex: number, stopIndex: number, orderField?: string) =>
    (await store.dataBase.getFilteredPreviewQuery({ ...request, startIndex, stopIndex, orderField })).map(
      ({ UID }) => UID,
    );
  // Both places are inclusive: 1 to 30 gives limit 30 and offset 1. The report, UID 2, takes up no
  // place, so 3 and 1 follow each other.
  expect([await page(0, 0), await page(0, 1), await page(1, 30)]).toEqual([[4], [4, 3], [3, 1]]);
  // For a column other than date, the query wraps the found ids in a second SELECT with INDEXED
  // BY, which SQLite refuses if that index does not exist.
  expect(await page(0, 1, 'subjectDataKey')).toEqual([4, 3]);
  // Without a `stopIndex` all three visible letters come, newest first, so the third one is the
  // oldest.
  const [last, , first] = await store.dataBase.getFilteredPreviewQuery(request);
  const named = { ...request, ids: [first!.id, first!.id + 1] };
  expect(await store.dataBase.getFilteredPreviewQuery(named), `not ${last!.id}`).toEqual([first]);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // `letterOrder` runs inside the work given to `dbQuery`, so a bad direction also rejects with an
  // array of one record, not with an Error.
  await expect(store.dataBase.getFilteredPreviewQuery({ ...request, orderAscending: 'up' })).rejects.toEqual([
    expect.objectContaining({ title: 'Не удалось обработать запрос', service: 'Почта' }),
  ]);
});

it('finds the unread letters that a list has counted, and no others', async () => {
  const { dataBase, folders, accountId } = store;
  const other = addAccount(dataBase, 'olga@b.ru');
  await store.save();
  await store.save({ accountId: other.accountId, folderId: other.folders.INBOX });
  await store.save({ isReport: 1 });
  await store.save({ folderId: folders.Trash });
  const filter = { ...EMPTY_FILTER, readStatus: '=' };
  // Letter 2 is of another account: `among` for all mail replaces the condition on the account.
  // The letter in the trash is left out.
  expect(await find({ filter, among: FolderSubtype.allMail, hideReports: true })).toEqual([1, 2]);
  expect(await find({ filter, among: FolderSubtype.reports })).toEqual([3]);
  // `isAllMail` adds letters of other accounts from the list of all mail.
  expect(await find({ filter, isAllMail: true })).toHaveLength(4);
  // Without `among`, only the account counts, so its report and its trashed letter are found too:
  // 1, 3 and 4.
  expect(await find({ filter })).toHaveLength(3);
  // The trash folder shows reports even if other folders hide them.
  await store.save({ folderId: folders.Trash, isReport: 1 });
  // The unread counts must equal the lengths of the lists found above. The new report in the trash
  // raises the total of that folder to 2, but not the count of reports.
  expect(dataBase.getMailCounts(accountId, true)).toMatchObject({
    allMail: { unread: 2 },
    reports: { unread: 1 },
    folders: { [folders.INBOX]: { total: 1, unread: 1 }, [folders.Trash]: { total: 2 } },
  });
});

it('searches every account, or one folder, and follows changes of the letters', async () => {
  const { dataBase, folders, aLetter } = store;
  const other = addAccount(dataBase, 'olga@b.ru');
  await store.save({ accountId: other.accountId, folderId: other.folders.Trash, subject: 'Смета' });
  const draft = aLetter({ subject: 'смета', folderId: folders.Drafts });
  const id = await dataBase.messageSave(draft, true);
  while (dataBase.indexLetters());
  // Folder 0 means every account and folder; another number limits the search to that folder of
  // the chosen account.
  const search = (searchString: string, folderId = 0) => find({ searhParams: { searchString, folderId } });
  expect([await search('СМЕТА'), await search('смета', folders.Drafts)]).toEqual([[1, 2], [2]]);

  await dataBase.messageSave({ ...draft, subject: 'Проект' }, true);
  // The index still holds the old subject at this point, so the changed letter must already be
  // missing under "смета" and found under "проект".
  expect([await search('смета'), await search('проект')]).toEqual([[1], [2]]);
  while (dataBase.indexLetters());
  expect([await search('смета'), await search('проект')]).toEqual([[1], [2]]);
  dataBase.messageRemove(id, folders.Drafts);
  expect(await search('проект')).toEqual([]);
  while (dataBase.indexLetters());
  // The one row left is that of the first letter; the removed draft must not leave its own behind.
  expect(dataBase.executeQuery('SELECT rowid FROM PreviewText', true)).toHaveLength(1);
});

it('keeps no pieces of deleted letters in the index for longer than a day', async () => {
  const { dataBase, folders } = store;
  const id = await store.save({ subject: 'ъыщ' });
  await store.save({ subject: 'смета' });
  while (dataBase.indexLetters());
  // The index stores a term without the characters that it shares with the start of the previous term.
  const query = "SELECT count(*) AS count FROM PreviewText_data WHERE instr(block, CAST('ыщ' AS BLOB))";
  const remains = () => dataBase.row(query);
  dataBase.messageRemove(id, folders.INBOX);
  while (dataBase.indexLetters());
  while (dataBase.mergeIndex());
  // Ordinary merging still leaves one block with the deleted text, which proves that the query can
  // see it.
  expect(remains()).toEqual({ count: 1 });
  // Passing a time one day ahead stands in for waiting.
  while (dataBase.mergeIndex(Date.now() + ONE_DAY, 0));
  expect(remains()).toEqual({ count: 0 });
  expect(await find({ searhParams: { searchString: 'смета', folderId: 0 } })).toEqual([2]);
});

it('finds the letters of a file that comes from an earlier program', async () => {
  await store.save({ subject: 'Смета' });
  while (store.dataBase.indexLetters());
  for (const table of ['PreviewTextTerms', 'PreviewText'])
    store.dataBase.executeCommand(`DROP TABLE ${table}`, true);
  store.dataBase.executeCommand('DROP TRIGGER preview_text_added', true);
  // Saved while the trigger and the tables are gone, so nothing has noted this letter for the
  // index. Reopening the file has to make up for that.
  await store.save({ subject: 'смета' });
  store.dataBase.close();
  store.dataBase = new DataBase({ file: store.file });
  const filter = { ...EMPTY_FILTER, Subject: 'смет' };
  expect(await find({ filter })).toEqual([1, 2]);
  while (store.dataBase.indexLetters());
  expect(await find({ filter })).toEqual([1, 2]);
});
