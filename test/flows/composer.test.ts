/*
 * Writes letters in the real program against local mail servers, while the program is restarted,
 * paused or killed. One station, one account and one page variable are shared, and the tests run
 * in order on what earlier ones left behind, such as sent letters and drafts. The page is replaced
 * after a restart, and the helpers read the variable when called, so they reach the current
 * window. Outcomes are mostly judged from outside: by the folders of the server, the letters it
 * received and openssl.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Sqlite from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openssl, testFile, testWorld, tryOpenssl } from '../../platform/crypto/test/openssl';
import { parseMessage } from '../../platform/mail/parseMessage';
import { MessageFlag } from '../../src/constants';
import { dropFiles } from './dropFiles';
import { startMailServers } from './startMailServers';
import { getOwnCertificate } from './ownCertificate';
import { askMain, callWorker } from './requests';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

const [ANNA, BORIS] = ['anna@office.ru', 'boris@office.ru'];
const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;
let accountId: number;

/**
 * Several letters can be open at once, so the filter keeps to controls of the tab in front.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).filter({ visible: true });
const tab = (name: string) => page.getByRole('tab', { name });
const text = () => page.getByRole('textbox', { name: 'Текст письма' }).filter({ visible: true });
/**
 * The exact match tells "Contract" from "Re: Contract".
 */
const listed = (subject: string) => page.getByRole('grid').getByText(subject, { exact: true });

/** Returns the letters in a folder of the server, as another mail program sees them. */
async function inFolder(email: string, folder: string) {
  // The range covers UIDs 1 to 999. The result describes the letters, with uid and flags; their
  // source is fetched by lettersIn.
  const session = town.mailbox(email);
  await session.folderStatusAsync(folder);
  return session.fetchMessagesByUIDAsync(folder, 1, 999);
}
const lettersIn = async (email: string, folder: string) => {
  const letters = await inFolder(email, folder);
  return Promise.all(letters.map(({ uid }) => town.mailbox(email).fetchMessageByUIDAsync(folder, uid)));
};

const base64 = (content: string | Buffer): string => Buffer.from(content).toString('base64');
/**
 * The picture is 256 pixels wide. The tests compare naturalWidth with that number, because a
 * picture that failed to load has a width of 0.
 */
const picture = readFileSync(join('resources', 'public', 'logo256.png'));
/**
 * An HTML letter that refers to its picture by Content-ID. The base64 text is broken after 76
 * characters, and the last call turns every line break into CRLF, as mail requires. A test
 * compares the stored letter with this text byte by byte.
 */
const QUESTION = `From: ${BORIS}
To: ${ANNA}
Subject: Contract
Message-ID: <1@office.ru>
Date: ${new Date().toUTCString()}
MIME-Version: 1.0
Content-Type: multipart/related; boundary=r

--r
Content-Type: text/html; charset=utf-8

<p>Please sign</p><img src="cid:logo">
--r
Content-Type: image/png; name=logo.png
Content-ID: <logo>
Content-Disposition: inline; filename=logo.png
Content-Transfer-Encoding: base64

${base64(picture).replace(/.{76}/g, '$&\n')}
--r--
`.replaceAll('\n', '\r\n');

// The order counts: the account refers to Anna's certificate, so that must exist first, and the
// question lies on the server before the account is added. Signing and encryption are switched on
// for the account, so the tests must decrypt a letter before they can look into it.
beforeAll(async () => {
  town = await startMailServers();
  page = await station.start();
  await getOwnCertificate(station, page, 'Анна Белова');
  const { data: certificates = [] } = await callWorker(page, 'getCerts', true);
  const certificate = certificates.find(({ category }) => category === 'MY')!;
  await town.put(ANNA, Buffer.from(QUESTION));
  accountId = await town.addAccount(page, ANNA, 'Анна Белова', {
    mailAccountSafetyParams: { certificate, addElectronicSign: true, encryptOutgoingLetters: true },
    mailAccountSignParams: [{ id: '1', name: 'Деловая', signTextHtml: '<p>С уважением, Анна</p>' }],
  });

  // Boris has two certificates, one of them revoked. The program does not have his private keys.
  const { revoked, ivan } = testWorld();
  // The revoked certificate comes first, so a program that simply took the first one would encrypt
  // for the wrong key. The tests decrypt with the key of the valid one.
  const keys = [revoked, ivan].map(
    ({ certificate }) => `KEY:data:application/pkix-cert;base64,${base64(Buffer.from(certificate))}`,
  );
  const path = join(station.home, 'Борис.vcf');
  const card = ['BEGIN:VCARD', 'VERSION:4.0', 'FN:Иван Иванов', `EMAIL:${BORIS}`, ...keys, 'END:VCARD', ''];
  writeFileSync(path, card.join('\r\n'));
  const id = await askMain(page, 'createNewAddressBook', 'Работа');
  await askMain(page, 'importFromvCard', { path, id, fullRoute: '/contacts' });
  page = await station.reload();
});
// The program ends before the servers do, so it does not lose its connection while closing.
afterAll(async () => {
  await station.end();
  await town.stop();
});

it('answers a letter signed and encrypted, after it was kept as a draft', async () => {
  await listed('Contract').dblclick();
  await button('Ответить').click();
  await text().pressSequentially('Договор подписан');
  const signature = page.getByRole('textbox', { name: 'Подпись письма' }).filter({ visible: true });
  await signature.press('Control+End');
  await signature.pressSequentially(' Белова');
  // The undo and redo buttons apply to the field that was edited last.
  await button('Отменить').first().click();
  expect(await signature.textContent()).not.toContain('Белова');
  await button('Вернуть').click();
  // Two visible buttons bear this name: the first undoes an edit, the last closes the letter.
  // Closing leaves the draft that is opened after the restart.
  await button('Отменить').last().click();

  page = await station.restart();
  // The letter is to be encrypted, so its draft stays on the device and does not reach the server.
  expect(await inFolder(ANNA, 'Drafts')).toEqual([]);
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Re: Contract').dblclick();
  const quoted = page.frameLocator('iframe[title="Исходное письмо"]').locator('img');
  await expect.poll(() => quoted.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(256);
  const file = join(station.home, 'Договор № 1.txt');
  writeFileSync(file, 'Договор');
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([file]));
  await button('Прикрепить файл').click();
  await page.getByText('Файлы с компьютера').click();
  // Seven Cyrillic letters take two bytes each in UTF-8, which makes 14. The file dropped below
  // adds the three bytes of "100", which makes 17.
  await page.getByText('1 файл (14 B)').waitFor();
  const dropped = join(station.home, 'Смета.txt');
  writeFileSync(dropped, '100');
  await dropFiles(page.getByTitle('Исходное письмо'), [dropped]);
  await page.getByText('2 файла (17 B)').waitFor();
  // The double click must not send the letter twice; the inbox of Boris is checked for a single
  // letter below.
  await button('Отправить').dblclick();
  await tab('Черновик').waitFor({ state: 'detached' });

  const [source, ...others] = await lettersIn(BORIS, 'INBOX');
  expect(others).toEqual([]);
  const { ivan, chainFile } = testWorld();
  const keys = ['-recip', ivan.certificateFile, '-inkey', ivan.keyFile];
  // The signature lies inside the encryption, so it can be verified only on the decrypted content.
  const signed = openssl(['cms', '-decrypt', '-in', testFile('got.eml', source!), ...keys]);
  expect(tryOpenssl(['cms', '-verify', '-in', testFile('signed.eml', signed), '-CAfile', chainFile]).ok).toBe(
    true,
  );
  const letter = await parseMessage({ content: signed }, station.home);
  expect(letter).toMatchObject({
    attachments: [{ filename: 'Договор № 1.txt' }, { filename: 'Смета.txt' }],
    htmlInlineAttachments: [{ size: picture.length }],
  });
  // The s flag lets the dots span line breaks. "Белова" was typed, undone and redone, so finding
  // it here shows that the redone text was kept and sent.
  expect(letter.HtmlRendering).toMatch(/Договор подписан.*С уважением, Анна Белова.*Please sign/s);
  expect(letter.HtmlRendering).toContain(`cid:${letter.htmlInlineAttachments[0]!.contentID}`);

  await waitFor(async () => (await inFolder(ANNA, 'Drafts')).length === 0, 'the draft to go');
  // The copy must equal the letter that Boris received, byte by byte.
  await expect.poll(() => lettersIn(ANNA, 'Sent')).toEqual([source]);
  expect(await lettersIn(ANNA, 'INBOX')).toEqual([Buffer.from(QUESTION)]);
  await expect.poll(() => inFolder(ANNA, 'INBOX')).toMatchObject([{ flags: MessageFlag.MessageFlagSeen }]);
});

it('loses no word and sends nothing twice, whatever is closed or dies', async () => {
  const inInbox = (await inFolder(BORIS, 'INBOX')).length;
  await button('Новое сообщение').click();
  // A new letter has its focus in the field for recipients, and the semicolon completes the
  // address.
  await page.keyboard.type(`${BORIS};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Отчёт');
  await text().pressSequentially('Один');
  await tab('Почта').click();
  await tab('Новое сообщение').click();
  await text().pressSequentially(' два');
  // The worker dies in the middle of the text, and what is typed before and after must both
  // survive.
  process.kill(station.worker('Backend'), 'SIGKILL');
  // More empty lines and spaces than `tidyLines` leaves in untrusted HTML.
  await text().pressSequentially(`${'\n'.repeat(6)}${' '.repeat(12)}три`);
  // An editable field can hold typed spaces as no-break spaces, which would spoil the comparison
  // with plain ones.
  const written = async () => (await text().innerText()).replaceAll('\u00a0', ' ');
  const before = await written();
  page = await station.restart();
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Отчёт').dblclick();
  expect(await written()).toBe(before);
  expect(before).toMatch(/^Один два\n{7,} {12}три$/);

  // The tab is closed and the program told to quit before the server has accepted the letter.
  const letGo = town.holdLetters();
  await button('Отправить').click();
  // The first test has sent one letter, so a second one shows that the server has this letter but
  // has not yet accepted it.
  await waitFor(() => town.smtp.letters.length > 1, 'the letter to be on its way');
  await page.keyboard.press('Control+W');
  await tab('Черновик').waitFor({ state: 'detached' });
  station.process.kill('SIGTERM');
  letGo();
  // Pausing the worker simulates a busy computer.
  process.kill(station.worker('Backend'), 'SIGSTOP');
  // The program is already quitting and must still wait for its worker instead of giving up on it
  // and losing the outcome.
  await wait(4000);
  process.kill(station.worker('Backend'), 'SIGCONT');
  await station.hasEnded();
  // The write-ahead log could still contain the texts of deleted drafts.
  expect(readdirSync(join(station.data, 'db'))).not.toContain('quorvex_zode.db-wal');
  page = await station.start();
  await callWorker(page, 'syncMail');
  expect(await inFolder(BORIS, 'INBOX')).toHaveLength(inInbox + 1);
  await expect.poll(() => inFolder(ANNA, 'Drafts')).toEqual([]);
  // The program uploads a copy only after some seconds, because the mail server may add its own.
  await waitFor(async () => {
    await callWorker(page, 'syncMail');
    return (await inFolder(ANNA, 'Sent')).length > 1;
  }, 'the copy of the letter');
  // One copy comes from the first test and one from this letter; a third would mean a duplicate.
  expect(await inFolder(ANNA, 'Sent')).toHaveLength(2);
});

it('sends no letter twice whose page was lost meanwhile, and tells the next page of its refusal', async () => {
  await button('Новое сообщение').click();
  await page.keyboard.type(`${BORIS};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Заявка');
  const letGo = town.holdLetters();
  const before = town.smtp.letters.length;
  await button('Отправить').click();
  await waitFor(() => town.smtp.letters.length > before, 'the letter to be on its way');
  const session = await page.context().newCDPSession(page);
  // The crash can take the connection down before the command is answered, so its failure is
  // ignored.
  await session.send('Page.crash').catch(() => {});
  page = await station.pageAgain('index.html');
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Заявка').dblclick();
  await seeNotice(page, 'Письмо ещё отправляется');
  // A rejected promise makes the server refuse the letter. The new page did not send it and must
  // still hear of the refusal.
  letGo(Promise.reject(new Error('no room')));
  await seeNotice(page, /^Письмо не отправлено/);
  await listed('Заявка').dblclick();
  await button('Отменить').last().click();
});

// Finishing the first letter closes its tab while the second has the focus. The address is typed
// in two halves around that moment, "anna@off" and "ice.ru", so a lost focus or a redrawn field
// would leave something other than Anna's address.
it('cuts no address that is being typed when another letter has gone out', async () => {
  await button('Новое сообщение').click();
  await page.keyboard.type(`${BORIS};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Первое');
  const letGo = town.holdLetters();
  await button('Отправить').click();
  await tab('Почта').click();
  await button('Новое сообщение').click();
  await page.keyboard.type('anna@off');
  letGo();
  await expect.poll(() => tab('Новое сообщение').count()).toBe(1);
  await page.keyboard.type('ice.ru');
  expect(await page.getByRole('combobox', { name: 'Кому' }).filter({ visible: true }).inputValue()).toBe(
    ANNA,
  );
  await button('Отменить').last().click();
});

it('keeps with a draft whether it is to be encrypted, and its text from the server while it is', async () => {
  // The argument is the state before the click: true finds the checked item and switches
  // encryption off, false switches it on.
  const changeEncryption = async (checked: boolean) => {
    await button('Безопасность').click();
    await page.getByRole('menuitemcheckbox', { name: 'Зашифровать', checked }).click();
    await page.keyboard.press('Escape');
  };
  await button('Новое сообщение').click();
  await page.keyboard.type(`${BORIS};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Открытка');
  await changeEncryption(true);
  await button('Отменить').last().click();
  // Without encryption the draft goes to the server. Once encryption is on again, it must
  // disappear from there.
  await expect.poll(() => inFolder(ANNA, 'Drafts')).toHaveLength(1);

  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Открытка').dblclick();
  await changeEncryption(false);
  await button('Отменить').last().click();
  await expect.poll(() => inFolder(ANNA, 'Drafts')).toEqual([]);
  // For a moment, the list may show two versions: the new one is stored before the old one is deleted.
  await expect.poll(() => listed('Открытка').count()).toBe(1);
  await listed('Открытка').click();
  await button('Вернуть на сервер').click();
  await seeNotice(page, 'Черновик остался на устройстве');
  expect(await inFolder(ANNA, 'Drafts')).toEqual([]);
});

it('has the letter again when it was killed while a server took it, and says that it may have gone out', async () => {
  await button('Новое сообщение').click();
  await page.keyboard.type(`${BORIS};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Приказ');
  await text().pressSequentially('К исполнению');
  const letGo = town.holdLetters();
  const before = town.smtp.letters.length;
  await button('Отправить').click();
  await waitFor(() => town.smtp.letters.length > before, 'the letter to be on its way');
  // The program is killed before the server answers, so it cannot know whether the letter was
  // accepted. It must therefore keep the text and tell the user to ask the recipients.
  station.kill();
  letGo();
  await station.hasEnded();

  page = await station.start();
  await seeNotice(page, /уточните у получателей, пришло ли оно \(.*boris@office\.ru/);
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Приказ').dblclick();
  expect(await text().innerText()).toBe('К исполнению');
  await button('Отменить').last().click();
});

it('has what was being written a few seconds before a sudden end, behind what is shown', async () => {
  // Kept for comparison: notes of unfinished letters must not show up on the server as drafts.
  const drafts = await inFolder(ANNA, 'Drafts');
  await button('Новое сообщение').click();
  await page.keyboard.type(`${BORIS};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Отсрочка');
  await text().pressSequentially('Прошу отсрочки');
  await button('Добавить изображение').click();
  await page
    .getByPlaceholder('Ссылка на изображение')
    .fill(join(process.cwd(), 'resources/public/logo256.png'));
  await page.getByRole('button', { name: 'Вставить', exact: true }).click();
  const noted = async () => JSON.stringify(await callWorker(page, 'getUnfinishedLetters'));
  await waitFor(async () => (await noted()).includes('Прошу отсрочки'), 'the text to be noted');
  // The text and the picture are awaited separately, because a note may hold the text before the
  // picture has got its cid.
  await waitFor(async () => /<img [^>]*cid:/.test(await noted()), 'the text with its picture to be noted');
  // Reads each file of the folder, including a write-ahead log if there is one. The search is for
  // the UTF-8 bytes, so the text must not lie there readably.
  const files = readdirSync(join(station.data, 'db')).map((name) =>
    readFileSync(join(station.data, 'db', name)),
  );
  expect(files.some((bytes) => bytes.includes('Прошу отсрочки'))).toBe(false);
  expect(await inFolder(ANNA, 'Drafts')).toEqual(drafts);
  station.kill();
  await station.hasEnded();

  page = await station.start();
  await seeNotice(page, 'Незаконченное письмо восстановлено');
  // The restored letter opens behind the current tab and does not take its place.
  expect(await tab('Черновик').getAttribute('aria-selected')).toBe('false');
  await tab('Черновик').click();
  expect((await text().innerText()).trim()).toBe('Прошу отсрочки');
  const widthOf = (image: HTMLImageElement) => image.naturalWidth;
  await expect.poll(() => text().locator('img[alt=Image]').evaluate(widthOf)).toBe(256);
  await button('Отменить').last().click();
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Отсрочка').waitFor();
  // Closing has turned the letter into a draft, so its note must go, or else the next start would
  // restore it once more.
  await expect.poll(noted).toBe('[]');
});

it('loses no pasted picture when the letter is closed, sent or cut off right afterwards', async () => {
  // Dispatches a paste event inside the page. The picture is handed over as an argument, because
  // the function runs in the browser and cannot reach variables of the test.
  const paste = () =>
    text().evaluate(
      (element, src) => {
        const clipboardData = new DataTransfer();
        clipboardData.setData('text/html', `<p>Схема <img src="${src}"></p>`);
        element.dispatchEvent(
          new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
        );
      },
      `data:image/png;base64,${base64(picture)}`,
    );
  const widths = () =>
    text()
      .locator('img[alt=Image]')
      .evaluateAll((all) => all.map((one) => (one as HTMLImageElement).naturalWidth));
  await button('Новое сообщение').click();
  await page.keyboard.type(`${BORIS};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Схема');
  await text().click();
  await paste();
  // Follows the paste without a wait, so closing has to include a picture that may still be in
  // progress.
  await button('Отменить').last().click();
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Схема').dblclick();
  await expect.poll(widths).toEqual([256]);

  // Moves the caret behind the first picture, so that the next one is added and does not replace
  // it.
  await text().press('Control+End');
  await paste();
  const noted = async () => JSON.stringify(await callWorker(page, 'getUnfinishedLetters'));
  await waitFor(async () => (await noted()).includes(base64(picture)), 'the picture to be noted');
  station.kill();
  await station.hasEnded();
  page = await station.start();
  await seeNotice(page, 'Незаконченное письмо восстановлено');
  await tab('Черновик').click();
  await expect.poll(widths).toEqual([256, 256]);

  await text().press('Control+End');
  await paste();
  await button('Отправить').click();
  await tab('Черновик').waitFor({ state: 'detached' });
  const source = town.smtp.letters.at(-1)!.source;
  const { ivan } = testWorld();
  const keys = ['-recip', ivan.certificateFile, '-inkey', ivan.keyFile];
  const signed = openssl(['cms', '-decrypt', '-in', testFile('a.eml', source), ...keys]);
  const letter = await parseMessage({ content: signed }, station.home);
  const shown = [...letter.HtmlRendering.matchAll(/src="cid:([^"]+)/g)].map(([, cid]) => cid);
  // Three pastes, one before closing, one before the kill and one before sending, give three
  // references in the letter.
  expect(shown).toHaveLength(3);
  const sizes = new Map(letter.htmlInlineAttachments.map(({ contentID, size }) => [contentID, size]));
  // Looks up the attachment of each reference. One without an attachment would give undefined
  // instead of the picture's size.
  expect(shown.map((cid) => sizes.get(cid!))).toEqual(shown.map(() => picture.length));
});

it('sends nothing that its user has changed while certificates were being checked', async () => {
  await button('Новое сообщение').click();
  await page.keyboard.type(`${BORIS};`);
  await text().pressSequentially('Согласен');
  const before = town.smtp.letters.length;
  // The stopped worker cannot finish the check, which leaves time to turn "Согласен" into "Не
  // Согласен". The first attempt must then be dropped, and only the second click sends the letter.
  process.kill(station.worker('Backend'), 'SIGSTOP');
  await button('Отправить').click();
  await text().press('Home');
  await text().pressSequentially('Не ');
  process.kill(station.worker('Backend'), 'SIGCONT');
  await page.getByText(/^Письмо изменилось, пока готовилось к отправке/).waitFor();
  expect(town.smtp.letters).toHaveLength(before);
  await button('Отправить').click();
  await tab('Новое сообщение').waitFor({ state: 'detached' });
  expect(town.smtp.letters).toHaveLength(before + 1);
});

it('encrypts a letter for hidden recipients alone, for each his own copy', async () => {
  await button('Новое сообщение').click();
  await button('Скрытая копия').click();
  await page.getByRole('combobox', { name: 'Скрытая копия' }).fill(`${BORIS};${ANNA};`);
  await page.getByRole('textbox', { name: 'Тема' }).fill('Извещение');
  await text().pressSequentially('Собрание в пятницу');
  const before = town.smtp.letters.length;
  await button('Отправить').click();
  await tab('Новое сообщение').waitFor({ state: 'detached' });
  const sent = town.smtp.letters.slice(before);
  // Each hidden recipient gets a delivery of his own that names nobody else.
  expect(sent.map(({ to }) => to)).toEqual([[BORIS], [ANNA]]);
  const { ivan } = testWorld();
  const keys = ['-recip', ivan.certificateFile, '-inkey', ivan.keyFile];
  const opens = sent.map(
    ({ source }) => tryOpenssl(['cms', '-decrypt', '-in', testFile('a.eml', source), ...keys]).ok,
  );
  // The key of Boris opens his copy and not the one for Anna. A single envelope for both would
  // give true twice.
  expect(opens).toEqual([true, false]);
});

it('opens what its account keeps encrypted for whoever goes on writing with it', async () => {
  // Fetches the letter that the test before has sent to Anna, so this test depends on that one.
  await callWorker(page, 'syncMail');
  await page.getByRole('button', { name: /^Входящие/ }).click();
  await listed('Извещение').dblclick();
  await button('Ответить').click();
  await text().pressSequentially('Приду');
  await button('Отменить').last().click();
  await tab('Почта').click();
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Re: Извещение').dblclick();
  await page.frameLocator('iframe[title="Исходное письмо"]').getByText('Собрание в пятницу').waitFor();
  await button('Отменить').last().click();

  const folders = await callWorker(page, 'getAllMailFolders', accountId);
  const idOf = (kind: 'Inbox' | 'Drafts') => folders.find(({ parsedFlags }) => parsedFlags[kind])!.id;
  const letters = await callWorker(page, 'getMessages', { accountId, folderId: idOf('Inbox') });
  const { id, folderId, messageId } = letters.find(({ subject }) => subject === 'Извещение')!;
  const messagesToMove = [{ id, folderId, accountId, messageId }];
  // Puts an encrypted letter among the drafts of the server. Opened from there, its text must
  // appear in the editor itself and not in the frame for a quoted letter.
  await callWorker(page, 'movingMessagesToFolders', {
    ...{ accountId, messagesToMove, targetFolderId: idOf('Drafts') },
  });
  page = await station.reload();
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await listed('Извещение').dblclick();
  await text().getByText('Собрание в пятницу').waitFor();
  await button('Отменить').last().click();
});

it('keeps with a draft the address that was being typed when its tab was closed by keys', async () => {
  await button('Новое сообщение').click();
  // No semicolon follows, so the address is still being typed when the tab closes.
  await page.keyboard.type('petrov@office.ru');
  await page.keyboard.press('Control+W');
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await page.getByRole('row', { name: /petrov@office\.ru/ }).waitFor();
});

it('stays open with a letter that it cannot store, and ends when it is asked again', async () => {
  await button('Новое сообщение').click();
  await page.getByRole('textbox', { name: 'Тема' }).fill('Смета');
  const database = new Sqlite(join(station.data, 'db', 'quorvex_zode.db'));
  // The trigger is stored in the database itself, so it also stops inserts that the program makes
  // through its own connection.
  database.exec(`CREATE TRIGGER full BEFORE INSERT ON Preview BEGIN SELECT RAISE(ABORT, 'no room'); END`);
  database.close();
  await tab('Почта').click();
  await askMain(page, 'quit');
  // The notice is shown when the user leaves the tab, and again when the program should quit.
  await seeNotice(page, 'Письмо не сохранено');
  await tab('Новое сообщение').click();
  expect(await page.getByRole('textbox', { name: 'Тема' }).inputValue()).toBe('Смета');
  expect(station.process.exitCode).toBeNull();
  // This time the program really ends, possibly before it can answer, so a failed call is
  // accepted.
  await askMain(page, 'quit').catch(() => {});
  await station.hasEnded();
});
