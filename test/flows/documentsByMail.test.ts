import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { aService } from '../../src/backend/webApi/service.fixture';
import { INFORMATION_MAIL } from '../../src/constants/build';
import { choosePowerOfAttorney } from './choosePowerOfAttorney';
import { startMailServers } from './startMailServers';
import { getOwnCertificate } from './ownCertificate';
import { callWorker } from './requests';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

// All tests share one program and depend on the ones before them.
const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
/**
 * Assigned again after the reload in the second test, so the helpers read it at each call instead
 * of keeping locators of an earlier page.
 */
let page: Page;

/**
 * A click fails if its locator matches several elements. The exact name keeps 'Отправить' from
 * also matching 'Отправить по почте', and the filter leaves out buttons of hidden tabs.
 */
const press = (name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).click();
const choose = (name: string) => page.getByRole('menuitem', { name, exact: true }).click();
/**
 * A string matches any part of a text, so 'договор.txt' also finds 'договор.txt.sig'. Where both
 * may be on screen, an exact match is needed instead.
 */
const seen = (text: string | RegExp) => page.getByText(text).filter({ visible: true });

async function openSection(name: string): Promise<void> {
  await press('Меню');
  await press(name);
}

async function address(to: string, subject: string): Promise<void> {
  await page.getByRole('combobox', { name: 'Кому' }).filter({ visible: true }).fill(`${to},`);
  await page.getByRole('textbox', { name: 'Тема' }).filter({ visible: true }).fill(subject);
}

/**
 * Looks on the server, not in the window. IMAP numbers messages with 32 bits, so the range from 1
 * to 2 ** 32 - 1 covers the whole folder.
 */
const draftsOf = (email: string) => town.mailbox(email).fetchMessagesByUIDAsync('Drafts', 1, 2 ** 32 - 1);

beforeAll(async () => {
  town = await startMailServers();
  page = await station.start();
  // The second test picks this certificate by the surname, so the name must keep 'Ёлкина'.
  await getOwnCertificate(station, page, 'Мария Ёлкина');
});
afterAll(async () => {
  await station.end();
  await town.stop();
});

it('says that letters need an account, and opens no letter without one', async () => {
  const folder = await callWorker(page, 'getDocumentsDirectory');
  mkdirSync(folder, { recursive: true });
  // Written straight to disk before the section is opened. The second test looks for this same
  // text in a letter that has reached the server.
  writeFileSync(join(folder, 'договор.txt'), 'Договор № 1');
  await openSection('Документы');
  await seen('договор.txt').click();
  await press('Отправить');
  await seeNotice(page, 'Нет почтового профиля. Добавьте в окне Почта');
});

it('leads from a contract over its signature to a letter, and from the letter to the verdict', async () => {
  await town.addAccount(page, 'anna@b.ru', 'Анна Белова');
  await town.addAccount(page, 'boris@b.ru', 'Борис');
  // The accounts were added behind the window's back, through the worker's side of the test setup,
  // and the steps below go on in the reloaded window.
  page = await station.reload();
  await openSection('Документы');
  await seen('договор.txt').click();
  await press('Добавить в');
  await choose('Подпись и шифрование');
  await page.getByRole('switch', { name: 'Подписать' }).click();
  await page.getByPlaceholder('Выбрать сертификаты').fill('Ёлкина');
  await page.getByRole('option').filter({ hasText: 'Ёлкина' }).click();
  // The power of attorney travels with the signature: the letter received below must also carry
  // мчд.xml.sig.
  await choosePowerOfAttorney(station, page);
  await press('Выполнить');
  await press('Подтверждаю');
  await page.getByRole('heading', { level: 1, name: 'Операция выполнена успешно' }).waitFor();
  await seen('договор.txt.sig').click();
  await press('Отправить');
  await address('boris@b.ru', 'Подписанный договор');
  await press('Отправить');
  // The same heading as before the letter. Waiting for it brings the test back to the signing
  // result before it moves on to another section.
  await page.getByRole('heading', { level: 1, name: 'Операция выполнена успешно' }).waitFor();

  await openSection('Почта');
  // Boris has his account in this same program, so the letter just sent to him can be received and
  // checked here.
  await press('Получить письма');
  await seen('Подписанный договор').first().dblclick();
  await seen('договор.txt.sig').waitFor();
  await seen('мчд.xml.sig').waitFor();
  await press('Действия: договор.txt.sig');
  await choose('Проверка и расшифрование');
  await page.getByRole('heading', { level: 1, name: 'Проверка и расшифрование' }).waitFor();
  await page.getByRole('row').getByText('Подпись действительна').filter({ visible: true }).waitFor();

  // The extracted document is in a temporary folder of this tab. Closing the tab must not delete it before the letter is sent.
  await page.locator('.expander').filter({ visible: true }).click();
  // Must be exact, because the name of the signature begins with the same text.
  await page.getByText('договор.txt', { exact: true }).filter({ visible: true }).click();
  await press('Отправить');
  await address('anna@b.ru', 'Сам договор');
  // Control+W closes the tab in front, so the tab of the check is brought forward first, and the
  // letter is chosen again before it is sent.
  await page.getByRole('tab', { name: 'Проверка и расшифрование' }).click();
  await page.keyboard.press('Control+W');
  await page.getByRole('tab', { name: 'Новое сообщение' }).click();
  await press('Отправить');
  await waitFor(() => town.smtp.letters.length === 2, 'the second letter');
  // The raw source holds the attachment in base64. The text is 20 bytes in UTF-8, which gives 28
  // characters, short enough not to be broken across lines of the message.
  expect(town.smtp.letters[1]!.source.toString()).toContain(Buffer.from('Договор № 1').toString('base64'));
  await waitFor(async () => (await draftsOf('anna@b.ru')).length === 0, 'the drafts to go');
});

it('has the user finish the letter of a web service, and tells the service once what became of it', async () => {
  // Keyed by the id that the link carries. The addresses of the files are completed below, once
  // the service has started and its own address is known.
  const letters: Record<string, object> = {
    sent: {
      to: ['boris@b.ru'],
      subject: 'Счёт № 7',
      htmlContent: '<p onclick="x()">Оплатите <b>счёт</b><script>x()</script></p>',
      attachments: [
        { id: '1', name: 'счёт.txt', url: 'счёт' },
        { id: '2', name: 'нет.txt', url: 'нет' },
      ],
    },
    closed: { to: ['boris@b.ru'], subject: 'Не надо', content: 'Текст' },
    killed: { to: ['boris@b.ru'], attachments: [{ id: '1', name: 'акт.txt', url: 'счёт' }] },
  };
  // Three kinds of request arrive here. One with params reports a status, one with only a method
  // asks for the letter of that id, and one without a method downloads a file, for which the
  // handler ends the response itself.
  const service = await aService(({ url, id, method, params }, response) => {
    if (params) return {};
    if (method) return { id, result: { props: { paramsData: letters[id!] } } };
    // The path arrives percent-encoded. Only this file exists, so нет.txt gets a 404, and the
    // letter must still open with счёт.txt.
    if (url !== encodeURI('/счёт')) response.statusCode = 404;
    response.end('Сто рублей');
    return undefined;
  });
  for (const letter of Object.values(letters) as { attachments?: { url: string }[] }[])
    for (const file of letter.attachments ?? []) file.url = `${service.url}/${file.url}`;
  const open = (id: string) => station.launch([`quorvex://sendmail/${service.url}/rpc?id=${id}`]);
  // Keeps the status reports and drops the requests that merely fetched a letter or a file.
  const answers = () => service.heard.flatMap(({ method, params }) => (params ? [[method, params]] : []));

  open('sent');
  // This question is answered for the first letter only; the next two from the same service are
  // awaited without it.
  await page.getByRole('dialog').getByRole('button', { name: 'Сохранить' }).click();
  await seen('счёт.txt').waitFor();
  await press('Отправить');
  // The next letter is ordered only after this answer, which fixes the order of the list compared
  // below.
  await waitFor(() => answers().length > 0, 'the first answer');
  open('closed');
  await seen('Текст').waitFor();
  await page.keyboard.press('Control+W');
  await waitFor(() => answers().length > 1, 'the second answer');
  expect(answers()).toEqual([
    ['sendMail.status', { id: 'sent', status: 'success' }],
    ['sendMail.status', { id: 'closed', status: 'canceled' }],
  ]);
  // The onclick attribute and the script are gone from what the service supplied, and b has become
  // strong.
  const { html, text } = await simpleParser(town.smtp.letters.at(-1)!.source);
  expect([html, text]).toEqual(['<p>Оплатите <strong>счёт</strong></p>', 'Оплатите счёт']);

  // If the worker dies, the service gets an answer at once, but the user keeps the letter and its files.
  open('killed');
  await seen('акт.txt').waitFor();
  process.kill(station.worker('Backend'), 'SIGKILL');
  await waitFor(() => answers().length > 2, 'the third answer');
  await press('Отправить');
  // Indexes count from zero: two letters went out in the second test and one for 'sent', while
  // 'closed' was never sent, so this is the fourth.
  const { source } = await waitFor(() => town.smtp.letters[3], 'the letter');
  const { attachments } = await simpleParser(source);
  expect(attachments.map(({ filename, content }) => [filename, `${content}`])).toEqual([
    ['акт.txt', 'Сто рублей'],
  ]);
  // The array must have exactly one entry, so sending the letter after the worker's death must not
  // have told the service a second time.
  expect(answers().slice(2)).toMatchObject([['sendMail.status', { status: 'Canceled' }]]);
  // No drafts are left of letters that were sent or that the user never edited.
  await expect.poll(() => draftsOf('anna@b.ru')).toEqual([]);

  station.launch(['quorvex://sendmail/mailto:vera@b.ru']);
  await press('Разрешить');
  await seen('vera@b.ru').waitFor();
  await page.keyboard.press('Control+W');
});

it('leaves a letter that its user writes in as it is when the service orders another one by the same id', async () => {
  // The service reads this variable at each request, so assigning it later makes the same id yield
  // a different letter.
  let letter: object = { to: ['boris@b.ru'], subject: 'Счёт', content: 'Оплатите' };
  const service = await aService(({ id, params }) =>
    params ? {} : { id, result: { props: { paramsData: letter } } },
  );
  const order = () => station.launch([`quorvex://sendmail/${service.url}/rpc?id=one`]);
  // Resolved anew at each use: after the second order it finds the text of the new letter, not
  // that of the first.
  const text = page.getByRole('textbox', { name: 'Текст письма' }).filter({ visible: true });
  order();
  await page.getByRole('dialog').getByRole('button', { name: 'Сохранить' }).click();
  await seen('Оплатите').waitFor();
  await text.press('Control+End');
  await text.pressSequentially(' лично мне');
  // For the service the order ends here, but the letter with the user's words stays open and is
  // sent further down.
  await press('Закрыть окно');
  await waitFor(() => service.heard.some(({ params }) => params), 'the end of the order');

  letter = { to: ['vera@b.ru'], subject: 'Отчёт', content: 'Смотрите' };
  order();
  await seen('Смотрите').waitFor();
  // The user is still typing for the first letter. These keys must not change the new one.
  await page.keyboard.type('лично');
  expect(await text.innerText()).toBe('Смотрите');
  // Closes the second letter, which gives the service its 'canceled'. The one tab of this name
  // then left is the first letter.
  await page.keyboard.press('Control+W');
  await page.getByRole('tab', { name: 'Новое сообщение' }).click();
  // Counted before sending, so that the count is also the index of the letter about to arrive.
  const before = town.smtp.letters.length;
  await press('Отправить');
  const sent = await waitFor(() => town.smtp.letters[before], 'the letter');
  const { subject, text: content } = await simpleParser(sent.source);
  expect([sent.to, subject, content?.trim()]).toEqual([['boris@b.ru'], 'Счёт', 'Оплатите лично мне']);
  await waitFor(() => service.heard.filter(({ params }) => params).length === 2, 'the end of the other');
  // 'Canceled' comes from the closed window and 'canceled' from the closed tab. Sending the first
  // letter afterwards adds no third answer.
  expect(service.heard.flatMap(({ params }) => (params ? [params.status] : []))).toEqual([
    'Canceled',
    'canceled',
  ]);
});

it('begins letters from contacts, certificate requests, the journal and the facts of the system', async () => {
  await page.setViewportSize({ width: 1366, height: 768 });
  const field = (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
  // Waits for a new letter that shows the given text, then closes it, so that the next step starts
  // without it.
  const inLetter = async (text: string) => {
    await page.getByRole('heading', { level: 1, name: 'Новое сообщение' }).waitFor();
    await seen(text).first().waitFor();
    await page.keyboard.press('Control+W');
  };

  await openSection('Контакты');
  for (const [surname, email] of [
    ['Ковалёва', 'kovaleva@b.ru'],
    ['Петров', 'petrov@b.ru'],
  ] as const) {
    await page.getByRole('button', { name: 'Новый контакт' }).filter({ visible: true }).first().click();
    await choose('Создать контакт');
    await field('Фамилия').fill(surname);
    await field('E-mail').fill(email);
    await press('Сохранить');
    await seen(surname).first().waitFor();
  }
  await page.getByRole('row').filter({ hasText: 'Петров' }).click();
  await press('Написать');
  await inLetter('Петров');
  await page.getByRole('toolbar').getByRole('button', { name: 'Ещё' }).filter({ visible: true }).click();
  await choose('Отправить контакт');
  await inLetter('.vcf');
  const book = page.getByRole('navigation', { name: 'Разделы' });
  // The button 'Ещё' is looked for among visible ones, so the pointer must rest on the entry
  // first.
  await book.getByRole('button', { name: 'Контакты', exact: true }).hover();
  await book.getByRole('button', { name: 'Ещё' }).filter({ visible: true }).click();
  await choose('Написать');
  await inLetter('Контакты');

  await callWorker(page, 'certificateRequest', {
    certificateRequests: { '2_5_4_3': 'Анна Белова' },
    CRKeyParametres: { digitalSignature: true },
  });
  await openSection('Сертификаты');
  await press('Запросы');
  await page.getByRole('row').filter({ hasText: 'Анна Белова' }).click();
  await press('Отправить');
  await inLetter('.req');

  await page.getByRole('button', { name: /^События/ }).click();
  await page.getByText('Перейти в журнал').click();
  await page.getByRole('heading', { level: 1, name: 'Журнал' }).waitFor();
  // Counts from zero, so this takes the second visible row.
  await page.getByRole('row').filter({ visible: true }).nth(1).click();
  await press('Отправить');
  await inLetter('logfile.log');

  await openSection('О программе');
  // The constant is both the name of the button and the text expected in the letter.
  await press(INFORMATION_MAIL);
  await inLetter(INFORMATION_MAIL);
  await openSection('О программе');
  await press('Сведения о системе');
  await press('Отправить по почте');
  await inLetter('Архитектура - ');
});
