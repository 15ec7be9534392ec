/*
 * Damages one saved letter and adds a conversation with a text as `endId`, then checks that
 * saving, threading, searching and moving still work on the same store.
 */
import { expect, it } from 'vitest';
import { eachMailStore } from './eachMailStore.fixture';

const store = eachMailStore();

it('works on with what earlier programs have left in the wrong columns', async () => {
  const { dataBase, accountId, folders, save } = store;
  const [odd, other] = [await save({ popUID: 'p' }), await save()];
  const change = (sql: string) =>
    dataBase.executeCommand(`UPDATE Preview SET ${sql} WHERE id = ?`, true, odd);
  change(`threadId = 'undefined', "from" = CAST('Пётр <petr@c.ru>' AS BLOB), subject = x'ff00'`);
  dataBase.executeCommand(`INSERT INTO Thread (endId, latestUpdate) VALUES ('', 5)`, true);

  // The empty text in `endId` must not count as the highest id, although SQLite sorts texts after
  // all numbers.
  expect(await save()).toBe(other + 1);
  expect(dataBase.threadMessage(odd)).toBeGreaterThan(0);
  while (dataBase.indexLetters());
  const searhParams = { searchString: 'пётр', folderId: 0 };
  const found = await dataBase.getFilteredPreviewQuery({ choosedMailAccountId: accountId, searhParams });
  // The three letters saved here, the odd one included.
  expect(found).toHaveLength(3);

  // A letter of a deleted account can still be moved to another one.
  change('accountId = 99');
  expect(await dataBase.moveMessage(odd, { folderId: folders.Archive })).toEqual({ data: true });
});
