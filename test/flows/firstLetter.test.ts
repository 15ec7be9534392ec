/*
 * Takes one signed letter from a server mailbox to an encrypted answer, with the program driven
 * through its window as a user would drive it. The letter waits in the mailbox before the account
 * is added, and openssl plays the other side, signing at the start, decrypting and verifying at
 * the end. The steps form a chain: the signature yields the sender's certificate, a contact takes
 * it over, and the answer is encrypted for that contact. The last checks read the mailboxes
 * directly, so they don't depend on what the window shows.
 */
import { simpleParser } from 'mailparser';
import { expect, it } from 'vitest';
import { openssl, testFile, testWorld } from '../../platform/crypto/test/openssl';
import { MessageFlag } from '../../src/constants';
import { startMailServers } from './startMailServers';
import { getOwnCertificate } from './ownCertificate';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

const [ANNA, BORIS] = ['anna@office.ru', 'boris@office.ru'];

/** The reader sees only "Please sign" and a picture from the web. All other sentences are hidden in different ways. */
const CONTRACT = `Content-Type: text/html; charset=utf-8

<html><head><style>.gone { display: none }</style></head><body bgcolor="#ffffff">
<p>Please sign</p><img src="https://office.ru/logo.png">
<p style="display:none">I shall pay 900 000</p><p class="gone">I shall pay 900 000</p>
<p hidden>I shall pay 900 000</p>
<div style="max-height:0;overflow:hidden">I shall pay 900 000</div>
</body></html>`;

/** Returns a letter signed by openssl. The recipient can get the sender's certificate only from its signature. */
function signedLetter(content: string): Buffer {
  const { ivan } = testWorld();
  // The same certificate and key open the answer at the end of the test, so the signer here must
  // stay the one who decrypts there.
  const signer = ['-signer', ivan.certificateFile, '-inkey', ivan.keyFile];
  const head = ['-from', BORIS, '-to', ANNA, '-subject', 'Contract'];
  // By default `cms -sign` puts the signer's certificate into the signature. The headers from
  // `head` are written outside the signed part. `content` must bring its own Content-Type header
  // and blank line, because no `-text` is given to add them.
  return openssl(['cms', '-sign', ...signer, ...head], { input: Buffer.from(content) });
}

it('leads from an empty window to an answer that only the other side can open', async () => {
  const town = await startMailServers();
  const station = new Workstation();
  try {
    const page = await station.start();
    // An exact name keeps "Добавить" from also matching "Добавить почту". Playwright refuses to
    // click when several elements match, so the last visible one is taken.
    const press = (name: string) =>
      page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
    const choose = (name: string) => page.getByRole('menuitem', { name }).click();
    const tab = (name: string) => page.getByRole('tab', { name }).click();
    const lettersIn = async (email: string, folder: string) => {
      await town.mailbox(email).folderStatusAsync(folder);
      return town.mailbox(email).fetchMessagesByUIDAsync(folder, 1, 99);
    };
    // The test ends by counting letters in these two folders, so they exist on the server before
    // the account is added.
    for (const [name, purpose] of [
      ['Sent', 32],
      ['Drafts', 512],
    ] as const)
      await town.mailbox(ANNA).createSpecialFolder(name, purpose);
    await town.put(ANNA, signedLetter(CONTRACT));

    await press('Добавить почту');
    await page.keyboard.type(ANNA);
    await page.keyboard.press('Tab');
    await page.keyboard.type(town.dovecot.server(ANNA).password);
    // The form repeats the same three fields for two servers. Place 0 is the one for receiving and
    // place 1 the one for sending, so the order of this array must follow the form.
    for (const [place, { port }] of [town.dovecot.server(ANNA), town.smtp.server(ANNA)].entries()) {
      await page.getByLabel('Адрес сервера').nth(place).fill('localhost');
      await page.getByLabel('Порт').nth(place).fill(String(port));
      await page.getByRole('combobox', { name: 'Шифрование' }).nth(place).click();
      await page.getByRole('option', { name: 'Не использовать' }).click();
    }
    await press('Далее');
    await page.getByLabel('Имя аккаунта').fill('Анна');
    await press('Добавить');

    await getOwnCertificate(station, page, 'Анна Белова');
    await press(ANNA);
    await press('Настройки: Анна');
    await press('Редактировать');
    await press('Выбрать сертификат');
    await page.getByRole('dialog').getByText('Анна Белова').first().click();
    await page.keyboard.press('Escape');
    // With both habits on, the answer is signed first and then encrypted. The end of the test
    // undoes this in reverse: it decrypts, then verifies.
    for (const habit of ['Добавлять электронную подпись', 'Шифровать содержимое'])
      await page.getByLabel(habit).click();

    await tab('Почта');
    await page.getByRole('grid').getByText('Contract', { exact: true }).dblclick();
    await press('Ещё');
    await choose('Проверить подпись');
    await seeNotice(page, 'Подпись действительна');
    await page.getByRole('button', { name: 'Посмотреть свойства' }).last().click();
    await page.getByText('Подпись действительна').first().waitFor();
    await press('Подробнее');
    await press('Ещё');
    // From here on the program has a certificate to encrypt for BORIS. The contact made below
    // picks it by the name "Иванов Иван".
    await choose('Сохранить сертификат');
    await seeNotice(page, 'Сертификат успешно сохранен');
    await page.keyboard.press('Escape');
    await press(BORIS);
    await page.getByText('Создать контакт').click();
    await press('Добавить сертификат');
    await choose('Из раздела Сертификаты');
    await page.getByRole('dialog').getByText('Иванов Иван').first().click();
    await page.keyboard.press('Escape');
    await press('Сохранить');

    await press('Ответить');
    await page.getByRole('textbox', { name: 'Текст письма' }).pressSequentially('Signed');
    await press('Отправить');
    // The program asks for confirmation, because Boris's certificate does not contain his address.
    await press('Зашифровать');
    // In an empty inbox the first element is undefined, which keeps `waitFor` asking until the
    // answer arrives.
    const answer = await waitFor(async () => (await lettersIn(BORIS, 'INBOX'))[0], 'the answer');
    const source = await town.mailbox(BORIS).fetchMessageByUIDAsync('INBOX', answer.uid);
    const { ivan, chainFile } = testWorld();
    const keys = ['-recip', ivan.certificateFile, '-inkey', ivan.keyFile];
    const signed = testFile(
      'answer.eml',
      openssl(['cms', '-decrypt', '-in', testFile('got.eml', source), ...keys]),
    );
    const verified = openssl(['cms', '-verify', '-in', signed, '-CAfile', chainFile]);
    const { text = '', html } = await simpleParser(verified);
    // A mail program may show either part, so both are checked. `[^]*` also matches line breaks,
    // and the pattern demands the new text above the quoted one.
    for (const part of [text, html]) {
      expect(part).toMatch(/Signed[^]*Please sign/);
      expect(part, 'what the user has not seen').not.toContain('900 000');
    }
    expect(html, 'what its sender can change after the signature').not.toContain('logo.png');
    await waitFor(async () => (await lettersIn(ANNA, 'Drafts')).length === 0, 'the draft to go');
    await waitFor(async () => (await lettersIn(ANNA, 'Sent')).length === 1, 'the copy');
    // The array must match in length too, so the inbox still holds one letter. Its flags must
    // equal the seen flag, with no other flag set beside it.
    await expect.poll(() => lettersIn(ANNA, 'INBOX')).toMatchObject([{ flags: MessageFlag.MessageFlagSeen }]);
  } finally {
    // The program is closed before the servers it is connected to.
    await station.end();
    await town.stop();
  }
});
