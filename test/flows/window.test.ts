/*
 * Drives the real program through its window with Playwright and checks tabs, error notices,
 * stored settings and the questions asked before something is closed. A single `Workstation` runs
 * the program, and `page` is its main window, which the small helpers look up anew on each call.
 * Errors enter through `speakAsWorker`, so they take the way from the backend worker through the
 * main process to the page. The tests run in order on the same window and data, and the last one
 * quits the program, so it has to stay last.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ErrorMsg } from '../../src/types/errors';
import { askMain } from './requests';
import { Workstation } from './workstation';

// All tests share one program. No test may rely on open tabs or leave unseen notices, which the next one would count.
const station = new Workstation();
/**
 * Reassigned when a test restarts the program. Helpers must read it when called, because locators
 * made from the old page die with it.
 */
let page: Page;
beforeAll(async () => {
  page = await station.start();
  // Close the first tab, whichever section it shows.
  await page.getByRole('tab').first().waitFor();
  await page.keyboard.press('Control+W');
});
afterAll(() => station.end());

const tab = (name: string | RegExp) => page.getByRole('tab', { name });
/**
 * The name must match exactly, so `bell()` finds the button only while nothing is new, and
 * `bell(1)` does not match 10. Waiting for `bell()` thus proves that the notices count as seen.
 */
const bell = (count?: number) =>
  page.getByRole('button', { name: count ? `События: новых ${count}` : 'События', exact: true });
const search = () => page.getByRole('combobox', { name: 'Поиск' });

/**
 * Works only while the bell shows no new notices, because `bell()` would not match otherwise.
 */
async function openJournal(): Promise<void> {
  await bell().click();
  await page.getByText('Перейти в журнал').click();
  await tab('Журнал событий').waitFor();
}

/**
 * Does not wait for a tab, since "Выход" may bring up a question instead. Callers wait for what
 * they expect.
 */
async function openSection(name: string): Promise<void> {
  await page.getByRole('button', { name: 'Меню' }).click();
  await page.getByRole('button', { name, exact: true }).click();
}

it('opens and closes tabs, and forgets what a closed one held', async () => {
  await openJournal();
  await search().fill('запущен');
  await search().press('Enter');
  await page.getByRole('button', { name: 'Параметры журнала' }).click();
  await tab('Параметры журнала событий').waitFor();
  // Goes back to the journal tab, whose search must have outlived the change of tabs.
  await page.keyboard.press('Control+Shift+Tab');
  expect(await search().inputValue()).toBe('запущен');

  await tab('Журнал событий').hover();
  await tab('Журнал событий').getByLabel('Закрыть вкладку').click();
  expect(await page.getByRole('heading', { level: 1 }).textContent()).toBe('Параметры журнала событий');
  // The state of a closed tab is deleted after a delay. A timer in the page cannot fire before that, even if the page is busy.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 500)));
  await openJournal();
  expect(await search().inputValue()).toBe('');
  // Earlier searches are still suggested.
  await search().press('ArrowDown');
  await page.getByRole('option', { name: 'запущен' }).waitFor();
  await search().press('ArrowDown');
  await search().press('Enter');
  expect(await search().inputValue()).toBe('запущен');

  // Three times covers the settings, the reopened journal and one more tab. The window must then
  // show this section instead of being empty.
  for (let open = 3; open > 0; open--) await page.keyboard.press('Control+W');
  expect(await page.getByRole('heading', { level: 1 }).textContent()).toBe('О программе');
});

it('shows whether it is maximized, whoever did that', async () => {
  await page.getByRole('button', { name: 'Развернуть окно' }).click();
  // This click also checks the state: the button has this name only once the window counts as
  // maximized.
  await page.getByRole('button', { name: 'Восстановить размер окна' }).click();
  await page.getByRole('button', { name: 'Развернуть окно' }).waitFor();
});

it('tells of a failure once in the bell, once on its tab and once in the journal', async () => {
  const title = 'Не удалось подписать файл <img src=x onerror="document.title=1"> договор.pdf';
  const error: ErrorMsg = { title, timestamp: '2026-12-30 16:41:20', service: 'Документы' };
  await openJournal();
  // Leaves the journal, so that the error reaches a tab in the background, which has to be marked.
  await page.getByRole('button', { name: 'О программе' }).click();
  const push = { route: '/journal/:0', errors: [error] };
  await station.speakAsWorker({ type: 'commonPush', functionName: 'routeErrors', data: push });
  // Markup in a title is shown as text.
  const popUp = page.getByRole('alert').getByText(title);
  await Promise.all([popUp.waitFor(), tab('Журнал событий: есть новые ошибки').click()]);
  await bell(1).waitFor();
  // Had the title been parsed as HTML, the broken image would have run `onerror` and set the page
  // title to 1.
  expect(await page.title()).toBe('Кворвекс ГОСТ');

  // A second start hands its link to the running program, which refuses it. With the pushed error,
  // that makes two new notices.
  station.launch(['quorvex://diagnostics?id=1']);
  const refused = 'Ошибка обработки входящего Url';
  await bell(2).click();
  // Events of other days show their date.
  await page.getByRole('listitem').getByText('30.12', { exact: true }).waitFor();
  await page.getByRole('tab', { name: 'Другие 1' }).click();
  // `waitFor` throws if there are two such notices.
  await page.getByRole('listitem').filter({ hasText: refused }).waitFor();
  expect(station.journal().filter((line) => line.title === refused)).toHaveLength(1);
  await page.keyboard.press('Escape');
  await bell().waitFor();
});

it('lists hundreds of events, of which the keyboard removes one after another', async () => {
  await openJournal();
  const errors = Array.from({ length: 500 }, (_, number) => ({ title: `Файл ${number}` }));
  const push = { route: '/journal/:0', errors };
  await station.speakAsWorker({ type: 'commonPush', functionName: 'routeErrors', data: push });
  await bell(500).click();
  await page.getByRole('listitem').first().press('Delete');
  // Goes to whatever has the focus, so it works only if the first removal moved the focus to the
  // next entry. Without "Файл 0" and "Файл 1", 498 of 500 are left and "Файл 2" has the focus.
  await page.keyboard.press('Delete');
  await page.getByRole('tab', { name: 'Журнал событий 498' }).waitFor();
  expect(await page.locator(':focus').textContent()).toBe('Файл 2');
  await page.keyboard.press('Escape');
  await bell().waitFor();
});

it('begins with the tab that was made the main one, and its columns are as wide as they were', async () => {
  await openJournal();
  const heading = () => page.getByRole('columnheader', { name: 'Дата и время' });
  const width = async () => Math.round((await heading().boundingBox())!.width);
  const before = await width();
  await heading().getByRole('button').press('Alt+ArrowRight');
  await openSection('Сертификаты');
  await tab('Сертификаты').click({ button: 'right' });
  await page.getByText('Сделать главной').click();
  // Column widths are stored with a short delay.
  const query = "SELECT value FROM user_params WHERE name = 'columnWidths'";
  // A restart before this row exists could lose the new width.
  await expect.poll(() => askMain(page, 'dbQuery', { query })).toHaveLength(1);
  page = await station.restart();
  await tab('Сертификаты').waitFor();
  await openJournal();
  // One press of Alt+ArrowRight adds 16 pixels: a column of 150 would come back as 166.
  expect(await width()).toBe(before + 16);
});

it('tells at once of a letter that has not gone out, though the mail is closed', async () => {
  const title = 'Письмо "Договор" не отправлено';
  const push = { route: '/mail', errors: [{ title }] };
  const message = { type: 'commonPush', functionName: 'routeErrors', data: push } as const;
  // The wait for the pop-up begins before the message is sent, so even a brief one is not missed.
  await Promise.all([page.getByRole('alert').getByText(title).waitFor(), station.speakAsWorker(message)]);
  await bell(1).waitFor();
});

it('asks before a form that is not saved goes with its tab, a row of tabs or the program', async () => {
  const question = page.getByRole('dialog').filter({ hasText: 'Изменения не сохранены' });
  const surname = page.getByRole('textbox', { name: 'Фамилия' });
  const answer = async (name: string) => {
    await question.getByRole('button', { name }).click();
    // Otherwise the next step could meet the old question.
    await question.waitFor({ state: 'hidden' });
  };
  await openSection('Контакты');
  await page.getByRole('button', { name: 'Новый контакт' }).last().click();
  await surname.fill('Ёлкина');
  await page.keyboard.press('Control+W');
  await answer('Отмена');
  await openSection('Сертификаты');
  await tab('Контакты').click({ button: 'right' });
  await page.getByText('Закрыть другие вкладки').click();
  await answer('Отмена');
  await openSection('Выход');
  await answer('Отмена');
  await tab('Новый контакт').click();
  expect(await surname.inputValue()).toBe('Ёлкина');
  await surname.click();
  // A click on the tab already in front must leave the typing focus in the field, because
  // `keyboard.type` writes to whatever has it.
  await tab('Новый контакт').click();
  await page.keyboard.type('-Иванова');
  expect(await surname.inputValue()).toBe('Ёлкина-Иванова');
  await page.keyboard.press('Control+W');
  await answer('Продолжить');
  await tab('Новый контакт').waitFor({ state: 'detached' });
  // The form was opened from the contacts, so closing it leads there, though "Сертификаты" was
  // opened later.
  expect(await page.getByRole('heading', { level: 1 }).textContent(), 'where he came from').toBe('Контакты');
  // Polled, as the focus may move after the heading changes. Outside a `main` element the result
  // is undefined, and polling goes on.
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest('main')?.dataset.route))
    .toBe('/contacts');
});

it('asks before it quits while work is under way', async () => {
  // Registers work in the main process, which makes quitting raise the question.
  await station.speakAsWorker({ type: 'mainRequest', functionName: 'addBusyProcess' });
  await openSection('Выход');
  await page.getByRole('button', { name: 'Подождать' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  await openSection('Выход');
  // The page closes before the click is acknowledged.
  await page
    .getByRole('button', { name: 'Выйти' })
    .click()
    .catch(() => {});
  await station.hasEnded();
});
