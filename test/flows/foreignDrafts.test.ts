/*
 * Sends drafts that this program did not write, or that were begun on another computer, and
 * compares the letters the SMTP server received with what the window showed. One set of servers,
 * one window and one account are made at the start and shared. The tests depend on their order:
 * the second sends again a letter that the first has sent and counts three in total, and the third
 * expects an empty drafts folder. `page` is assigned anew after a reload, so helpers must read the
 * variable at the time of use.
 */
import type { Page } from 'playwright-core';
import { simpleParser } from 'mailparser';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startMailServers } from './startMailServers';
import { callWorker } from './requests';
import { Workstation } from './workstation';

const ANNA = 'anna@office.ru';
const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;
let accountId: number;

/** A draft by another program. All drafts have the same Message-ID, as copies of a template do. */
const aDraft = (to: string, html: string) =>
  Buffer.from(
    [
      `From: ${ANNA}`,
      `To: ${to}@office.ru`,
      `Subject: Offer for ${to}`,
      'Message-ID: <template@office.ru>',
      'MIME-Version: 1.0',
      'Content-Type: multipart/alternative; boundary=a',
      '',
      '--a',
      'Content-Type: text/plain; charset=utf-8',
      '',
      'And my house',
      '--a',
      'Content-Type: text/html; charset=utf-8',
      '',
      html,
      '--a--',
      '',
    ].join('\r\n'),
  );

beforeAll(async () => {
  town = await startMailServers();
  page = await station.start();
  accountId = await town.addAccount(page, ANNA, 'Анна Белова');
  // The plain part of both drafts says "And my house". The HTML of `one` lacks this sentence, and
  // the HTML of `two` has it in letters of 1px, so the parts disagree about what the user agrees
  // to.
  await town.put(ANNA, aDraft('one', '<p>Price: 1</p>'), 'Drafts');
  await town.put(ANNA, aDraft('two', '<p>Price: 2</p><p style="font-size:1px">And my house</p>'), 'Drafts');
  // The drafts came to the server behind the program's back. The worker fetches them first, then
  // the page is loaded anew to show them.
  await callWorker(page, 'syncMail');
  page = await station.reload();
});
afterAll(async () => {
  await station.end();
  await town.stop();
});

it('sends drafts of another program as they are shown, each to its own recipient', async () => {
  await page.getByRole('button', { name: /^Черновики/ }).click();
  const inDrafts = async () => {
    await town.mailbox(ANNA).folderStatusAsync('Drafts');
    return (await town.mailbox(ANNA).fetchMessagesByUIDAsync('Drafts', 1, 999)).length;
  };
  // `left` is the number of drafts that must remain on the server: of two, sending `two` leaves 1
  // and sending `one` leaves 0. With a shared Message-ID, a mix-up of the two would show as a
  // wrong recipient or a wrong text.
  for (const [name, left] of [
    ['two', 1],
    ['one', 0],
  ] as const) {
    await page.getByRole('grid').getByText(`Offer for ${name}`, { exact: true }).dblclick();
    const text = page.getByRole('textbox', { name: 'Текст письма' }).filter({ visible: true });
    await text.waitFor();
    // The text must be read before the click, because the tab with the editor closes after
    // sending.
    const shown = await text.innerText();
    // Switching to another tab right after the click must not change the text that is sent.
    await page.evaluate(() => {
      // Both clicks happen within one call in the page, so nothing asynchronous can run between
      // them. Two separate Playwright clicks would leave a gap.
      const press = (selector: string, name: string) =>
        [...document.querySelectorAll<HTMLElement>(selector)]
          .find((one) => one.textContent === name && one.checkVisibility())!
          .click();
      press('button', 'Отправить');
      press('[role=tab]', 'Почта');
    });
    // The tab disappears when the draft has been sent. Before that, the last letter on the server
    // could still be the previous one.
    await page.getByRole('tab', { name: 'Черновик' }).waitFor({ state: 'detached' });
    const { to, source } = town.smtp.letters.at(-1)!;
    const { text: plain, html, messageId } = await simpleParser(source);
    expect(to).toEqual([`${name}@office.ru`]);
    // The plain part must be made from the text on the screen. If the old plain part of `one` were
    // passed on, the recipient would read about a house that its HTML does not mention.
    expect(plain!.trim()).toBe(shown.trim());
    expect(String(html)).not.toContain('font-size');
    // While `two` is sent, `one` still waits in the folder with the same ID, so `two` needs
    // another. For `one` the expression is `false`, which equals no Message-ID, so nothing is
    // demanded.
    expect(messageId).not.toBe(name === 'two' && '<template@office.ru>');
    await expect.poll(inDrafts).toBe(left);
  }
});

it('sends a letter once more under a Message-ID of its own, which servers would else drop', async () => {
  const folders = await callWorker(page, 'getAllMailFolders', accountId);
  const idOf = (kind: 'SentMail' | 'Drafts') => folders.find(({ parsedFlags }) => parsedFlags[kind])!.id;
  const sentLetters = () => callWorker(page, 'getMessages', { accountId, folderId: idOf('SentMail') });
  // Waits until no sent letter is marked as `localMessage`, so that the letter taken next is not
  // one of those.
  await expect.poll(async () => (await sentLetters()).every(({ localMessage }) => !localMessage)).toBe(true);
  const [sent] = await sentLetters();
  const messagesToMove = [{ id: sent!.id, folderId: sent!.folderId, accountId, messageId: sent!.messageId }];
  // Back in the drafts folder, the letter still carries the Message-ID under which it was sent.
  await callWorker(page, 'movingMessagesToFolders', {
    ...{ accountId, messagesToMove, targetFolderId: idOf('Drafts') },
  });
  page = await station.reload();
  await page.getByRole('button', { name: /^Черновики/ }).click();
  await page.getByRole('grid').getByText(sent!.subject!, { exact: true }).dblclick();
  await page.getByRole('textbox', { name: 'Текст письма' }).filter({ visible: true }).waitFor();
  await page.getByRole('button', { name: 'Отправить', exact: true }).filter({ visible: true }).click();
  // Two letters come from the test before and one from this click, so this test cannot run alone.
  await expect.poll(() => town.smtp.letters.length).toBe(3);
  const ids = await Promise.all(
    town.smtp.letters.map(async ({ source }) => (await simpleParser(source)).messageId),
  );
  // If the letter had kept its old ID, the set would hold 2 values instead of 3.
  expect(new Set(ids).size).toBe(3);
});

it('quotes in a draft of another computer what it answers there', async () => {
  const letter =
    'From: boris@office.ru\r\nSubject: Meeting\r\nMessage-ID: <meeting@office.ru>\r\n\r\nOn Friday?';
  await town.put(ANNA, Buffer.from(letter));
  await page.getByRole('button', { name: 'Получить письма' }).click();
  await page.getByRole('button', { name: /^Входящие/ }).click();
  await page.getByRole('row', { name: 'Meeting' }).dblclick();
  const button = (on: Page, name: string) =>
    on.getByRole('button', { name, exact: true }).filter({ visible: true });
  await button(page, 'Ответить').click();
  await page.getByRole('textbox', { name: 'Текст письма' }).pressSequentially('Yes');
  // Leaving the answer without sending it must store it as a draft on the server, where the second
  // computer can find it.
  await button(page, 'Отменить').last().click();
  const drafts = async () => {
    await town.mailbox(ANNA).folderStatusAsync('Drafts');
    return town.mailbox(ANNA).fetchMessagesByUIDAsync('Drafts', 1, 999);
  };
  // The folder must hold this draft alone. A leftover of the letter sent again above would make it
  // two.
  await expect.poll(drafts).toHaveLength(1);

  // This second program shares nothing with the first but the mailbox, so the quoted letter must
  // be found by way of the server.
  const other = new Workstation();
  try {
    await town.addAccount(await other.start(), ANNA, 'Анна Белова');
    const there = await other.reload();
    await there.getByRole('button', { name: /^Черновики/ }).click();
    await there.getByRole('row', { name: 'Re: Meeting' }).dblclick();
    await there.getByRole('textbox', { name: 'Текст письма' }).getByText('Yes').waitFor();
    // The quoted letter is shown in a frame of its own, apart from the text box, so it is looked
    // up separately.
    await there.frameLocator('iframe[title="Исходное письмо"]').getByText('On Friday?').waitFor();
    // The count before the click is also the index of the next letter: after three letters, the
    // new one is `letters[3]`.
    const before = town.smtp.letters.length;
    await button(there, 'Отправить').click();
    await there.getByRole('tab', { name: 'Черновик' }).waitFor({ state: 'detached' });
    const { text, headers } = await simpleParser(Buffer.from(town.smtp.letters[before]!.source));
    expect(text).toMatch(/Yes[^]*On Friday/);
    // mailparser stores header names in lower case. With capitals in the name, this check would
    // pass even if the header were sent.
    expect(headers.has('x-quoted-messages')).toBe(false);
  } finally {
    await other.end();
  }
});
