/*
 * Shows signed, encrypted and grouped letters in the real window and checks what it says about
 * them while certificates are revoked, keys arrive and authorities answer late. `beforeAll` fills
 * Olga's mailbox with letters signed by different holders, then adds her account. The tests share
 * this mailbox, the certificate stores and the window, and they run in order: a revocation made in
 * one test still holds in the next ones. Most steps wait for text or an image with a given name,
 * because verdicts change without any action in the window.
 */
import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import {
  openssl,
  PERSON,
  TestAuthority,
  testFile,
  testWorld,
  type Holder,
} from '../../platform/crypto/test/openssl';
import { MessageFlag } from '../../src/constants';
import { startMailServers } from './startMailServers';
import { getOwnCertificate } from './ownCertificate';
import { askMain } from './requests';
import { waitFor, Workstation } from './workstation';

const OLGA = 'olga@office';
const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;

/**
 * The result is a whole MIME entity with its own headers, as `put` needs it. `content` must also
 * start with MIME headers, which `text` supplies. With `issuer`, that certificate travels inside
 * the signature.
 */
const sign = ({ certificateFile, keyFile }: Holder, content: string, issuer?: Holder): string => {
  const keys = ['-signer', certificateFile, '-inkey', keyFile];
  if (issuer) keys.push('-certfile', issuer.certificateFile);
  return openssl(['cms', '-sign', ...keys, '-in', testFile('content.txt', content)]).toString();
};
const text = (words: string) => `Content-Type: text/plain; charset=utf-8\r\n\r\n${words}\r\n`;

/** The certificate of this CA is in no store, only in the letter. */
let branch: TestAuthority;
let boris: Holder;
let clara: Holder;
let anna: Holder;

let written = 0;
/** Delivers a letter to Olga. Each letter is newer than the one before, so it is at the top of the list. */
async function put(
  subject: string,
  content: string,
  fields: readonly string[] = [],
  from = 'Anna <anna@office>',
): Promise<void> {
  // Dates start an hour back and go up by a minute: the first letter is 59 minutes old, the second
  // 58. This holds for up to 60 letters before the dates reach the future.
  const date = new Date(Date.now() - 3_600_000 + 60_000 * ++written).toUTCString();
  const head = [`From: ${from}`, `To: <${OLGA}>`, `Subject: ${subject}`, `Date: ${date}`, ...fields];
  // No blank line is added after the head, because `content` begins with further header lines and
  // brings its own blank line.
  await town.put(OLGA, Buffer.from(`${head.join('\r\n')}\r\nMIME-Version: 1.0\r\n${content}`));
}

const panel = () => page.getByRole('region', { name: 'Письмо', exact: true });
/**
 * The subject is used as a pattern and may match anywhere in the name of the row, so callers can
 * also pass a sender, a verdict or words of the letter. A click fails if several rows match.
 */
const row = (subject: string) => page.getByRole('row', { name: new RegExp(subject) });
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Waits for the heading, so that the checks that follow do not look at the letter that was open
 * before.
 */
const open = async (subject: string) => {
  await row(subject).click();
  await panel().getByRole('heading', { name: subject }).waitFor();
};

/**
 * Takes revocation lists as well as key containers; a password is passed only for the latter. A
 * refused import fails here, not in a later wait.
 */
async function install(store: 'CA' | 'MyAll', content: Uint8Array, password?: string): Promise<void> {
  const path = testFile(`installed.${store}`, content);
  expect(await askMain(page, 'importCertificate', { path, store, password })).toMatchObject({
    success: true,
  });
}

beforeAll(async () => {
  town = await startMailServers();
  page = await station.start();
  await getOwnCertificate(station, page, 'Ольга');

  const { issuer, ivan, anna512 } = testWorld();
  const signed = sign(ivan, text('Оплатите счёт'));
  await put('Contract', signed);
  // This authority stands below the root, and `sign` puts its certificate into Boris's letter.
  branch = new TestAuthority({ subject: '/CN=Branch' }, testWorld().root);
  boris = branch.issue({ subject: '/CN=Boris' });
  await put('Invoice', sign(boris, text('Счёт'), branch));
  // The certificate names another address than the sender, who is Anna by default. The signature
  // itself is valid.
  const oleg = issuer.issue({ subject: '/CN=Oleg', extensions: ['subjectAltName = email:oleg@evil.ru'] });
  await put('Order', sign(oleg, text('Переведите деньги')));
  anna = issuer.issue({ subject: '/CN=Anna', extensions: ['subjectAltName = email:anna@office'] });
  await put('Offer', sign(anna, text('Предложение')));
  // The display name contains Anna's address, but the letter comes from the address in the last
  // angle brackets.
  await put('Forged', text('Это я'), [], '"Anna <anna@office>" <oleg@evil.ru>');
  const file = 'Content-Type: text/plain\r\nContent-Disposition: attachment; filename=invoice.txt\r\n\r\n100';
  // `text` ends with a line break, so the next boundary starts on a line of its own.
  const both = `--b\r\n${text('Оплатите счёт')}--b\r\n${file}\r\n--b--`;
  const inside = sign(ivan, `Content-Type: multipart/mixed; boundary=b\r\n\r\n${both}\r\n`);
  // The signed entity is encrypted as a whole, so neither signature nor attachment can be seen
  // before decryption. The key of `anna512` is installed only in the test that opens the letter.
  const envelope = ['-encrypt', '-gost89', '-in', testFile('signed.txt', inside), anna512.certificateFile];
  await put('Secret', openssl(['cms', ...envelope]).toString(), ['Message-ID: <secret@office>']);
  clara = issuer.issue({ subject: '/CN=Clara' });
  await put('Question', sign(clara, text('Первое')), [
    'Message-ID: <1@office>',
    'Disposition-Notification-To: anna@office',
  ]);
  // `In-Reply-To` and `References` tie this letter to the one before, so both fold into one row.
  // It is unsigned, so a verdict in this conversation can only come from Clara's letter.
  await put('Re: Question', text('Второе'), [
    'Message-ID: <2@office>',
    'In-Reply-To: <1@office>',
    'References: <1@office>',
  ]);

  const mailAccountCommonParams = { lettersGrouping: true, markAsRead: true, sendNoticeRead: 'request' };
  await town.addAccount(page, OLGA, 'Ольга', { mailAccountCommonParams });
  // The window reads its accounts only when it loads.
  page = await station.reload();
  await press('Показать область просмотра');
});
afterAll(async () => {
  await station.end();
  await town.stop();
});

it('says the same of a signature everywhere, and what holds today', async () => {
  const verdicts = (name: string) => page.getByRole('img', { name, exact: true });
  await open('Contract');
  // Two images: one in the row and one in the open letter.
  await expect.poll(() => verdicts('Подпись действительна. Подписано: Иванов Иван').count()).toBe(2);
  await panel().getByText('Подписано: Иванов Иван', { exact: true }).waitFor();
  // The signature check updates the open letter at once. It must be marked as read all the same.
  await row('Contract').getByText('Не прочитано').waitFor({ state: 'detached' });

  const { issuer, ivan } = testWorld();
  issuer.revoke(ivan);
  // "Contract" is still open, "Invoice" is only listed. Both must show their new verdicts.
  await row('Invoice').getByRole('img', { name: 'Не удалось проверить подпись' }).waitFor();
  // Ivan and Boris have different issuers, and a revocation list speaks for its own authority, so
  // two lists are needed.
  await install('CA', issuer.revocationList());
  await install('CA', branch.revocationListWith(boris, []));
  await row('Invoice').getByRole('img', { name: 'Подпись недействительна' }).waitFor();
  // Three images: two for "Contract", which is open, and one for "Invoice", which is only listed.
  await expect.poll(() => verdicts('Подпись недействительна').count()).toBe(3);
  await panel().getByRole('button', { name: 'Посмотреть свойства' }).click();
  await page.getByText(/^Сертификат отозван/).waitFor();
  await press('Подробнее');
  const details = panel().getByRole('region', { name: 'Подпись', exact: true });
  await details.getByText(/Подпись недействительна.*Сертификат отозван/).waitFor();
});

it('tells at a glance who has written a letter, and that somebody else has signed it', async () => {
  const stranger = 'Сертификат выдан на другой адрес: oleg@evil.ru';
  // The pattern joins sender and verdict, so both must stand in the same row.
  await row(`Anna.*Подпись действительна. ${stranger}`).waitFor();
  await open('Order');
  await panel().getByText(stranger, { exact: true }).waitFor();
  await open('Forged');
  // The real address comes first, and the address is gone from the display name.
  for (const place of [panel(), row('Forged')]) await place.getByText('oleg@evil.ru (Anna)').waitFor();

  // A contact created from a sender gets the signer's certificate only if it contains the sender's address.
  for (const [subject, found] of [
    ['Order', 'У контакта нет сертификатов'],
    ['Offer', 'Выпускающий УЦ'],
  ] as const) {
    await open(subject);
    await panel().getByRole('button', { name: 'Anna', exact: true }).click();
    await page.getByRole('menuitem', { name: 'Создать контакт' }).click();
    await page.getByRole('tab', { name: 'Сертификат', exact: true }).click();
    await page.getByText(found).filter({ visible: true }).waitFor();
    // Leaves the form without saving, so no contact from "Order" is there when "Offer" is tried.
    await press('Отменить');
  }
});

it('opens an encrypted letter once its key is there', async () => {
  await open('Secret');
  await panel().getByRole('img', { name: 'Не удалось расшифровать письмо' }).waitFor();
  const { certificateFile, keyFile } = testWorld().anna512;
  const key = ['-in', certificateFile, '-inkey', keyFile, '-passout', 'pass:тайна'];
  // The letter stays open during the import and must decrypt without being opened again.
  await install('MyAll', openssl(['pkcs12', '-export', ...key]), 'тайна');
  await panel().frameLocator('iframe').getByText('Оплатите счёт').waitFor();
  // The signature inside is Ivan's, whose certificate was revoked in the first test. Run alone,
  // this test would not find this verdict.
  await panel().getByRole('img', { name: 'Письмо расшифровано. Подпись недействительна' }).waitFor();
  await panel().getByRole('button', { name: 'invoice.txt', exact: true }).click();
  // Takes the first file the station has opened, so no earlier test may open an attachment.
  const opened = await waitFor(() => station.opened()[0], 'the opened attachment');
  expect(readFileSync(opened, 'utf8')).toBe('100');
  // The reply quotes the decrypted text, so it must be encrypted, too.
  const expectEncryption = async () => {
    await press('Безопасность');
    await page.getByRole('menuitemcheckbox', { name: 'Зашифровать', checked: true }).waitFor();
    // The menu has to close before the button behind it can be used.
    await page.keyboard.press('Escape');
    await page.getByRole('button', { name: 'Отменить', exact: true }).last().click();
  };
  await panel().getByRole('button', { name: 'Ответить', exact: true }).click();
  await expectEncryption();
  // A reply that was started on another computer without encryption must be encrypted, too.
  const draft = 'To: anna@office\r\nSubject: Draft\r\nX-Quoted-Messages: <secret@office>\r\n\r\nDone';
  await town.put(OLGA, Buffer.from(draft), 'Drafts', MessageFlag.MessageFlagDraft);
  await press('Получить письма');
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await row('Draft').dblclick();
  await page.frameLocator('iframe[title="Исходное письмо"]').getByText('Оплатите счёт').waitFor();
  await expectEncryption();
  // Goes back to the inbox, where the next tests look for their rows.
  await page.getByRole('button', { name: /^Входящие/ }).click();
});

it('says also of folded letters what their signatures are worth by now', async () => {
  await open('Question');
  await panel().getByRole('img', { name: 'Подпись действительна' }).waitFor();
  await install('CA', testWorld().issuer.revocationListWith(clara, []));
  // The conversation is not opened again: the verdict must change in place.
  await panel().getByRole('img', { name: 'Подпись недействительна' }).waitFor();
});

it('confirms a letter of a conversation once, and deletes it alone', async () => {
  await open('Question');
  await panel().getByRole('button', { name: 'Раскрыть' }).click();
  // Two quick clicks must send a single confirmation. The whole list of sent letters is compared
  // below, so earlier tests must not have sent anything either.
  await panel().getByRole('button', { name: 'Отправить подверждение' }).dblclick();
  await panel().getByRole('note').waitFor({ state: 'detached' });
  await expect.poll(() => town.smtp.letters.map(({ to }) => to)).toEqual([['anna@office']]);

  // The last article is the older letter: once it is deleted, "Второе" is what remains.
  await panel().getByRole('article').last().getByRole('button', { name: 'Ещё' }).click();
  await page.getByRole('menuitem', { name: 'Удалить письмо' }).click();
  await panel().frameLocator('iframe').getByText('Второе').waitFor();
  const inTrash = () => town.mailbox(OLGA).fetchMessagesByUIDAsync('Trash', 1, 1000);
  // One letter in the trash shows that the rest of the conversation was not deleted with it.
  await expect.poll(inTrash).toHaveLength(1);
});

it('marks as read what has come to an opened conversation, and leaves unread what the user wants so', async () => {
  // Refers to the second letter, because the first has been deleted by now.
  await put('Re: Question', text('Третье'), ['Message-ID: <3@office>', 'References: <2@office>']);
  await press('Получить письма');
  await row('Третье').click();
  await panel().frameLocator('iframe').getByText('Третье').waitFor();
  // Reads the flags from the server, so the checks do not depend on what the window shows.
  const newest = async () => (await town.mailbox(OLGA).fetchMessagesByUIDAsync('INBOX', 1, 1000)).at(-1);
  await expect.poll(newest).toMatchObject({ flags: MessageFlag.MessageFlagSeen });

  await press('Не\u00a0прочитано');
  await press('Меню');
  await page.getByText('Контакты', { exact: true }).click();
  await page.getByRole('tab', { name: 'Почта' }).click();
  await panel().frameLocator('iframe').getByText('Третье').waitFor();
  // The flag should stay as it is, so there is no change to wait for. The pause gives a mistaken
  // marking time to reach the server.
  await page.waitForTimeout(500);
  expect(await newest()).toMatchObject({ flags: 0 });
});

it('gives no verdict on a signature before a late authority has answered', async () => {
  const { issuer } = testWorld();
  let answer!: () => void;
  // The executor runs at once, so `answer` is set before the server is created.
  const isLate = new Promise<void>((resolve) => (answer = resolve));
  const server = createServer((_, response) => {
    // `revoked` is declared further down, since its certificate contains the port of this server.
    // That works because the callback runs only on a request, after the certificate has been
    // issued.
    void isLate.then(() => response.end(issuer.revocationListWith(revoked, [])));
  });
  // Port 0 lets the system pick a free port, which `address()` knows only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const list = `crlDistributionPoints = URI:http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const revoked = issuer.issue({ subject: '/CN=Anna', extensions: [...PERSON, list] });
  // Both letters share one certificate, but only "Late" is opened. The answer must reach the other
  // one as well.
  for (const subject of ['Unopened', 'Late']) await put(subject, sign(revoked, text('Оплатите счёт')));
  await press('Получить письма');
  await open('Late');
  await panel().frameLocator('iframe').getByText('Оплатите счёт').waitFor();
  const verdict = (name: string) => panel().getByRole('img', { name });
  // The timeout is the expected result, so this step takes the full 5 seconds. The name also
  // matches as part of a longer one, but "Подпись недействительна" does not contain it.
  await expect(verdict('Подпись действительна').waitFor({ timeout: 5000 })).rejects.toThrow('Timeout');
  answer();
  await verdict('Подпись недействительна').waitFor();
  await row('Unopened').getByRole('img', { name: 'Подпись недействительна' }).waitFor();
  server.close();
});

it('knows after its start of who was revoked while it was closed', async () => {
  // Makes sure that the change seen after the restart comes from the new list. The certificate
  // revoked in the test before was another one, also named Anna.
  await row('Offer').getByRole('img', { name: 'Подпись действительна' }).waitFor();
  station.kill();
  // The files of the program are changed only after its process has gone.
  await station.hasEnded();
  const list = testWorld().issuer.revocationListWith(anna, []);
  // With the program closed, `importCertificate` cannot be used. The list goes straight into the
  // store folder, under the SHA-1 of its content.
  const name = `${createHash('sha1').update(list).digest('hex')}.crl`;
  writeFileSync(join(station.data, 'provider', 'stores', 'CA', name), list);
  page = await station.start();
  await row('Offer').getByRole('img', { name: 'Подпись недействительна' }).waitFor();
});
