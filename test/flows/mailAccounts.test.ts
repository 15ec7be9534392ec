/*
 * Takes two mail accounts through setup, settings, an interrupted removal and final removal, in
 * one real window against local mail servers. The tests share the workstation, the window and the
 * servers, and later ones build on accounts and letters that earlier ones left, so they must run
 * in the written order. Steps are done through visible labels, while stored results are read
 * through `callWorker`. Signals to the worker process create the timing that the window alone
 * cannot produce.
 */
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startMailServers } from './startMailServers';
import { callWorker } from './requests';
import { waitFor, Workstation } from './workstation';

const ANNA = 'anna@volna.example';
const BORIS = 'boris@volna.example';
/**
 * Typed as a password at the start and searched for in all output at the end, so it must not occur
 * there for another reason.
 */
const WRONG = 'wr0ng-passw0rd';

const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;
/** Console output of the window. */
let output = '';

const aLetter = (subject: string) =>
  Buffer.from(`From: olga@b.ru\r\nMessage-ID: <${subject}@b.ru>\r\nSubject: ${subject}\r\n\r\nText`);

beforeAll(async () => {
  town = await startMailServers();
  await town.put(ANNA, aLetter('Invoice'));
  await town.put(BORIS, aLetter('Contract'));
  page = await station.start();
  page.on('console', (message) => (output += message.text()));
});
afterAll(async () => {
  await station.end();
  await town.stop();
});

/**
 * A string matches any part of a button's name, ignoring case, and the click fails if several
 * buttons match. Callers pass an anchored pattern such as `/^Борис/` to be stricter.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name }).click();
const show = (tab: string) => page.getByRole('tab', { name: tab }).click();
const type = (label: string, text: string, place = 0) =>
  page.getByLabel(label, { exact: true }).nth(place).fill(text);
const letter = (subject: string) => page.getByRole('grid').getByText(subject, { exact: true });
const accounts = () => callWorker(page, 'getMailConnectionProfiles');
/**
 * The `!` only satisfies the compiler: the result is undefined for an unknown address, and the
 * removal test relies on that.
 */
const account = async (mail: string) => (await accounts()).find(({ email }) => email === mail)!;

/**
 * Both servers have fields with the same labels, so the index tells them apart: for port 1, place
 * 0 gets 1 and place 1 gets the SMTP port.
 */
async function typeConnection(mail: string, password: string, port: number): Promise<void> {
  await type('Электронная почта', mail);
  await type('Пароль', password);
  for (const [place, server] of [port, town.smtp.server(mail).port].entries()) {
    await type('Адрес сервера', 'localhost', place);
    await type('Порт', String(server), place);
    await page.getByRole('combobox', { name: 'Шифрование' }).nth(place).click();
    await page.getByRole('option', { name: 'Не использовать' }).click();
  }
}

it('leads from nothing to the first letters, and says what is wrong on the way', async () => {
  await press('Добавить почту');
  // Two mistakes at once: port 1 fails before the password matters. Correcting the port alone then
  // brings up the authorization error, and correcting the password leads on.
  await typeConnection(ANNA, WRONG, 1);
  await press('Далее');
  await page.getByText(/^Ошибка соединения\. Проверьте параметры.*\nНет связи с localhost/).waitFor();
  await type('Порт', String(town.dovecot.server(ANNA).port));
  await press('Далее');
  await page.getByText('Ошибка авторизации. Проверьте параметры').waitFor();
  await type('Пароль', town.dovecot.server(ANNA).password);
  await press('Далее');
  // The second step focuses its first field, so that the user can go on typing.
  await page.locator('input[name=name]:focus').waitFor();
  await page.keyboard.type('Анна');
  await page.keyboard.press('Enter');
  await letter('Invoice').waitFor();
  expect(await account(ANNA)).toMatchObject({ name: 'Анна', inEncryptedForm: 1, sendNoticeRead: 'request' });
});

it('adds a POP3 account beside it, and sends letters from either', async () => {
  await press(ANNA);
  await press('Добавить аккаунт');
  await press('POP3');
  // Server data are those of Boris, but the address is Anna's in capitals, so the duplicate check
  // must ignore case. Afterwards only the address has to be corrected.
  const { port, password } = town.dovecot.server(BORIS, 'pop3');
  await typeConnection(ANNA.toUpperCase(), password, port);
  await press('Далее');
  await page.getByText('данная почта уже используется').waitFor();
  await type('Электронная почта', BORIS);
  await press('Далее');
  await type('Имя аккаунта', 'Борис');
  await press('Добавить');
  await press('Новое сообщение');
  await press(ANNA);
  await press(/^Борис/);
  await page.getByRole('button', { name: BORIS }).waitFor();
  await show('Почта');
  await press(ANNA);
  await press(/^Борис/);
  await letter('Contract').waitFor();
});

it('stores changes of all settings that are made at once', async () => {
  await callWorker(page, 'certificateRequest', {
    certificateRequests: { '2_5_4_3': 'Анна Белова' },
    CRKeyParametres: { digitalSignature: true, keyEncipherment: true },
    selfSigned: true,
  });
  const { id } = await account(ANNA);
  await press(BORIS);
  await press('Настройки: Анна');
  await press('Редактировать');
  await press('Выбрать сертификат');
  await page.getByRole('dialog').getByText('Анна Белова').first().click();
  await press('Использовать');
  await page.getByLabel('Сертификат подписи').getByRole('button', { name: 'Закрыть' }).click();
  const mailing = { id: 'm', enable: false } as never;
  // Neither change waits for the other. If one of them wrote back a whole account that it had read
  // earlier, the other's value would be missing from the checks below.
  await Promise.all([
    page.getByLabel('Добавлять электронную подпись к исходящим сообщениям').click(),
    callWorker(page, 'saveMailingSettings', { accountId: id, mailingSettings: [mailing] }),
  ]);
  await show('Общие');
  await page.getByLabel('Скрывать уведомления').click();
  await page.getByLabel('Группировать письма в цепочки').click();
  // Waits for the last switch only; the changes made before it are expected to be stored by then.
  await waitFor(async () => (await account(ANNA)).lettersGrouping === 0, 'the last change');
  const { certificate, otherParams, ...switches } = await account(ANNA);
  expect(switches).toMatchObject({ addSignInfoToLetters: 1, addElectronicSign: 1, hideReports: 1 });
  expect(JSON.parse(certificate!)).toMatchObject({ x509: expect.stringContaining('MII') as string });
  expect(JSON.parse(otherParams!)).toMatchObject({ mailingsSettings: [{ id: 'm' }] });
});

it('never asks whether to remove another account than the one that was to go', async () => {
  await show('Почта');
  // Fits whichever of the two addresses the account button shows at the moment.
  await press(/@volna/);
  await press('Настройки: Анна');
  // The stopped worker cannot answer the press on Anna's delete button until Boris's settings are
  // open, so the answer arrives too late for the page that asked.
  process.kill(station.worker('Backend'), 'SIGSTOP');
  await press('Удалить');
  await press('Назад');
  await press('Настройки: Борис');
  process.kill(station.worker('Backend'), 'SIGCONT');
  // When this call is answered, the earlier ones are, too.
  await accounts();
  // `count()` looks once without waiting, so it proves something only after the answered call
  // above.
  expect(await page.getByText('Удаление почтового аккаунта').count()).toBe(0);
  await page.keyboard.press('Escape');
});

it('fetches letters again for an account whose removal was cut off', async () => {
  const dataBase = new Sqlite(join(station.data, 'db', 'quorvex_zode.db'));
  // The worker marks an account like this while it deletes its letters.
  dataBase.prepare('UPDATE MailAccount SET errorCount = 3').run();
  dataBase.close();
  process.kill(station.worker('Backend'), 'SIGKILL');
  // Put on the server after the kill, so the old process cannot have fetched it.
  await town.put(ANNA, aLetter('Reminder'));
  const isHere = async () =>
    (await callWorker(page, 'getMessages', {})).some(({ subject }) => subject === 'Reminder');
  // Calls may fail while the worker is gone. Counting a failure as "not yet" keeps the polling
  // going.
  await waitFor(() => isHere().catch(() => false), 'the letter');
});

it('removes an account with or without the letters that are kept here, and tells nobody a password', async () => {
  const { id: accountId } = await account(ANNA);
  const letters = (await callWorker(page, 'getMessages', {})).filter((one) => one.accountId === accountId);
  const refs = letters.map(({ id, messageId, folderId }) => ({
    id,
    messageId,
    accountId,
    folderId: folderId!,
  }));
  // Takes Anna's letters off the server, so that the copies on this device are what is left when
  // her account goes.
  await callWorker(page, 'removeMessagesFromServer', refs);
  await show('Почта');
  for (const [name, mail] of [
    ['Анна', ANNA],
    ['Борис', BORIS],
  ] as const) {
    await press(/@volna/);
    await press(`Настройки: ${name}`);
    await press('Удалить');
    if (mail === ANNA) await page.getByLabel('Сохранить письма на устройстве').waitFor();
    await press('Удалить аккаунт');
    await page.getByText('Удаление почтового аккаунта').waitFor({ state: 'detached' });
    expect(await account(mail)).toBeUndefined();
    await press('Закрыть');
  }
  // The letter belonged to Anna, so it has outlived its account.
  await letter('Invoice').waitFor();
  const told = [output, station.output, JSON.stringify(station.journal())].join();
  // Shows that the collected text is not empty; without this, the password checks below could pass
  // on nothing.
  expect(told).toContain(`Удалён почтовый аккаунт ${BORIS}`);
  for (const password of [WRONG, town.dovecot.server(ANNA).password]) expect(told).not.toContain(password);
  await page.getByRole('button', { name: /События/ }).click();
  expect(await page.locator('body').innerText()).not.toContain(WRONG);
});
