/*
 * Moves, deletes and searches letters in the window and compares the outcome with what a second
 * mail client sees on the server. The tests share one account and its folders, and the expected
 * counts follow from what earlier tests left behind, so their order matters. Changes travel both
 * ways: the window's actions are polled for on the server, and changes made by the other client
 * show up after the window fetches letters.
 */
import { chmodSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startMailServers } from './startMailServers';
import { seeNotice } from './seeNotice';
import { Workstation } from './workstation';

const OLGA = 'olga@office';
const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;

beforeAll(async () => {
  town = await startMailServers();
  for (const number of [1, 2, 3])
    await town.put(
      OLGA,
      Buffer.from(
        `From: anna@office\r\nSubject: Letter ${number}\r\nMessage-ID: <${number}@office>\r\n\r\nText`,
      ),
    );
  await town.addAccount(await station.start(), OLGA, 'Ольга');
  // The window reads its accounts only when it loads.
  page = await station.reload();
});
afterAll(async () => {
  await station.end();
  await town.stop();
});

/** Returns the letters in a folder of the server, as another mail program sees them. */
const onServer = (folder: string) => town.mailbox(OLGA).fetchMessagesByUIDAsync(folder, 1, 1000);
/**
 * Fetches again until the matcher passes or the time runs out, so the assertion has to be awaited.
 */
const soonOnServer = (folder: string) => expect.poll(() => onServer(folder));
/**
 * The name matches in part: `row(2)` would also find "Letter 200". It is therefore used only while
 * letters 101 to 300 are not listed.
 */
const row = (number: number) => page.getByRole('row', { name: `Letter ${number}` });
/**
 * Exact, because "Удалить" would otherwise also match "Удалить навсегда".
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
async function find(text: string): Promise<void> {
  const search = page.getByRole('combobox', { name: 'Поиск' });
  await search.fill(text);
  await search.press('Enter');
}
/** The button of a folder. `letters` is the text with its unread letters and all letters, such as "1/3 писем". */
const folder = (name: string, letters: string) =>
  page.getByRole('navigation').getByRole('button', { name: `${name} (${letters})`, exact: true });

it('moves and deletes letters, as another mail program sees it, and shows what that one brings back', async () => {
  await folder('Входящие', '3/3 писем').waitFor();
  await row(1).getByRole('checkbox').click();
  await press('В папку');
  await page.getByRole('dialog').getByRole('button', { name: 'Архив' }).click();
  // The search hides the selected folder. Nothing may be moved to a folder that the user does not see.
  await page.getByRole('dialog').getByPlaceholder('Поиск').fill('Корзина');
  expect(await page.getByRole('button', { name: 'Переместить', exact: true }).isDisabled()).toBe(true);
  await page.getByRole('dialog').getByPlaceholder('Поиск').fill('');
  await press('Переместить');
  // Once the dialog has closed, the keyboard focus must be back on the list of letters.
  await page.locator('[aria-label="Письма"]:focus').waitFor();
  await folder('Архив', '1/1 письма').waitFor();
  await soonOnServer('Archive').toHaveLength(1);

  await row(2).click();
  await press('Удалить');
  await folder('Корзина', '1/1 письма').waitFor();
  await soonOnServer('Trash').toHaveLength(1);
  expect(await row(2).count()).toBe(0);

  // A letter gets a new UID in each folder it is moved to, so the UIDs are read from the trash
  // after the move has arrived there.
  const uids = (await onServer('Trash')).map(({ uid }) => uid);
  await town.mailbox(OLGA).moveManyAsync('Trash', uids, 'INBOX');
  await press('Получить письма');
  await row(2).waitFor();
  // Letter 1 is in the archive, so letters 2 and 3 make up the count.
  await folder('Входящие', '2/2 писем').waitFor();

  await row(3).click();
  await press('Удалить');
  await soonOnServer('Trash').toHaveLength(1);
  await page.getByRole('button', { name: /^Корзина/ }).hover();
  await press('Очистить');
  await press('Удалить');
  // An empty folder shows a single number instead of the unread/all pair.
  await folder('Корзина', '0 писем').waitFor();
  await soonOnServer('Trash').toEqual([]);
});

// The archive is open when the search starts, but the letter found lies in the inbox. The open
// folder must not be taken for the letter's own, or the move would seem needless.
it('moves a letter that was found to the folder where the search began', async () => {
  await folder('Архив', '1/1 письма').click();
  await find('Letter 2');
  await row(2).click();
  await press('В папку');
  await page.getByRole('dialog').getByRole('button', { name: 'Архив' }).click();
  await press('Переместить');
  await soonOnServer('Archive').toHaveLength(2);
});

it('ticks the whole folder, also what was never in view', async () => {
  // 101 to 300 makes 200 letters. The inbox is empty before, as letters 1 and 2 are archived and 3
  // is deleted, hence "200/200".
  for (let number = 101; number <= 300; number++)
    await town.put(OLGA, Buffer.from(`From: anna@office\r\nSubject: Letter ${number}\r\n\r\nText`));
  await press('Получить письма');
  await folder('Входящие', '200/200 писем').click();
  const tickAll = page.getByRole('checkbox', { name: 'Выделить все' });
  await tickAll.click();
  const ticked = (count: string) => page.getByLabel('Выбрано').getByText(count, { exact: true }).waitFor();
  await ticked('200');
  // Untick all letters but the last one with a Shift click. Most of them were never in view.
  const list = page.getByRole('grid', { name: 'Письма' });
  // The row index is one higher than the place: the first letter has index 2, the last one 201.
  const boxAt = (place: number) => list.locator(`[aria-rowindex="${place + 1}"]`).getByRole('checkbox');
  await boxAt(1).click();
  await list.evaluate((table) => (table.scrollTop = table.scrollHeight));
  // The range runs from the box clicked before, place 1, to place 199. That unticks 199 of 200
  // letters and leaves only the last, and the selection count disappears.
  await boxAt(199).click({ modifiers: ['Shift'] });
  await page.getByLabel('Выбрано').waitFor({ state: 'detached' });
  expect(await boxAt(200).isChecked()).toBe(true);
  // One letter is still ticked here, and the click must complete the selection rather than clear
  // it.
  await tickAll.click();
  await ticked('200');
  await press('Удалить');
  await soonOnServer('Trash').toHaveLength(200);
  await folder('Корзина', '200/200 писем').click();
  await tickAll.click();
  await press('Удалить навсегда');
  await page.getByText('Удалить 200 писем навсегда без возможности восстановления?').waitFor();
  await press('Удалить');
  await soonOnServer('Trash').toEqual([]);
});

// In search results a deleted letter stays in its row and gets a mark, whereas in the first test
// it left the folder's list.
it('shows of letters that were found which have been deleted', async () => {
  await find('Letter 2');
  await row(2).click();
  await press('Удалить');
  await row(2).getByRole('img', { name: 'В корзине' }).waitFor();
});

it('leaves letters ticked that their server does not move', async () => {
  // An empty search returns to the folders.
  await find('');
  for (const number of [4, 5])
    await town.put(OLGA, Buffer.from(`From: anna@office\r\nSubject: Letter ${number}\r\n\r\nText`));
  await press('Получить письма');
  await folder('Входящие', '2/2 писем').click();
  for (const number of [4, 5]) await row(number).getByRole('checkbox').click();
  const archive = join(town.dovecot.folder, 'mail', OLGA, '.Archive');
  const { mode } = statSync(archive);
  // Without permissions on the directory the mail server cannot store letters there. This needs a
  // server process that does not run as root, which ignores permission bits.
  chmodSync(archive, 0);
  const move = async () => {
    await press('В папку');
    await page.getByRole('dialog').getByRole('button', { name: 'Архив' }).click();
    await press('Переместить');
  };
  await move();
  await seeNotice(page, 'Не удалось переместить сообщение');
  chmodSync(archive, mode);
  const before = (await onServer('Archive')).length;
  // Nothing is ticked again, so this move succeeds only if the failed one left both letters
  // selected.
  await move();
  await soonOnServer('Archive').toHaveLength(before + 2);
});

it('goes on with an open letter that another program moves', async () => {
  const letter =
    'From: anna@office\r\nSubject: Moved\r\nMessage-ID: <moved@office>\r\nDate: Fri, 1 Jan 2027 10:00:00 +0300';
  await town.put(OLGA, Buffer.from(`${letter}\r\n\r\nText`));
  await press('Получить письма');
  await page.getByRole('row', { name: 'Moved' }).dblclick();
  const tab = page.getByRole('tab', { name: 'Moved' });
  await tab.waitFor();
  // The newest letter is taken from the end of the list; its UID is needed to move it from
  // outside.
  const [arrived] = (await onServer('INBOX')).slice(-1);
  const inTrash = (await onServer('Trash')).length;
  await town.mailbox(OLGA).moveManyAsync('INBOX', [arrived!.uid], 'Archive');
  await page.getByRole('tab', { name: 'Почта' }).click();
  await press('Получить письма');
  await page.getByRole('row', { name: 'Moved' }).waitFor({ state: 'detached' });
  await tab.click();
  await expect
    .poll(async () => {
      // Presses only while the tab is there. When the deletion has closed it, further rounds just
      // read the trash until the letter has arrived.
      if (await tab.isVisible()) await press('Удалить');
      return onServer('Trash');
    })
    .toHaveLength(inTrash + 1);
});
