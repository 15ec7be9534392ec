/*
 * Types, pastes and clicks recipients into new messages and checks which chips the field makes of
 * them. The contacts come from a vCard file built so that people share surnames, addresses or both
 * words of a search, and the last sending test also uses a certificate that belongs to somebody
 * else. The tests share one window and address book, and `beforeEach` opens a new message for
 * each. They do not close what they open, so the locators for buttons and for the field take
 * visible elements only.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { testWorld } from '../../platform/crypto/test/openssl';
import { startMailServers } from './startMailServers';
import { askMain } from './requests';
import { Workstation } from './workstation';

const ANNA = 'anna@office.ru';
const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;

const button = (name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true });
const to = () => page.getByRole('combobox', { name: 'Кому' }).filter({ visible: true });
/**
 * Goes up from the input to the root of the MUI component, which holds the chips as well.
 */
const field = () => to().locator('xpath=ancestor::*[contains(@class, "MuiAutocomplete-root")]');
/**
 * Lists the chips that are drawn, which can be fewer than the recipients when the field is folded
 * or very long.
 */
const chips = () => field().locator('.MuiChip-label').allInnerTexts();

beforeAll(async () => {
  town = await startMailServers();
  page = await station.start();
  const { ivan } = testWorld();
  const certificate = `KEY:data:application/pkix-cert;base64,${Buffer.from(ivan.certificate).toString('base64')}`;
  // Ева and Яков share an address, and Ева's card carries Ivan's certificate. Two people are
  // called Иванов. The eight clerks have five addresses: 0 to 2 share the first, 3 and 4 the
  // second.
  const cards = [
    ['FN:Ева Белова', 'N:Белова;Ева;;;', 'EMAIL:eva@b.ru', certificate],
    ['FN:Иван Петрович Иванов', 'N:Иванов;Иван;Петрович;;', 'EMAIL:petrovich@b.ru'],
    ['FN:Иван Сергеевич Иванов', 'N:Иванов;Иван;Сергеевич;;', 'EMAIL:sergeevich@b.ru'],
    ['FN:Смирнова Ольга Павловна', 'EMAIL:olga@b.ru'],
    ['FN:Яков Седов', 'N:Седов;Яков;;;', 'EMAIL:eva@b.ru'],
    ...['a', 'a', 'a', 'b', 'b', 'c', 'd', 'e'].map((box, i) => [`FN:Клерк ${i}`, `EMAIL:${box}@cedar.ru`]),
  ].map((lines) => ['BEGIN:VCARD', 'VERSION:4.0', ...lines, 'END:VCARD', ''].join('\r\n'));
  const path = join(station.home, 'Люди.vcf');
  // Each card ends with a line break because its last element is empty, so the cards can be joined
  // with nothing between them.
  writeFileSync(path, cards.join(''));
  const id = await askMain(page, 'createNewAddressBook', 'Работа');
  await askMain(page, 'importFromvCard', { path, id, fullRoute: '/contacts' });
  await town.addAccount(page, ANNA, 'Анна Белова');
  page = await station.reload();
});
afterAll(async () => {
  await station.end();
  await town.stop();
});
// The tests start typing at once, so they rely on the new message having the focus in the
// recipients field.
beforeEach(async () => {
  await page.getByRole('tab', { name: 'Почта' }).click();
  await button('Новое сообщение').click();
});

it('corrects whom the user corrects while he takes another one out', async () => {
  await page.keyboard.type('anton@b.ru;boris@wrong.ru;vera@b.ru;');
  // A click turns the chip into editable text. It is missing from the chips until the edit is
  // finished.
  await field().getByText('boris@wrong.ru').click();
  await page.keyboard.press('Control+A');
  await page.keyboard.type('boris@b.ru');
  await field().locator('.MuiChip-root', { hasText: 'anton@b.ru' }).getByLabel('Удалить из списка').click();
  await expect.poll(chips).toEqual(['vera@b.ru']);
  await page.getByRole('textbox', { name: 'Тема' }).click();
  // Leaving the field ends the edit. The address returns to its place before vera, although anton,
  // who stood in front of it, has gone meanwhile.
  await expect.poll(chips).toEqual(['boris@b.ru', 'vera@b.ru']);

  await field().getByText('vera@b.ru').click();
  await page.keyboard.type('x');
  // Escape drops the typed "x" and brings the old address back.
  await page.keyboard.press('Escape');
  await expect.poll(chips).toEqual(['boris@b.ru', 'vera@b.ru']);
  await field().getByText('vera@b.ru').click();
  await page.keyboard.press('Control+A');
  await page.keyboard.type('Boris@b.ru');
  await page.keyboard.press('Enter');
  // The address differs from an existing one only in case, so the two become one and the first
  // spelling stays.
  await expect.poll(chips).toEqual(['boris@b.ru']);
});

it('takes a click below a field that folds after it', async () => {
  for (let i = 1; i < 20; i++) await page.keyboard.type(`recipient${i}@office.ru;`);
  // The position is measured while the field is still unfolded. Raw mouse events are sent to that
  // point, because the fold may move the subject line between press and release, and the click
  // must count all the same.
  const { x, y, width, height } = (await page.getByRole('textbox', { name: 'Тема' }).boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.up();
  await page.keyboard.type('Сбор');
  expect(await page.getByRole('textbox', { name: 'Тема' }).inputValue()).toBe('Сбор');
  // Nineteen recipients were typed; fewer chips show that the field has folded.
  await expect.poll(async () => (await chips()).length).toBeLessThan(19);
  await to().click();
  await field().getByText('recipient12@office.ru').click();
  await page.getByRole('textbox', { name: 'Адрес' }).waitFor();
});

it('tells people of one name apart', async () => {
  await page.keyboard.type('Иванов');
  await page.getByRole('option', { name: /Иван Петрович Иванов/ }).waitFor();
  await page.getByRole('option', { name: /Иван Петрович Иванов/ }).click();
  // Typed addresses that belong to one contact each turn into that contact's name.
  await page.keyboard.type('sergeevich@b.ru;olga@b.ru;');
  const olga = 'Смирнова Ольга Павловна';
  await expect.poll(chips).toEqual(['Иван Петрович Иванов', 'Иван Сергеевич Иванов', olga]);
});

it('tells people apart who share an address', async () => {
  // The surname is typed first, the other way round than on the card.
  await page.keyboard.type('Седов Яков');
  await page.getByRole('option', { name: /Яков Седов/ }).waitFor();
  await page.keyboard.press('Enter');
  await expect.poll(chips).toEqual(['Яков Седов']);
  await field().getByLabel('Удалить из списка').click();
  await page.keyboard.type('eva@b.ru');
  await page.getByRole('option', { name: /Ева Белова/ }).waitFor();
  await page.getByRole('option', { name: /Яков Седов/ }).waitFor();
  await page.keyboard.type(';');
  // The address alone does not tell which of the two is meant, so it stays an address.
  await expect.poll(chips).toEqual(['eva@b.ru']);
  await page.keyboard.type('Седов');
  await page.getByRole('option', { name: /Яков Седов/ }).click();
  // The same address may stand there twice, once bare and once as a person.
  await expect.poll(chips).toEqual(['eva@b.ru', 'Яков Седов']);
  // Removing the bare address must leave the person with the same address in place.
  await field().getByLabel('Удалить из списка').first().click();
  await expect.poll(chips).toEqual(['Яков Седов']);
});

it('offers a few people also where some of them share an address', async () => {
  await page.keyboard.type('cedar');
  await page.getByRole('option', { name: /Клерк/ }).first().waitFor();
  // All eight clerks match, but five are offered.
  expect(await page.getByRole('option', { name: /Клерк/ }).count()).toBe(5);
});

it('takes a typed name for a person only when it leaves no other', async () => {
  // "Белов" fits one contact even as part of a surname, "Иванов" fits two and stays as typed, and
  // "Ольга Смирнова" fits one despite the other word order and the left-out patronymic.
  for (const name of ['Белов', 'Иванов', 'Ольга Смирнова']) {
    await page.keyboard.type(name);
    // Waits for the suggestions before Enter. Only the first word is looked for, since "Ольга
    // Смирнова" does not occur in this order in the name on the card.
    await page
      .getByRole('option', { name: new RegExp(name.split(' ')[0]!) })
      .first()
      .waitFor();
    await page.keyboard.press('Enter');
  }
  await expect.poll(chips).toEqual(['Ева Белова', 'Иванов', 'Смирнова Ольга Павловна']);
});

it('asks once who is meant by a shared address, and once about a certificate of another person', async () => {
  const dialog = page.getByRole('dialog');
  const write = async () => {
    await page.keyboard.type('eva@b.ru;');
    await button('Безопасность').click();
    await page.getByRole('menuitemcheckbox', { name: 'Зашифровать' }).click();
    await page.keyboard.press('Escape');
    await page.getByRole('textbox', { name: 'Тема' }).fill('Договор');
    await button('Отправить').click();
  };
  // Answers the question about the address, then goes back at the question about the certificate.
  // The letter is not sent, but the chip now names the chosen person.
  const choose = async (name: string) => {
    await page.getByText('Адрес eva@b.ru есть у нескольких контактов.').waitFor();
    expect(await dialog.getByRole('button', { name: 'Зашифровать' }).isDisabled()).toBe(true);
    await dialog.getByRole('radio', { name }).check();
    await dialog.getByRole('button', { name: 'Зашифровать' }).click();
    await page.getByText(`Для получателя ${name} (eva@b.ru) есть только сертификат «Иванов Иван».`).waitFor();
    await button('Вернуться к письму').click();
    await expect.poll(chips).toEqual([name]);
  };
  await write();
  await choose('Яков Седов');
  // The user has chosen the wrong person and types the address again.
  await field().getByLabel('Удалить из списка').click();
  // Typing the address anew drops the earlier choice, so the question must come again.
  await to().fill('eva@b.ru;');
  await button('Отправить').click();
  await choose('Ева Белова');
  // Ева has been chosen already, so only the certificate question is left, and this time it is
  // confirmed.
  await button('Отправить').click();
  await dialog.getByRole('button', { name: 'Зашифровать' }).click();
  await to().waitFor({ state: 'detached' });

  await button('Новое сообщение').click();
  // The second message must go out with no question at all: `write` answers none, and the field
  // disappears only when the message closes.
  await write();
  await to().waitFor({ state: 'detached' });
  const recipients = town.smtp.letters.map(({ source }) => /^To: .*$/m.exec(source.toString())?.[0]);
  // Exactly two letters were sent, and the second names the same person as the first.
  expect(recipients).toEqual([expect.stringMatching(/^To: .+ <eva@b.ru>/), recipients[0]]);
});

it('draws of thousands of recipients those near the line that is in view', async () => {
  await to().evaluate(
    (input, text) => {
      // The event is built by hand, so the test does not touch the system clipboard.
      const clipboardData = new DataTransfer();
      clipboardData.setData('text', text);
      input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    },
    Array.from({ length: 3000 }, (_, number) => `client${number}@b.ru`).join('; '),
  );
  await page.getByRole('textbox', { name: 'Тема' }).click();
  // The text matches as a part, so a counter such as "Еще 2990" fits. The exact number depends on
  // how many chips find room.
  await field().getByText('Еще 2').waitFor();
  await to().click();
  // The unfolded field shows its end first, so the last recipient is drawn.
  await field().getByText('client2999@b.ru').waitFor();
  expect((await chips()).length).toBeLessThan(500);
  // After scrolling to the top, the first recipient must be drawn as well.
  await field().evaluate((element) => element.parentElement!.scrollTo(0, 0));
  await field().getByText('client0@b.ru').waitFor();
});
