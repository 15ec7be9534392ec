/*
 * Checks the mail list of the started program with thousands of letters that no server has sent.
 * `receive` writes them straight into the database in the program's data folder and then tells the
 * window in the name of the worker, as only that message makes the list look again. The tests
 * share one mailbox and build on each other: the second finds it empty and fills it with 3,040
 * letters, and the third searches among these and adds two more.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DataBase } from '../../src/backend/database';
import { addAccount, type FolderIds } from '../../src/backend/database/mailStore.fixture';
import type { SyncStatInfo } from '../../src/types/syncProgress';
import { Workstation } from './workstation';

const COUNT = 3000;
const station = new Workstation();
const folder = join(station.data, 'db');
let dataBase: DataBase;
let account: { readonly accountId: number; readonly folders: FolderIds };
let page: Page;

/** Stores letters, the last one as the newest, and tells the window about them as a sync does. */
async function receive(first: number, count: number): Promise<void> {
  const { accountId, folders } = account;
  // One statement stores the whole batch. The number becomes the id, the UID and a part of the
  // subject, and it also sets the date, one minute per number, so a higher number is a newer
  // letter. The callers use ranges that do not overlap: 1 to 3000, 3001 to 3040, then 3041 and
  // 3042.
  dataBase.run(
    `INSERT INTO Preview (id, UID, accountId, folderId, date, "from", subject, allFlags, localMessage, isReport)
     SELECT value, value, @accountId, @folderId, strftime('%Y-%m-%dT%H:%M:00.000Z', 1.7e9 + 60 * value, 'unixepoch'),
       '"Анна Белова" <anna@b.ru>', 'Письмо ' || value, 1, 0, 0
     FROM json_each(@numbers)`,
    {
      accountId,
      folderId: folders.INBOX,
      numbers: JSON.stringify(Array.from({ length: count }, (_, place) => first + place)),
    },
  );
  // Names only the first letter, yet the list must afterwards count all of them, so it has to take
  // the rest from the database.
  const change = { folderId: folders.INBOX, recieved: [first], changed: [], removed: [] };
  const data = [{ profileChanges: { accountId, folderChanges: [change] } }];
  await station.speakAsWorker({ type: 'commonPush', functionName: 'autoSyncMail', data: { data } });
}

beforeAll(async () => {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  dataBase = new DataBase({ file: join(folder, 'quorvex_zode.db') });
  account = addAccount(dataBase, 'olga@b.ru');
  // The account is stored before the start, so the program finds it from the beginning.
  page = await station.start();
});
afterAll(() => {
  dataBase.close();
  return station.end();
});

const list = () => page.getByRole('grid', { name: 'Письма' });
/**
 * Without `exact`, letter 1 would also match 10 or 1234.
 */
const letter = (number: number) => list().getByText(`Письмо ${number}`, { exact: true });

it('says that a mailbox is being opened, also where the pointer rests, until that moves', async () => {
  // Periodic syncs skip an account with 3 errors. Their progress messages would disturb this test.
  dataBase.run('UPDATE MailAccount SET errorCount = 3');
  const syncStatInfo = { run: 1, process: 'p', syncType: 'Начальная', accountName: 'Имя olga@b.ru' };
  const tell = (info: SyncStatInfo) =>
    station.speakAsWorker({
      type: 'commonPush',
      functionName: 'appNotification',
      data: { syncStatInfo: info },
    });
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  // Rests the pointer near the lower edge, where the line will appear. A move of only 3 pixels
  // later has to remove the line.
  await page.mouse.move(width / 2, height - 15);
  await tell(syncStatInfo);
  const line = page.getByText('Начальная синхронизация, Имя olga@b.ru');
  await line.waitFor();
  await page.getByText('Получаем первые письма').waitFor();
  // Wait for the end of the slide animation: the line must not disappear again.
  await page.waitForTimeout(500);
  expect(await line.isVisible()).toBe(true);
  await page.mouse.move(width / 2, height - 12);
  await line.waitFor({ state: 'detached' });
  await tell({ ...syncStatInfo, endOfSynchronization: true });
  dataBase.run('UPDATE MailAccount SET errorCount = 0');
});

it('finds any of thousands of letters by keys and by a search, and stays where it is when new ones come', async () => {
  await page.getByText('Здесь пока нет писем').waitFor();
  await receive(1, COUNT);
  await letter(COUNT).waitFor();
  await list().focus();
  await page.keyboard.press('End');
  await letter(1).waitFor();
  // From letter 1, the oldest and last, a hundred steps up lead to letter 101.
  for (let i = 0; i < 100; i++) await page.keyboard.press('ArrowUp');
  const current = list().locator('[aria-current]');
  await current.getByText('Письмо 101', { exact: true }).waitFor();

  const place = await current.boundingBox();
  await receive(COUNT + 1, 40);
  // The count includes the header row: 3000 + 40 + 1. Waiting for it ensures that the new letters
  // are in the list before the position is compared.
  await expect.poll(() => list().getAttribute('aria-rowcount')).toBe(`${COUNT + 41}`);
  expect(await current.boundingBox()).toEqual(place);

  await page.getByRole('combobox', { name: 'Поиск' }).fill('Письмо 1234');
  await page.keyboard.press('Enter');
  await letter(1234).waitFor();
  expect(await list().getAttribute('aria-rowcount')).toBe('2');
});

it('takes the ticks from letters that a search no longer finds when others come', async () => {
  await page.getByRole('combobox', { name: 'Поиск' }).fill('Письмо 123');
  await page.keyboard.press('Enter');
  await letter(1231).click();
  for (const number of [1234, 1236, 1238])
    await list()
      .getByRole('row')
      .filter({ hasText: `Письмо ${number}` })
      .getByRole('checkbox')
      .click();
  const count = page.getByRole('status', { name: 'Выбрано' });
  expect(await count.textContent()).toBe('3');
  // The window does not learn of this change by itself. The letter stored next does not match the
  // search, but its message makes the list read again, and 1234 drops out together with its tick.
  dataBase.run(`UPDATE Preview SET subject = 'Другое' WHERE id = 1234`);
  await receive(COUNT + 41, 1);
  await letter(1234).waitFor({ state: 'detached' });
  await expect.poll(() => count.textContent()).toBe('2');
  dataBase.run(`UPDATE Preview SET subject = 'Другое' WHERE id IN (1236, 1238)`);
  await receive(COUNT + 42, 1);
  await page.getByRole('checkbox', { name: 'Выделить все' }).waitFor();
  // The opened letter must stay the current one, although all ticked letters around it have gone.
  await list().locator('[aria-current]').getByText('Письмо 1231').waitFor();
});
