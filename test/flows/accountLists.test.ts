/*
 * Drives the settings of one mail account through the real window and checks the outcome mainly on
 * the mail servers, where letters are read back independently of the program. The setup stores two
 * letters, adds the account and leaves its settings open for editing. The tests share that page
 * and build on one another: the mailing created first is only checked by the last test, after the
 * sorting rule and the signature have been tried. They must therefore run in the written order.
 */
import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type ParsedMail, simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startMailServers } from './startMailServers';
import { callWorker } from './requests';
import { waitFor, Workstation } from './workstation';

const OLGA = 'olga@office.ru';
const BORIS = 'boris@office.ru';
const PICTURE = join(import.meta.dirname, '..', '..', 'resources', 'public', 'logo256.png');
const station = new Workstation();
const watched = join(station.home, 'Отчёты');
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;

/**
 * Stores a minimal letter straight on the server, past the program. The empty line made by the
 * double `\r\n` ends the headers; without it the text would be read as another header.
 */
const put = (subject: string) =>
  town.put(OLGA, Buffer.from(`From: anna@office.ru\r\nTo: ${OLGA}\r\nSubject: ${subject}\r\n\r\nText\r\n`));

/** Returns the letters in a folder of the server, as another mail program reads them. */
async function lettersOf(email: string, folder = 'INBOX'): Promise<ParsedMail[]> {
  const session = town.mailbox(email);
  const listed = await session.fetchMessagesByUIDAsync(folder, 1, 99);
  const sources = await Promise.all(listed.map(({ uid }) => session.fetchMessageByUIDAsync(folder, uid)));
  return Promise.all(sources.map((source) => simpleParser(Buffer.from(source))));
}
/**
 * Polls until a letter with exactly this subject is there; `find` gives undefined until then,
 * which keeps the wait going. Without `folder`, the default of `lettersOf` applies and INBOX is
 * searched.
 */
const letterOf = (email: string, subject: string, folder?: string) =>
  waitFor(
    async () => (await lettersOf(email, folder)).find((letter) => letter.subject === subject),
    `"${subject}"`,
    240_000,
  );

/**
 * `exact` is needed because Playwright otherwise also accepts names that merely contain the text,
 * in any case. `page` is read at each call, so the helper still works after the reload in the
 * setup has replaced it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const settings = (name: string) => page.getByRole('tab', { name, exact: true }).click();

beforeAll(async () => {
  town = await startMailServers();
  mkdirSync(watched);
  // Written before the start, so that the path is in place when the first test presses "Добавить
  // папку"; no test picks a folder by hand.
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([watched]));
  page = await station.start();
  // Both letters exist before the account is added, so they count as stored letters for the rule
  // later on: one matches it and the other must stay in INBOX.
  await put('Invoice 1');
  await put('Lunch');
  await town.addAccount(page, OLGA, 'Ольга');
  page = await station.reload();
  await page.getByRole('button', { name: OLGA }).click();
  await button('Настройки: Ольга').click();
  await button('Редактировать').click();
});
afterAll(async () => {
  await station.end();
  await town.stop();
});

it('makes a mailing of what lies in a folder', async () => {
  await settings('Рассылка файлов');
  await button('Добавить рассылку').click();
  // Saving without a folder must be refused with a message. The form stays open, and the next
  // steps fill in the same one.
  await button('Сохранить').click();
  await page.getByText('Выберите хотя бы одну папку').waitFor();
  await button('Добавить папку').click();
  await page.getByRole('combobox', { name: 'Кому:' }).fill('wrong@office.ru,');
  // Enter only confirms the corrected address. It does not save the mailing yet.
  await page.getByText('wrong@office.ru').click();
  await page.getByRole('textbox', { name: 'Адрес', exact: true }).fill(BORIS);
  await page.keyboard.press('Enter');
  await button('Сохранить').click();
  await page.getByText(`Кому\u00a0${BORIS}`).waitFor();
  // Nothing waits for the mailing here. The last test checks that this file has reached Boris and
  // has left the folder, while the tests in between give the program time.
  const report = join(watched, 'report.txt');
  writeFileSync(report, 'All is well');
  // Set an old modification time, because the program waits before it sends recently changed files.
  utimesSync(report, 1e9, 1e9);
});

it('sorts stored letters once, and new ones as they come', async () => {
  await settings('Сортировка писем');
  await button('Добавить правило').click();
  await page.getByRole('combobox', { name: 'Условие' }).click();
  await page.getByRole('option', { name: 'Тема письма' }).click();
  // In lower case on purpose: the stored subject is "Invoice 1", so the one letter found below
  // shows that case is ignored.
  await page.getByRole('textbox', { name: 'Текст' }).fill('invoice');
  // Like Escape, the close button asks before it discards the input.
  await page.getByRole('dialog').getByRole('button', { name: 'Закрыть' }).click();
  await page.getByText('Изменения не сохранены.').waitFor();
  await button('Отмена').click();
  await page.getByRole('checkbox', { name: 'Поместить в...' }).click();
  await button('Выбрать папку').click();
  await button('Архив').click();
  await button('Переместить').click();
  await page.getByRole('checkbox', { name: 'Применить к существующим письмам' }).click();
  await button('Проверить правило').click();
  await page.getByText('Найдено писем: 1').waitFor();
  // The number of letters found disappears when a condition changes.
  await page.getByRole('textbox', { name: 'Текст' }).fill('invoice ');
  // The button has its old name again once the count is gone. The rule is then created with
  // "invoice ", which still occurs in "Invoice 1" and "Invoice 2" but not in "Lunch".
  await button('Проверить правило').waitFor();
  await button('Создать').click();
  await button('Новое правило').waitFor();
  await settings('Подписи');
  await letterOf(OLGA, 'Invoice 1', 'Archive');
  // The first letter had to move without a call from here, as it was already stored. This one
  // arrives after the rule exists, so a sync is requested to bring it in.
  await put('Invoice 2');
  await callWorker(page, 'syncMail');
  await letterOf(OLGA, 'Invoice 2', 'Archive');
  // Being in Archive is not enough: the letters must also have left INBOX, which may happen a
  // little later, hence the poll.
  await expect.poll(async () => (await lettersOf(OLGA)).map(({ subject }) => subject)).toEqual(['Lunch']);
});

it('ends letters with a signature and its picture', async () => {
  await settings('Подписи');
  await button('Добавить подпись').click();
  await page.getByRole('textbox', { name: 'Название подписи' }).fill('С логотипом');
  await page.getByRole('checkbox', { name: 'По умолчанию' }).click();
  const text = page.getByRole('textbox', { name: 'Текст подписи' });
  // More consecutive spaces than `tidyLines` leaves in untrusted HTML.
  const written = `Отдел 5${' '.repeat(12)}С уважением, Ольга`;
  await text.fill(written);
  await button('Добавить изображение').click();
  await page.getByPlaceholder('Ссылка на изображение').fill(PICTURE);
  await button('Вставить').click();
  // The picture must be in the text before the test moves to another tab, or else the signature
  // might be used without it.
  await text.locator('img[alt=Image]').waitFor();

  await page.getByRole('tab', { name: 'Почта' }).click();
  await button('Новое сообщение').click();
  await page.getByRole('combobox', { name: 'Кому' }).fill(BORIS);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Plan');
  const ending = page.getByRole('textbox', { name: 'Подпись письма' });
  await ending.getByText('С уважением, Ольга').waitFor();
  // Editable HTML may hold runs of spaces as no-break spaces, so these are turned back before
  // comparing. All twelve spaces must have survived; `trim` only drops what surrounds the text.
  expect((await ending.innerText()).replaceAll('\u00a0', ' ').trim()).toBe(written);
  await button('Отправить').click();
  const { html } = await letterOf(BORIS, 'Plan');
  // `simpleParser` replaces `cid:` links by the attached pictures.
  const picture = `data:image/png;base64,${readFileSync(PICTURE, 'base64')}`;
  expect(html).toContain(`С уважением, Ольга<img src="${picture}" alt="Image" style="width: 256px;">`);
});

it('mails each file once and takes it away', async () => {
  // The subject of the mailing's letter is the file name. The list must equal a single entry, so a
  // second attachment would fail the test.
  const { attachments } = await letterOf(BORIS, 'report.txt');
  expect(attachments.map(({ content }) => content.toString())).toEqual(['All is well']);
  await waitFor(() => !existsSync(join(watched, 'report.txt')), 'the end of the file');
});
