/*
 * Tests how the mail window treats conversations, using test mail servers with two accounts.
 * Letters are put straight into a mailbox and reach the window through `Получить письма`; results
 * are checked both in the window and by counting letters on the server. The servers, the
 * workstation and the page are shared, and the tests depend on their order: the trash holds 3
 * letters after the first and 4 after the second. A letter added to one test can therefore change
 * the counts expected in a later one.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startMailServers } from './startMailServers';
import { Workstation } from './workstation';

const OLGA = 'olga@office.ru';
const ANNA = 'anna@home.ru';
const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;

/**
 * Only `id` is required; the rest defaults to a letter from Boris to Olga at ten o'clock.
 * `answers` takes the id of another letter, not a header: id `Act 2` with answers `Act 1` gives
 * the Message-ID `<Act.2@x>` and the References `<Act.1@x>`, which ties the two together.
 */
interface Letter {
  readonly id: string;
  readonly answers?: string;
  readonly from?: string;
  readonly to?: string;
  readonly text?: string;
  readonly hour?: number;
}
/** The first word of `id` is the subject of the conversation: "Act 1" and "Act 2" belong to "Act". */
const aLetter = ({ id, answers, from = 'boris@office.ru', to = OLGA, text = id, hour = 10 }: Letter) =>
  Buffer.from(
    [
      `Message-ID: <${id.replace(' ', '.')}@x>`,
      ...(answers ? [`References: <${answers.replace(' ', '.')}@x>`] : []),
      `Date: Mon, 02 Mar 2026 ${hour}:00:00 +0000`,
      `From: ${from}`,
      `To: ${to}`,
      `Subject: ${id.split(' ')[0]}`,
      '',
      text,
      '',
    ].join('\r\n'),
  );

beforeAll(async () => {
  town = await startMailServers();
  await town.put(OLGA, aLetter({ id: 'Act 1' }));
  await town.put(OLGA, aLetter({ id: 'Bill 1' }));
  await town.put(ANNA, aLetter({ id: 'Tea 1', to: ANNA }));
  page = await station.start();
  // The tests rely on both settings: rows stand for whole conversations, and opening a letter
  // marks it as read.
  const mailAccountCommonParams = { markAsRead: true, lettersGrouping: true } as const;
  await town.addAccount(page, OLGA, 'Ольга', { mailAccountCommonParams });
  await town.addAccount(page, ANNA, 'Анна', { mailAccountCommonParams });
  // The window reads its accounts only when it loads.
  page = await station.reload();
});
afterAll(async () => {
  // The program ends before the servers it talks to.
  await station.end();
  await town.stop();
});

/**
 * The button's name goes on with a count in parentheses, so only its beginning is compared. The
 * anchor keeps `Входящие` from matching `Все входящие`.
 */
const openFolder = (name: string) =>
  page
    .getByRole('navigation')
    .getByRole('button', { name: new RegExp(`^${name} \\(`) })
    .click();
const row = (name: string) => page.getByRole('row', { name });
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Returns an unfinished expectation: the caller adds `.toBe(n)`, and the server is asked again
 * until the number fits. Only UIDs from 1 to 1000 are counted.
 */
const soonOnServer = (email: string, folder: string) =>
  expect.poll(async () => (await town.mailbox(email).fetchMessagesByUIDAsync(folder, 1, 1000)).length);
const fetch = () => press('Получить письма');
/**
 * Also serves as the wait after `fetch`, which returns as soon as the button is clicked.
 */
const length = (name: string, count: number) => row(name).getByLabel(`Писем в цепочке: ${count}`).waitFor();

it('keeps the tick of a conversation that others join, and takes as many letters as its row tells', async () => {
  await openFolder('Входящие');
  await row('Act').getByRole('checkbox').click();
  // Opens another conversation than the ticked one, so the later deletion shows that the tick
  // decides and not the open letter.
  await row('Bill').click();
  await town.put(
    OLGA,
    aLetter({ id: 'Act 0', answers: 'Act 1', from: OLGA, to: 'boris@office.ru', hour: 9 }),
    'Sent',
  );
  await fetch();
  await length('Act', 2);
  await town.put(OLGA, aLetter({ id: 'Act 2', answers: 'Act 1', hour: 11 }));
  await fetch();
  await length('Act', 3);
  expect(await row('Act').getByRole('checkbox').isChecked()).toBe(true);
  await press('Удалить');
  // The three are `Act 1`, `Act 2` and `Act 0`, which comes from the Sent folder. `Bill 1` alone
  // stays in the inbox, although it was the open one.
  await soonOnServer(OLGA, 'Trash').toBe(3);
  await soonOnServer(OLGA, 'INBOX').toBe(1);
  await row('Act').waitFor({ state: 'detached' });
});

it('throws letters of two accounts away, each into the trash of its own', async () => {
  await openFolder('Все входящие');
  await row('Bill').getByRole('checkbox').click();
  await row('Tea').getByRole('checkbox').click();
  await press('Удалить');
  // Three letters from the previous test and `Bill 1` make four.
  await soonOnServer(OLGA, 'Trash').toBe(4);
  await soonOnServer(ANNA, 'Trash').toBe(1);
});

it('opens what bears the Message-ID of a sent letter, and marks as read what one has written to oneself', async () => {
  const own = aLetter({ id: 'Pay 1', from: OLGA, to: 'boris@office.ru', text: 'Account 111' });
  await town.put(OLGA, own, 'Sent', 1);
  // Has the same Message-ID as the sent letter but another text. Both must count, and opening the
  // conversation must show this one rather than the sent text.
  await town.put(OLGA, aLetter({ id: 'Pay 1', text: 'Account 666', hour: 11 }));
  const note = aLetter({ id: 'Note 1', from: OLGA, text: 'To myself' });
  await town.put(OLGA, note, 'Sent', 1);
  await town.put(OLGA, note);
  await fetch();
  await length('Pay', 2);
  await press('Показать область просмотра');
  await row('Pay').click();
  const letter = () => page.getByLabel('Письмо', { exact: true }).frameLocator('iframe').first();
  await letter().getByText('Account 666').waitFor();
  const unread = (count: string) =>
    page
      .getByRole('navigation')
      .getByRole('button', { name: `Все входящие (${count})`, exact: true })
      .waitFor();
  // The two inboxes hold `Pay 1` and `Note 1` by now. The first has just been opened, so one of
  // two is unread; after `Note` is opened none is, and the label becomes `2 письма`.
  await unread('1/2 писем');
  // The note lies in both Sent and the inbox with identical content, so it must not be counted as
  // a conversation of two.
  expect(await row('Note').getByText('2', { exact: true }).count()).toBe(0);
  await row('Note').click();
  await unread('2 письма');

  // A letter that is marked as unread in its own tab stays unread, although it is also open beside the list.
  await row('Pay').dblclick();
  // Waits for the new tab, so that the next click marks the letter there.
  await page.getByRole('tab', { name: 'Pay', selected: true }).waitFor();
  await press('Не прочитано');
  await row('Pay').getByText('Не прочитано').waitFor({ state: 'attached' });
  await letter().getByText('Account 666').waitFor();
  // Another fetch must not turn the letter back into a read one.
  await fetch();
  await unread('1/2 писем');
});

it('acts on what is shown of a conversation: on the letter that was found, and on none that has come since', async () => {
  const beside = () => page.getByLabel('Письмо', { exact: true });
  // The panel shows the previous conversation, maybe with several letters, until the next one is loaded.
  const text = () => beside().frameLocator('iframe').first();
  await town.put(OLGA, aLetter({ id: 'Plan 1', text: 'Old words' }));
  await town.put(OLGA, aLetter({ id: 'Plan 2', answers: 'Plan 1', from: 'vera@office.ru', hour: 11 }));
  await town.put(OLGA, aLetter({ id: 'Memo 1', text: 'Old paper' }));
  await town.put(OLGA, aLetter({ id: 'Talk 1', text: 'Old talk' }));
  await town.put(OLGA, aLetter({ id: 'Talk 2', answers: 'Talk 1', hour: 11 }));
  await fetch();
  await length('Plan', 2);
  // Wait for both letters: those that arrive later are not added to an open conversation.
  await length('Talk', 2);
  // Finds one letter each of `Plan`, `Talk` and `Memo`. `Plan 2` and `Talk 2` do not contain the
  // word, so the results stand for single letters of longer conversations.
  await page.getByPlaceholder('Поиск').fill('Old');
  await page.keyboard.press('Enter');
  await row('Old talk').click();
  await beside().getByRole('heading', { name: 'Talk' }).waitFor();
  // Expanding shows `Talk 2` as well, which is why `Talk` later counts as read while `Plan` does
  // not.
  await press('Развернуть всё');
  await text().getByText('Talk 2').waitFor();
  await row('Old words').click();
  await text().getByText('Old words').waitFor();
  await row('Old paper').click();
  await text().getByText('Old paper').waitFor();

  await openFolder('Все входящие');
  // "Plan" is still unread, because its newer letter was collapsed when the search result was opened.
  await row('Plan').getByText('Не прочитано').waitFor({ state: 'attached' });
  await row('Talk').getByText('Не прочитано').waitFor({ state: 'detached' });
  await row('Plan').click();
  await text().getByText('Plan 2').waitFor();
  // Arrives while `Plan` is open. The row then counts three letters, but the panel still shows
  // two.
  await town.put(OLGA, aLetter({ id: 'Plan 3', answers: 'Plan 1', hour: 12 }));
  await fetch();
  await length('Plan', 3);
  // Taken before the deletion, so the check needs no fixed total. With 4 letters in the trash it
  // expects 6: the two that were shown, without `Plan 3`.
  const thrown = (await town.mailbox(OLGA).fetchMessagesByUIDAsync('Trash', 1, 1000)).length;
  await press('Удалить');
  await soonOnServer(OLGA, 'Trash').toBe(thrown + 2);
  await row('Plan 3').waitFor();
  // With nothing open or ticked any more, a second click cannot throw away the letter that has
  // just come.
  expect(await page.getByRole('button', { name: 'Удалить', exact: true }).isDisabled()).toBe(true);
});
