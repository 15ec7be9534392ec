/*
 * Drives the started program against a mail service and an SMTP server that run beside the test,
 * and compares what the window shows with what the service holds. The tests share one mailbox and
 * must run in order: the first sets up the account, the second handles letters 1 to 3 and leaves a
 * reply, and the third checks that this reply was kept once. A letter goes from the window over
 * SMTP to `deliver`, which puts it into the service's sent folder, where the program has to find
 * it again.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { LabelService } from '../../platform/mail/test/labelService';
import { startSmtp } from '../../platform/mail/test/smtpServer';
import { callWorker } from './requests';
import { Workstation } from './workstation';

const ANNA = 'anna@office.ru';
const SENT = '[Mail]/Отправленные';
const station = new Workstation();
let service: LabelService;
let smtp: Awaited<ReturnType<typeof startSmtp>>;
let page: Page;

/**
 * `replace` with a string changes only the first space, which is enough here: the subject "Letter
 * 1" gives the id `Letter.1@x`. The empty line ends the headers.
 */
const letter = (subject: string) =>
  `Message-ID: <${subject.replace(' ', '.')}@x>\r\nDate: ${new Date().toUTCString()}\r\nFrom: boris@office.ru\r\nTo: ${ANNA}\r\nSubject: ${subject}\r\n\r\nText\r\n`;

beforeAll(async () => {
  service = await LabelService.start({ utf8: true, mostSessions: 10 });
  // The service stores its own copy of each sent letter, one second later.
  const deliver = async ({ source }: { source: Buffer }) =>
    void setTimeout(() => service.add(source, SENT).flags.add('\\Seen'), 1000);
  smtp = await startSmtp({ deliver });
  for (const number of [1, 2, 3]) service.add(letter(`Letter ${number}`), 'INBOX');
  page = await station.start();
});
afterAll(async () => {
  await station.end();
  await smtp.stop();
  service.stop();
});

/**
 * `exact` keeps "Добавить" from also matching "Добавить почту".
 */
const press = (name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
/**
 * The name matches in part, so `row(1)` would also find "Letter 11" once the last test has added
 * it.
 */
const row = (number: number) => page.getByRole('row', { name: `Letter ${number}` });
const folder = (name: string, letters: string) =>
  page.getByRole('navigation').getByRole('button', { name: `${name} (${letters})`, exact: true });
/**
 * `flat` joins the places of all letters that are found, so a second copy adds an entry and
 * `toEqual` fails.
 */
const soon = (text: string) => expect.poll(() => service.placesOf(text).flat());

it('tells in the words of the service why it refuses the login, and lets the user in afterwards', async () => {
  service.habits.refuse = (line) =>
    line.startsWith('LOGIN') ? 'NO [ALERT] App password required: https://office.ru/help' : undefined;
  await press('Добавить почту');
  await page.keyboard.type(ANNA);
  await page.keyboard.press('Tab');
  await page.keyboard.type('secret');
  // Both servers have fields with the same labels, so `place` picks them: 0 for the login, 1 for
  // SMTP.
  for (const [place, { port }] of [service.login, smtp.server(ANNA)].entries()) {
    await page.getByLabel('Адрес сервера').nth(place).fill('localhost');
    await page.getByLabel('Порт').nth(place).fill(String(port));
    await page.getByRole('combobox', { name: 'Шифрование' }).nth(place).click();
    await page.getByRole('option', { name: 'Не использовать' }).click();
  }
  await press('Далее');
  await page
    .getByText('Ответ сервера – localhost, App password required, https://office.ru/help')
    .first()
    .waitFor();
  service.habits.refuse = undefined;
  await press('Далее');
  await page.getByLabel('Имя аккаунта').fill('Анна');
  await press('Добавить');
  await folder('Входящие', '3/3 писем').waitFor();
});

it('deletes, moves and answers letters, which are there once', async () => {
  await row(1).click();
  await press('Удалить');
  await folder('Корзина', '1/1 письма').waitFor();
  await soon('Letter 1').toEqual(['[Mail]/Корзина']);
  await row(2).getByRole('checkbox').click();
  await press('В папку');
  await page.getByRole('dialog').getByRole('button', { name: 'Договоры' }).click();
  await press('Переместить');
  await soon('Letter 2').toEqual(['[Mail]/Вся почта', 'Договоры']);
  await folder('Договоры', '1/1 письма').waitFor();
  // Letters 2 and 3 are left, both still unread. Letter 1 in the bin no longer counts here.
  await folder('Вся почта', '2/2 писем').waitFor();

  await row(3).dblclick();
  await press('Ответить');
  await press('Отправить');
  await soon('Re: Letter 3').toEqual(['[Mail]/Вся почта', SENT]);
  await page.getByRole('tab', { name: 'Почта' }).click();
  await press('Получить письма');
  // The three letters are letter 2, which is unread, letter 3, and the reply.
  await folder('Вся почта', '1/3 писем').waitFor();
});

it('does what the user does quickly one after another, over few connections', async () => {
  for (let number = 11; number <= 30; number++) service.add(letter(`Letter ${number}`), 'INBOX');
  await press('Получить письма');
  await row(30).waitFor();
  const [account] = await callWorker(page, 'getMailConnectionProfiles');
  const { id: accountId } = account!;
  const listed = await callWorker(page, 'getMessages', { offset: 0, count: 99 });
  // Two digits are required, so letters 11 to 30 match, but "Re: Letter 3" does not.
  const letters = listed.filter(({ subject }) => /Letter [1-3]\d/.test(subject ?? ''));
  expect(letters).toHaveLength(20);
  // All twenty changes start without waiting for one another, which is what puts the number of
  // connections to the test.
  const answers = await Promise.all(
    letters.map(({ id: previewId, folderId }) =>
      callWorker(page, 'processFlagChanges', [{ accountId, folderId, previewId, isViewed: true }]),
    ),
  );
  expect(answers).toMatchObject(Array(20).fill({ data: true }));
  const isSeen = [...service.letters].map(({ content, flags }) =>
    /Letter [1-3]\d/.test(String(content)) ? flags.has('\\Seen') : true,
  );
  expect(isSeen).not.toContain(false);
  // The service would allow ten sessions, so it does not enforce this limit of five itself.
  expect(service.mostAtOnce).toBeLessThan(6);

  // The service's copy of the reply has replaced the local one.
  const kept = () => callWorker(page, 'getLocalMessages', { offset: 0, count: 9 });
  await expect.poll(kept).toEqual([]);
  expect(service.placesOf('Re: Letter 3')).toHaveLength(1);
});
