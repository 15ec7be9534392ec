/*
 * Checks where the copies of letters and drafts end up when servers are slow, refuse, fall silent
 * or add headers, and when the sending process dies. A typical test makes an account with
 * `aSender`, saves or sends through the backend functions, disturbs one step, synchronises, and
 * compares what `inFolder` finds on the server (`onServer`) with the rows of the database
 * (`stored`). Disturbances are mostly spies on `IMAPSession.prototype`, which act on sessions that
 * the code under test opens itself, so a lasting one must be restored before the sync that is to
 * succeed. All tests share one `dataBase`, hence the different address in each. Uploads may go on
 * after a call has returned, so `waitForCopyUploads` comes before checks that depend on them.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { MailError } from '../../../../platform/mail/connection/MailError';
import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { closeScripted, neverGiveUp, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { buildBundle } from '../../../../test/buildBundle';
import type { MailMessage } from '../../../types/mailMessage';
import type { CommonPushes } from '../../../types/messages';
import { pageFunctions } from '../../backendDriver/functions/page';
import { sendingFunctions } from '../../backendDriver/functions/sending';
import * as workerMessages from '../../channel/workerMessages';
import { dataBase } from '../../singletons';
import { deleteMessageFromBasket } from '../letters/deleteMessage';
import { movingMessagesToFolders } from '../letters/moveMessages';
import { finishActionsOfAccount } from '../server/runLetterAction';
import { serverFolder } from '../server/serverFolders';
import { withSessions } from '../server/ServerSessions';
import { fetchAndSaveImapMessages } from '../sync/saving/fetchAndSave';
import { synchronizeAllMailAccounts } from '../sync/synchronizeAllMailAccounts';
import { AutomaticSender } from './AutomaticSender';
import { waitForCopyUploads } from './saveSentCopy';
import { retries } from './retrySentCopy';
import { reportInterruptedSends } from './reportInterruptedSends';
import { aLetter, changeAccount, inFolder, order, saveDraft, send, useSenders } from './senders.fixture';

const { server, service, aSender } = useSenders();
afterAll(closeScripted);

describe('a service that files sent letters by itself', () => {
  // `UID` and `localMessage` show the state of a row here and in later tests: a letter linked to
  // its copy on the server has that UID and `localMessage` 0, one that exists on this device alone
  // has UID 0 and `localMessage` 1.
  it.each([
    ['keeps one copy, with what only the sender knows', 0, { UID: 1, localMessage: 0 }],
    ['keeps none when letters are to stay on this device alone', 1, { UID: 0, localMessage: 1 }],
  ])('%s', async (_, eraseMailFromServer, place) => {
    const anna = await aSender(`filed${eraseMailFromServer}@x`);
    changeAccount(anna.accountId, { eraseMailFromServer });
    // The added header makes the filed copy 14 bytes longer than the letter sent, so
    // `adoptServerCopy` sees different sizes and has to store the service's version.
    const filed = (source: Buffer) => Buffer.concat([Buffer.from('X-Filed: yes\r\n'), source]);
    service.deliver = async ({ source }) => {
      const { uid } = await anna.session.appendMessageAsync('Sent', { content: filed(source) }, 1);
      // A sync may find the copy before the SMTP server has answered.
      if (!eraseMailFromServer)
        await fetchAndSaveImapMessages(anna.session, serverFolder(anna.sent)!, [{ uid, flags: 1 }]);
    };
    // So many recipients that the header is longer than the first piece that is fetched.
    const To = Array.from({ length: 200 }, (_, i) => `"Иванов Иван Иванович ${i}" <ivan${i}@x>`);
    const message = aLetter(anna, { To, Bcc: ['secret@x'] });
    // The draft is saved first so that sending also has an earlier version to remove, which the
    // last check looks at.
    const { data } = await saveDraft(message);
    await send(order({ ...message, id: data!.msgId! }));
    const { onServer, stored } = await inFolder(anna, 'Sent');
    // One row, although a sync may have stored the service's copy as a second one. Its Bcc can
    // only come from the letter stored here, as `buildMessage` leaves the Bcc recipients out of
    // what is sent.
    expect(stored).toMatchObject([{ ...place, bcc: 'secret@x', htmlBody: '<p>Текст</p>' }]);
    const source = await dataBase.getSourceMessage(stored[0]!.id);
    expect(String(source)).toMatch(/^X-Filed/);
    // The server's copy must be the very text stored here. If letters are not to stay on the
    // server, the copy is removed there, but its added header has been taken over before.
    expect(onServer.map(String)).toEqual(eraseMailFromServer ? [] : [String(source)]);
    expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
  });
});

it('waits a moment for the copy of a service that is slow to file it, and has one then', async () => {
  const anna = await aSender('late@x');
  await sendingFunctions.sendMessage(order(aLetter(anna)));
  await waitForCopyUploads();
  // Makes the delay longer than the steps of this test can take.
  dataBase.run('UPDATE UnfiledPreview SET notBefore = notBefore + 3e6');
  // The times are in milliseconds, so the letter is now due about 50 minutes from now. This sync
  // must neither upload it nor give it up.
  await synchronizeAllMailAccounts(true);
  const here = { onServer: [], stored: [{ localMessage: 1, UID: 0 }] };
  expect(await inFolder(anna, 'Sent')).toMatchObject(here);
  const { source } = service.smtp.letters.at(-1)!;
  // The service files its copy late, exactly as the SMTP server received it.
  await anna.session.appendMessageAsync('Sent', { content: source }, 1);
  await synchronizeAllMailAccounts(true);
  // The copy is there, but the letter is not due yet, so the row is still unlinked.
  expect(await inFolder(anna, 'Sent')).toMatchObject({ ...here, onServer: [source] });
  // As if the clock had been a day ahead when the letter was sent.
  dataBase.run('UPDATE UnfiledPreview SET notBefore = notBefore + 864e5');
  // `notBefore` now lies more than a day ahead. Such a time can only come from a clock that was
  // wrong, and waiting for it would leave the letter unfiled for a day, so this sync links it at
  // once.
  await synchronizeAllMailAccounts(true);
  // Still one letter on the server: the late copy was adopted, and no second one uploaded.
  const filed = { onServer: [source], stored: [{ localMessage: 0, UID: 1 }] };
  expect(await inFolder(anna, 'Sent')).toMatchObject(filed);
});

it('fetches new mail although the server breaks off each time at the copy of a letter', async () => {
  const anna = await aSender('breaks@x');
  for (let letter = 0; letter < 3; letter++) await sendingFunctions.sendMessage(order(aLetter(anna)));
  await waitForCopyUploads();
  dataBase.run('UPDATE UnfiledPreview SET notBefore = 0');
  await anna.session.appendMessageAsync('INBOX', { content: Buffer.from('Subject: new\r\n\r\nx\r\n') }, 0);
  // A `function` rather than an arrow, because the mock needs the session it is called on as
  // `this`.
  const append = vi.spyOn(IMAPSession.prototype, 'appendMessageAsync').mockImplementation(async function (
    this: IMAPSession,
  ) {
    // Really closes the connection. With a rejection alone, the session would still work for the
    // commands that follow, and fetching new mail would prove nothing.
    await this.disconnectAsync();
    throw new MailError('connection', 'Нет связи');
  });
  await synchronizeAllMailAccounts(true);
  append.mockRestore();
  // New mail must arrive in the same run in which the uploads fail.
  expect((await inFolder(anna, 'INBOX')).stored).toMatchObject([{ subject: 'new' }]);
  await synchronizeAllMailAccounts(true);
  // None of the three letters was dropped or uploaded twice after the failed run.
  expect((await inFolder(anna, 'Sent')).onServer).toHaveLength(3);
});

/**
 * Taken when the module loads, before a test puts a spy in its place. Calls through this constant
 * reach the server even while uploads are held, and do not use up a mock that works once.
 */
const append = IMAPSession.prototype.appendMessageAsync;

/**
 * The server does not respond to the next upload, before or after it has stored the letter. Returns a function that ends this.
 */
function holdUpload(when: 'before' | 'after'): () => Promise<void> {
  // The executor of a promise runs at once, so `letGo` is assigned before anything can call it.
  let letGo!: () => void;
  const isFree = new Promise<void>((resolve) => (letGo = resolve));
  // Holds one upload. Later ones go through to the real method, although the spy is still in
  // place.
  const upload = vi.spyOn(IMAPSession.prototype, 'appendMessageAsync').mockImplementationOnce(async function (
    this: IMAPSession,
    ...letter
  ) {
    // With "before", the server has no letter until `letGo` is called, and the second wait below
    // ends at once. With "after", the server has the letter, but the program does not hear of it.
    if (when === 'before') await isFree;
    const place = await append.apply(this, letter);
    await isFree;
    return place;
  });
  // The order matters: waiting for the uploads before `letGo` would never end, and the spy stays
  // until the held upload is through.
  return async () => {
    letGo();
    await waitForCopyUploads();
    upload.mockRestore();
  };
}

it('fetches new mail while the server takes its time for the copy of a letter', async () => {
  const anna = await aSender('slow@x');
  await sendingFunctions.sendMessage(order(aLetter(anna)));
  await waitForCopyUploads();
  dataBase.run('UPDATE UnfiledPreview SET notBefore = 0');
  // Set up after the letter was sent, so that it catches the upload which the next sync begins.
  const end = holdUpload('before');
  for (const count of [1, 2]) {
    const content = Buffer.from(`Subject: ${count}\r\n\r\nx\r\n`);
    // Puts new mail on the server past the spy. A call of the session's own method would be held
    // instead of the copy of the letter.
    await append.call(anna.session, 'INBOX', { content }, 0);
    await synchronizeAllMailAccounts(true);
    // Fetched while the upload is still held, in the second run too: one letter, then two.
    expect((await inFolder(anna, 'INBOX')).stored).toHaveLength(count);
  }
  await end();
  await synchronizeAllMailAccounts(false);
  // `toMatchObject` compares the lengths of arrays, so `[{}]` stands for exactly one letter with
  // any content.
  const filed = { onServer: [{}], stored: [{ localMessage: 0, UID: 1 }] };
  expect(await inFolder(anna, 'Sent')).toMatchObject(filed);
});

it('looks for the copy of a letter again with the next run when the connection breaks meanwhile', async () => {
  const anna = await aSender('again@x');
  const broken = new MailError('connection', 'Нет связи');
  // Each search for the copy fails, so the program cannot know whether the service has filed one.
  // Uploading without that knowledge could leave two copies.
  const find = vi.spyOn(IMAPSession.prototype, 'findMessagesAsync').mockRejectedValue(broken);
  await sendingFunctions.sendMessage(order(aLetter(anna)));
  await waitForCopyUploads();
  const due = () => dataBase.getUnfiledMessages(anna.accountId);
  // The letter stays on the list of unfiled ones, and is still there after another failed run. If
  // a failure took it off, no later sync would look for its copy.
  expect(due()).toHaveLength(1);
  await synchronizeAllMailAccounts(true);
  expect(due()).toHaveLength(1);
  find.mockRestore();
});

it('files other letters although the connection breaks each time that one of them is looked for', async () => {
  const anna = await aSender('others@x');
  const letters = [aLetter(anna), aLetter(anna), aLetter(anna)];
  for (const letter of letters) await sendingFunctions.sendMessage(order(letter));
  await waitForCopyUploads();
  dataBase.run('UPDATE UnfiledPreview SET notBefore = 0');
  // Kept before the spy replaces it, since the mock passes on the searches for the other letters.
  const { findMessagesAsync } = IMAPSession.prototype;
  const find = vi.spyOn(IMAPSession.prototype, 'findMessagesAsync').mockImplementation(async function (
    this: IMAPSession,
    ...wanted
  ) {
    // The second argument is the Message-ID, as in the call in `adoptServerCopy`. Just the first
    // of the three letters breaks the connection.
    if (wanted[1] !== letters[0]!.Message_ID) return findMessagesAsync.apply(this, wanted);
    await this.disconnectAsync();
    throw new MailError('connection', 'Нет связи');
  });
  for (const _ of [1, 2]) await synchronizeAllMailAccounts(true);
  find.mockRestore();
  // Two of three: the letter whose search breaks must not stand in the way of the others in run
  // after run, and is itself not uploaded without a search.
  expect((await inFolder(anna, 'Sent')).onServer).toHaveLength(2);
});

// The two commands stand for two states: at the first the server cannot have the draft yet, at the
// second it might. Either way one copy must result.
it.each([
  ['before the server is given it', 'folderStatusAsync'],
  ['while the server takes it', 'appendMessageAsync'],
] as const)(
  'puts a draft on its server with the next run when the connection breaks %s',
  async (_, command) => {
    const anna = await aSender(`${command}@x`);
    const broken = new MailError('connection', 'Нет связи');
    // Fails once, so the next sync finds the real method again without restoring the spy.
    vi.spyOn(IMAPSession.prototype, command).mockRejectedValueOnce(broken);
    await saveDraft(aLetter(anna));
    await waitForCopyUploads();
    await synchronizeAllMailAccounts(true);
    const filed = { onServer: [{}], stored: [{ localMessage: 0, UID: 1 }] };
    expect(await inFolder(anna, 'Drafts')).toMatchObject(filed);
  },
);

it('leaves what others have put into the Sent folder meanwhile to the next synchronisation', async () => {
  const anna = await aSender('since@x');
  await send(order(aLetter(anna)));
  const content = Buffer.from('Message-ID: <other@x>\r\n\r\nx\r\n');
  await anna.session.appendMessageAsync('Sent', { content }, 1);
  await send(order(aLetter(anna)));
  await synchronizeAllMailAccounts(true);
  // The two sent letters have the UIDs 1 and 3, and the foreign letter between them has 2. If
  // filing the second sent letter made the folder count as synchronised up to 3, letter 2 would
  // never be fetched.
  expect((await inFolder(anna, 'Sent')).stored.map(({ UID }) => UID).sort()).toEqual([1, 2, 3]);
});

it('keeps a sent letter beside one of the same draft that was sent from another computer', async () => {
  const anna = await aSender('twice@x');
  const message = aLetter(anna);
  // The same Message-ID with another date. `adoptServerCopy` compares the seconds of both dates
  // and skips this letter; by the Message-ID alone it would link the new letter to a foreign text.
  const header = `Message-ID: <${message.Message_ID}>\r\nDate: Fri, 1 Jan 2021 10:00:00 +0000\r\n`;
  const other = Buffer.from(`${header}\r\nother\r\n`);
  await anna.session.appendMessageAsync('Sent', { content: other }, 1);
  await send(order(message));
  const { onServer, stored } = await inFolder(anna, 'Sent');
  // The foreign letter is untouched, and the own copy was uploaded after it.
  expect(onServer).toEqual([other, await dataBase.getSourceMessage(stored[0]!.id)]);
});

describe('a letter that has gone out counts as sent', () => {
  it('without a folder for its copy', async () => {
    const anna = await aSender('nowhere@x');
    // Without its flags the folder no longer counts as the Sent folder, so there is no place for
    // the copy.
    dataBase.run('UPDATE Folder SET flags = 0 WHERE id = ?', anna.sent);
    const message = aLetter(anna);
    const { data } = await saveDraft(message);
    const { errorMsgs } = await send(order({ ...message, id: data!.msgId! }));
    expect(errorMsgs).toMatchObject([{ title: /Письмо было отправлено без сохранения/, sent: true }]);
    // The draft goes even without a stored copy. If it stayed, the user could take the letter for
    // unsent and send it again.
    expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
  });

  it('when there is no room for its copy: that is stored later as it has gone out, and nobody sends it again', async () => {
    const anna = await aSender('full@x');
    const path = join(mkdtempSync(join(tmpdir(), 'copies-')), 'large.bin');
    writeFileSync(path, Buffer.alloc(1_500_000, 'PDF'));
    const message = aLetter(anna);
    const { data } = await saveDraft(message);
    const id = data!.msgId!;
    // Shortens the pause between attempts to store the copy, so that several fit into the time for
    // which `expect.poll` waits.
    retries.gapMs = 300;
    const full = new Error('database or disk is full');
    // Storing fails until the spy is restored, while the SMTP server still accepts the letter.
    const save = vi.spyOn(dataBase, 'messageSave').mockRejectedValue(full);
    const sending = order({ ...message, id }, { attaches: [{ name: 'large.bin', path }] });
    const { errorMsgs } = await send(sending);
    expect(errorMsgs).toMatchObject([
      { title: 'Письмо отправлено. Не удалось сохранить сообщение', sent: true },
    ]);
    // The attachment shrinks from 1,500,000 bytes to 13 after the letter has gone out. A copy
    // built anew from the path would contain the new content, so the retry has to use the letter
    // as sent.
    writeFileSync(path, 'changed since');
    const tell = vi.spyOn(workerMessages, 'sendMessageToRenderer');
    // Asks about another letter. The one still waiting for its copy must not be reported as
    // interrupted on that occasion.
    await sendingFunctions.completeInterruptedSend(aLetter(anna));
    expect(tell).not.toHaveBeenCalledWith('routeErrors', expect.anything());
    tell.mockRestore();
    // The letter counts as being sent until its copy is stored, which keeps it from being sent a
    // second time.
    expect(await sendingFunctions.isBeingSent(id)).toEqual({ result: true });
    // More than two calls mean that it is tried again after a retry has failed, too.
    await expect.poll(() => save.mock.calls.length).toBeGreaterThan(2);
    // Until the copy is stored, the draft is the one version in the database, so it must not be
    // removed earlier.
    expect((await inFolder(anna, 'Drafts')).stored).toHaveLength(1);
    save.mockRestore();
    await expect.poll(() => sendingFunctions.isBeingSent(id)).toEqual({ result: false });
    expect(dataBase.takeInterruptedSends(true)).toEqual([]);
    expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
    const sent = await inFolder(anna, 'Sent');
    const source = String(service.smtp.letters.at(-1)!.source);
    // Compares inside `map`, so that a failure prints `false` and not two texts of over a million
    // characters. The result also shows that there is exactly one copy.
    expect(sent.onServer.map((copy) => String(copy) === source)).toEqual([true]);
    expect(dataBase.getAttachesInfo(sent.stored[0]!.id)).toMatchObject([{ size: 1_500_000 }]);
  });

  it('when the server of its copy cannot be reached: that gets it with the next synchronisation', async () => {
    const anna = await aSender('cut@x');
    const message = aLetter(anna);
    const { data } = await saveDraft(message);
    const { imapPort } = dataBase.getMailAccount(anna.accountId);
    // Cuts off the IMAP server alone: the letter still goes out by SMTP, and its copy stays on
    // this device.
    changeAccount(anna.accountId, { imapPort: 1 });
    const { errorMsgs } = await send(order({ ...message, id: data!.msgId! }));
    const title = 'Письмо отправлено. Не удалось сохранить на сервере: Ошибка соединения';
    expect(errorMsgs).toMatchObject([{ title, sent: true }]);
    expect((await inFolder(anna, 'Sent')).stored).toMatchObject([{ localMessage: 1, UID: 0 }]);
    changeAccount(anna.accountId, { imapPort });
    // The value is `fastSync`: a fast run is followed by a full one, which must not add a second
    // copy or bring the draft back.
    for (const fastSync of [true, false]) await synchronizeAllMailAccounts(fastSync);
    const filed = { onServer: [{}], stored: [{ localMessage: 0, UID: 1 }] };
    expect(await inFolder(anna, 'Sent')).toMatchObject(filed);
    expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
  });
});

it('files a sent letter among the drafts that was put there while its own drafts were being removed', async () => {
  const anna = await aSender('back@x');
  const message = aLetter(anna);
  const { data } = await saveDraft(message);
  const { deleteManyAsync } = IMAPSession.prototype;
  const remove = vi.spyOn(IMAPSession.prototype, 'deleteManyAsync');
  // Moves the sent letter into Drafts right before the real deletion of the drafts runs. It has
  // the same Message-ID as the draft being deleted, so a deletion that went by this id would take
  // the sent letter along.
  remove.mockImplementationOnce(async function (this: IMAPSession, ...letters) {
    const messagesToMove = (await inFolder(anna, 'Sent')).stored.map(({ id, messageId }) => ({
      ...{ id, messageId, accountId: anna.accountId, folderId: anna.sent },
    }));
    const { accountId, folders } = anna;
    await movingMessagesToFolders({ accountId, messagesToMove, targetFolderId: folders.Drafts });
    return deleteManyAsync.apply(this, letters);
  });
  await send(order({ ...message, id: data!.msgId! }));
  remove.mockRestore();
  expect(await inFolder(anna, 'Sent')).toEqual({ onServer: [], stored: [] });
  const { source } = service.smtp.letters.at(-1)!;
  // The letter from the SMTP server is the only one left: the draft is gone, the moved letter is
  // not.
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [source], stored: [{ localMessage: 0 }] });
});

it('sends automatic letters although the draft of a sent one could not be removed', async () => {
  const anna = await aSender('stuck@x');
  const message = aLetter(anna);
  const { data } = await saveDraft(message);
  // The removal of the draft fails after the letter has gone out, so this must not turn into a
  // failure of sending.
  vi.spyOn(dataBase, 'replaceDraft').mockRejectedValueOnce(new Error('database or disk is full'));
  const tell = vi.spyOn(workerMessages, 'sendMessageToRenderer');
  await sendingFunctions.sendMessage(order({ ...message, id: data!.msgId! }));
  await waitForCopyUploads();
  const title = 'Письмо отправлено. Не удалось удалить его черновик';
  const told = expect.objectContaining({ errorMsgs: [expect.objectContaining({ title })] }) as object;
  // The error reaches the window as a push, because it comes up after the sending itself is done.
  expect(tell).toHaveBeenCalledWith('autoSyncMail', told);
  tell.mockRestore();
  const account = dataBase.getMailAccount(anna.accountId);
  const letter = { account, message: aLetter(anna), attaches: [] };
  // A new `AutomaticSender` knows of no unreachable account. The draft left over from the other
  // letter must not count as an obstacle for this one.
  expect(await new AutomaticSender().send(letter)).toMatchObject({ status: true });
  await synchronizeAllMailAccounts(true);
  expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
});

it('keeps a draft whose letter another computer has sent until that one takes it from the server', async () => {
  const anna = await aSender('computers@x');
  const message = aLetter(anna, { Bcc: ['vera@x'] });
  const { data: first } = await saveDraft(message);
  const [draft] = (await inFolder(anna, 'Drafts')).onServer;
  // The other computer may have sent another version of the draft.
  const later = new Date(Date.now() + 60_000).toUTCString();
  // Turns the draft into a letter with the same Message-ID and a date one minute later, so the two
  // differ in more than the folder.
  const content = Buffer.from(String(draft).replace(/^Date: .*$/m, `Date: ${later}`));
  await anna.session.appendMessageAsync('Sent', { content }, 1);
  for (const fastSync of [true, false, false]) await synchronizeAllMailAccounts(fastSync);
  expect((await inFolder(anna, 'Sent')).stored).toHaveLength(1);
  // The draft stays in both places: its text may differ from what was sent, and the only evidence
  // is the shared Message-ID.
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [draft], stored: [{}] });
  // Now the other computer removes its draft. The row here has to follow.
  await anna.session.deleteMessageAsync('Drafts', 1);
  for (const fastSync of [true, false]) await synchronizeAllMailAccounts(fastSync);
  expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
  // This draft gets a new Message-ID, because servers drop a second letter with the same one.
  const { data } = await saveDraft({ ...message, id: first!.msgId!, content: 'Дополнение' });
  // `storeDraft` finds the sent letter under the old Message-ID, so `isAlone` is false and
  // `buildMessage` makes a new id.
  expect(data!.messageId).not.toBe(message.Message_ID);
});

it('leaves signed drafts of other programs alone when their letters have gone out', async () => {
  const anna = await aSender('others-signed@x');
  await send(order(aLetter(anna, { Message_ID: 'x@x' }), { sign: true }));
  // Gives the signed letter an id that this program has never used, so it looks like one from
  // elsewhere. The same text then lies in both folders.
  const source = String(service.smtp.letters.at(-1)!.source).replace('<x@x>', '<other@x>');
  for (const folder of ['Drafts', 'Sent'])
    await anna.session.appendMessageAsync(folder, { content: Buffer.from(source) }, 1);
  for (const fastSync of [true, false, false]) await synchronizeAllMailAccounts(fastSync);
  // Neither the shared id nor the signature may lead to the removal of a draft that this program
  // has not written.
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [{}], stored: [{}] });
});

it('keeps and sends one letter after another beside a mail server that says nothing', async () => {
  const anna = await aSender('silent@x');
  const { imapPort } = dataBase.getMailAccount(anna.accountId);
  // The server keeps a reference to this object. Changing it later changes the answers without a
  // new connection.
  const script: Record<string, string> = {};
  const { server: silent, heard } = await serveScript('imap', script);
  changeAccount(anna.accountId, { imapPort: silent.port });
  neverGiveUp();
  // The server stops responding while the program is connected.
  await withSessions(async (sessions) => (await sessions.of(anna.accountId)).loginIfNeededAsync());
  Object.assign(script, { LOGIN: 'SILENCE', NOOP: 'SILENCE' });
  const message = aLetter(anna);
  const versions = () => dataBase.getDrafts({ id: 0, messageId: message.Message_ID! });
  const sent = async (letter: MailMessage) => {
    const { result } = await sendingFunctions.sendMessage(order(letter));
    expect(result).toMatchObject({ data: { status: true } });
  };
  const logins = () => heard.filter((line) => line.includes('LOGIN'));
  await sent(aLetter(anna));
  // The one login is from before the silence. Sending returned although the copy could not be
  // filed, and opened no second connection for it.
  expect(logins(), 'the silent connection is not given up yet').toHaveLength(1);
  const { data: first } = await saveDraft(message);
  const { data } = await saveDraft({ ...message, id: first!.msgId! });
  // The earlier version is removed on this device without waiting for the server.
  expect(versions()).toEqual([data!.msgId]);
  await sent({ ...message, id: data!.msgId! });
  // Polls, because `sendMessage` may return before the draft is removed.
  await expect.poll(versions).toEqual([]);
  // Ends the connections on which uploads are waiting. Otherwise the next line would wait for a
  // server that never answers.
  closeScripted();
  await waitForCopyUploads();
  changeAccount(anna.accountId, { imapPort });
  await synchronizeAllMailAccounts(true);
  expect((await inFolder(anna, 'Sent')).onServer).toHaveLength(2);
  expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
});

it('files letters of a POP3 account on this device', async () => {
  const anna = await aSender('pop@x');
  // POP3 has no folders on the server, so nothing here may use IMAP. An attempt would fail at this
  // port and show up in the result.
  changeAccount(anna.accountId, { incomeProtocol: 'pop', imapPort: 1 });
  const message = aLetter(anna);
  const { data } = await saveDraft(message);
  const sending = await send(order({ ...message, id: data!.msgId! }));
  expect(sending.data).toMatchObject({
    status: true,
    profileChanges: { folderChanges: [{ folderId: anna.folders.Drafts }, { folderId: anna.sent }] },
  });
  const source = String(service.smtp.letters.at(-1)!.source);
  const [copy] = (await inFolder(anna, 'Sent')).stored;
  // The copy has to be the text that went out, not a letter built a second time.
  expect(String(await dataBase.getSourceMessage(copy!.id))).toBe(source);
  expect((await inFolder(anna, 'Drafts')).stored).toEqual([]);
});

it('keeps a draft without a connection, in one version, and gives it to the server with the next one', async () => {
  const anna = await aSender('offline@x');
  // In a header, a comma separates addresses. The last check expects the name without it, as one
  // recipient.
  const message = aLetter(anna, { To: ['Иванов, Иван <boris@x>'] });
  const first = await saveDraft(message);
  const { imapPort } = dataBase.getMailAccount(anna.accountId);
  changeAccount(anna.accountId, { imapPort: 1 });
  let id = first.data!.msgId!;
  // Each save returns a new id, and the next one replaces that version. With a stale id the list
  // could grow to several drafts.
  for (const content of ['1', '2', '3']) {
    const { data, errorMsgs } = await saveDraft({ ...message, id, content });
    expect(errorMsgs).toMatchObject([{ title: 'Не удалось сохранить на сервере. Ошибка соединения' }]);
    id = data!.msgId!;
  }
  // The server still has the first version, but the user must not see it.
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [{}], stored: [{ htmlBody: '3' }] });
  const drafts = serverFolder(anna.folders.Drafts)!;
  await anna.session.folderStatusAsync(drafts.name);
  // Does what a sync would do with the old version, which is still on the server with UID 1. It
  // must not come back as a row beside version 3.
  await fetchAndSaveImapMessages(anna.session, drafts, [{ uid: 1, flags: 0 }]);
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [{}], stored: [{ htmlBody: '3' }] });
  changeAccount(anna.accountId, { imapPort });
  await synchronizeAllMailAccounts(true);
  // One letter on both sides: the sync has uploaded version 3 and removed the first one from the
  // server.
  const filed = { onServer: [{}], stored: [{ htmlBody: '3', localMessage: 0 }] };
  expect(await inFolder(anna, 'Drafts')).toMatchObject(filed);
  await saveDraft({ ...message, id, content: '4' });
  expect(await inFolder(anna, 'Drafts')).toMatchObject({
    onServer: [{}],
    stored: [{ htmlBody: '4', to: 'Иванов Иван <boris@x>' }],
  });
});

it('lists a draft once while its server takes its time for the earlier version', async () => {
  const anna = await aSender('takes-time@x');
  await synchronizeAllMailAccounts(true);
  // The server has the first version but does not confirm it, so `saveDraft` returns after
  // `PATIENCE_MS` and the upload goes on. The upload of the second version waits behind it, as
  // `replaceEarlier` handles one letter in sequence.
  const end = holdUpload('after');
  const message = aLetter(anna);
  const { data } = await saveDraft(message);
  await saveDraft({ ...message, id: data!.msgId!, content: 'Новое' });
  const drafts = serverFolder(anna.folders.Drafts)!;
  await anna.session.folderStatusAsync(drafts.name);
  await fetchAndSaveImapMessages(anna.session, drafts, [{ uid: 1, flags: 0 }]);
  // Read before the upload is let go but checked after it, so that a failed check does not leave
  // the upload held.
  const meanwhile = await inFolder(anna, 'Drafts');
  await end();
  expect(meanwhile).toMatchObject({ onServer: [{}], stored: [{ htmlBody: 'Новое' }] });
  const { onServer, stored } = await inFolder(anna, 'Drafts');
  expect(stored).toMatchObject([{ htmlBody: 'Новое', localMessage: 0 }]);
  expect(onServer).toEqual([await dataBase.getSourceMessage(stored[0]!.id)]);
});

it('takes no earlier version of a draft, which is as long, for one whose upload was cut off', async () => {
  const anna = await aSender('as-long@x');
  await synchronizeAllMailAccounts(true);
  // Both texts have the same length, so the two versions can agree in size as well as in
  // Message-ID. Only the content tells which one the server has.
  const message = aLetter(anna, { content: '1000 рублей' });
  const { data } = await saveDraft(message);
  const broken = new MailError('connection', 'Нет связи');
  // Without the deletion failing too, the old version would be gone and there would be nothing to
  // confuse.
  const cuts = (['appendMessageAsync', 'deleteManyAsync'] as const).map((command) =>
    vi.spyOn(IMAPSession.prototype, command).mockRejectedValue(broken),
  );
  await saveDraft({ ...message, id: data!.msgId!, content: '9000 рублей' });
  cuts.forEach((cut) => cut.mockRestore());
  for (const _ of [1, 2]) await synchronizeAllMailAccounts(false);
  expect((await inFolder(anna, 'Drafts')).stored).toMatchObject([{ htmlBody: '9000 рублей' }]);
});

it('brings back no version of a deleted draft that its server has got without saying so', async () => {
  const anna = await aSender('deleted@x');
  await synchronizeAllMailAccounts(true);
  const cut = vi.spyOn(IMAPSession.prototype, 'appendMessageAsync').mockImplementationOnce(async function (
    this: IMAPSession,
    ...letter
  ) {
    // The letter is stored first, then the answer gets lost: the server has a version that the
    // program takes for not uploaded.
    await append.apply(this, letter);
    throw new MailError('connection', 'Нет связи');
  });
  const message = aLetter(anna);
  const first = await saveDraft(message);
  cut.mockRestore();
  const { accountId, folders } = anna;
  const { imapPort } = dataBase.getMailAccount(accountId);
  changeAccount(accountId, { imapPort: 1 });
  const { data } = await saveDraft({ ...message, id: first.data!.msgId!, content: 'Новое' });
  const messagesToRemove = [{ id: data!.msgId!, accountId, folderId: folders.Drafts, messageId: null }];
  await deleteMessageFromBasket({ accountId, folderId: folders.Drafts, messagesToRemove });
  // Deleting offline removes the newer version here, while the unconfirmed first one is still on
  // the server.
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [{}], stored: [] });
  changeAccount(accountId, { imapPort });
  for (const fastSync of [true, false]) await synchronizeAllMailAccounts(fastSync);
  // The sync has to delete that version there instead of fetching it as a new letter.
  expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
});

it.each([
  ['saved again', (letter: MailMessage) => saveDraft(letter), [{ htmlBody: 'Новое' }]],
  ['sent', (letter: MailMessage) => send(order(letter)), []],
])(
  'takes old versions from a server that has numbered them anew since, once they are %s',
  async (what, replace, stored) => {
    // The lengths 11 and 4 of the two words keep the addresses of both runs apart.
    const anna = await aSender(`anew-${what.length}@x`);
    const message = aLetter(anna);
    const { data } = await saveDraft(message);
    const { imapPort } = dataBase.getMailAccount(anna.accountId);
    changeAccount(anna.accountId, { imapPort: 1 });
    await replace({ ...message, id: data!.msgId!, content: 'Новое' });
    // Without a connection, the old version is noted with its UID, to be deleted on the server
    // later.
    expect(dataBase.getReplacedDrafts(anna.folders.Drafts)).toMatchObject([{ UID: 1 }]);
    // In IMAP, a UID is valid only together with the UIDVALIDITY of its folder. With a different
    // value stored here, the noted UID 1 may mean another letter, and the old version has to be
    // found in another way.
    for (const table of ['SyncMessage', 'ReplacedDraft'])
      dataBase.run(`UPDATE ${table} SET uidValidity = 1 WHERE folderId = ?`, anna.folders.Drafts);
    changeAccount(anna.accountId, { imapPort });
    for (const fastSync of [true, false]) await synchronizeAllMailAccounts(fastSync);
    // Expects as many letters on the server as rows: one after saving again, none after sending.
    expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: stored.map(() => ({})), stored });
  },
);

it('keeps a letter here before it goes out, and no draft when it has gone', async () => {
  const anna = await aSender('ends@x');
  const message = aLetter(anna);
  const first = await saveDraft(message);
  const changed = { ...message, id: first.data!.msgId!, content: 'Новое' };
  // With `isBeingSent`, `buildAndSaveMessage` removes the earlier versions on this device only and
  // uploads nothing. That is why the server still has the first version in the next check.
  const { data } = await saveDraft(changed, { isBeingSent: true });
  const stored = [{ htmlBody: 'Новое', localMessage: 1 }];
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [{}], stored });
  await send(order({ ...changed, id: data!.msgId! }));
  expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
});

// The answers with a code in brackets get a reason of their own; one without a code gets the
// general reason.
it.each([
  ['[OVERQUOTA] Quota exceeded', 'Почтовый ящик переполнен'],
  ['[INUSE] Mailbox in use', 'Почтовый ящик открыт в другой программе'],
  ['what', 'Сервер не принимает письмо'],
])('says why a server refuses a draft: %s', async (answer, reason) => {
  const anna = await aSender(`refused${answer.length}@x`);
  const { server: refusing } = await serveScript('imap', { APPEND: `NO ${answer}` });
  changeAccount(anna.accountId, { imapPort: refusing.port });
  const { errorMsgs } = await saveDraft(aLetter(anna));
  expect(errorMsgs).toMatchObject([{ title: `Не удалось сохранить на сервере. ${reason}` }]);
});

it('takes a draft from the server as soon as it is to be encrypted, and keeps it here', async () => {
  const anna = await aSender('closed@x');
  const message = aLetter(anna);
  const first = await saveDraft(message);
  const secret = { ...message, id: first.data!.msgId!, content: 'Тайна' };
  // The earlier version lies readable on the server. It has to go as soon as encryption is chosen,
  // and the new version is stored with `isKeptHere`.
  const { errorMsgs } = await saveDraft(secret, { encrypted: true });
  expect(errorMsgs).toEqual([]);
  for (const fastSync of [true, false]) await synchronizeAllMailAccounts(fastSync);
  // Later syncs must not upload the draft either, although it looks like one that is waiting for a
  // connection.
  expect(await inFolder(anna, 'Drafts')).toMatchObject({ onServer: [], stored: [{ htmlBody: 'Тайна' }] });
});

it('tells of letters whose page was lost before it could have them sent', async () => {
  const anna = await aSender('pageless@x');
  // Stores a letter as the step before sending does, but does not send it.
  const store = (Subject: string) => saveDraft(aLetter(anna, { Subject }), { isBeingSent: true });
  const { data } = await store('Ушло');
  await send(order(aLetter(anna, { id: data!.msgId! })));
  const told = vi.spyOn(workerMessages, 'sendMessageToRenderer');
  await store('Счёт');
  // Not awaited, so that the new page registers while this letter is still being stored. It must
  // be reported nevertheless.
  const storing = store('Акт');
  void pageFunctions.pageIsNew(undefined);
  await storing;
  const titles = told.mock.calls.flatMap(([name, heard]) =>
    name === 'routeErrors' ? (heard as CommonPushes['routeErrors']).errors.map(({ title }) => title) : [],
  );
  told.mockRestore();
  const reason = 'не отправлено: окно программы закрылось из-за сбоя';
  // The first letter was sent and is missing from the list; the other two are told in the order in
  // which they were stored.
  expect(titles).toEqual([`Письмо "Счёт" ${reason}`, `Письмо "Акт" ${reason}`]);
});

it('takes no earlier letter for the one that a process was sending when it died', async () => {
  const anna = await aSender('once-more@x');
  const message = aLetter(anna);
  await send(order(message));
  await waitForCopyUploads();
  // A sent letter with this Message-ID already exists, so the new version is stored under another
  // one.
  const { data } = await saveDraft({ ...message, content: 'Новая цена' }, { isBeingSent: true });
  const again = { ...message, id: data!.msgId! };
  // `again` still carries the old Message-ID. A search by that id alone would find the first
  // letter and report the new text as sent, and it would never go out.
  expect(await sendingFunctions.completeInterruptedSend(again)).toEqual({ result: false });
  await synchronizeAllMailAccounts(true);
  expect((await inFolder(anna, 'Drafts')).stored).toMatchObject([{ htmlBody: 'Новая цена' }]);
});

describe('a process that is killed', () => {
  let program: string;
  // Built once for the whole group, as each test starts the program in a new process.
  beforeAll(async () => void (program = await buildBundle(join(import.meta.dirname, 'cutOff.fixture.ts'))));
  afterAll(() => rmSync(dirname(program), { recursive: true }));

  // Some steps occur in several tests, so a counter and not the step makes the address unique.
  let killed = 0;
  /** Saves a draft, then saves it again or sends it in another process, which is killed after `step`. */
  async function cutOff(step: string, isDraft: boolean) {
    const anna = await aSender(`killed${++killed}@x`);
    const message = aLetter(anna);
    const { data } = await saveDraft(message);
    let changed = { ...message, id: data!.msgId!, content: 'Новое' };
    if (!isDraft)
      changed = { ...changed, id: (await saveDraft(changed, { isBeingSent: true })).data!.msgId! };
    const child = spawn(process.execPath, [program, step, JSON.stringify(order(changed, { isDraft }))], {
      stdio: 'ignore',
    });
    // `exit` passes the exit code and the signal. A child that never reached `step` would end with
    // a code and no signal, and the test would fail here rather than pass without an interruption.
    expect(await once(child, 'exit')).toEqual([null, 'SIGKILL']);
    dataBase.run('UPDATE UnfiledPreview SET notBefore = 0');
    // A draft is saved again before the next sync.
    if (!isDraft) expect(await finishActionsOfAccount(server.sessions, anna.accountId)).toEqual([]);
    return { anna, changed };
  }

  it.each(['messageSave', 'appendMessageAsync', 'deleteManyAsync'])(
    'after %s has not lost what was written last; the next save leaves one version',
    async (step) => {
      const { anna, changed } = await cutOff(step, true);
      // `toContain`, because the older version may still be stored beside the new one, depending
      // on the step.
      expect((await inFolder(anna, 'Drafts')).stored.map(({ htmlBody }) => htmlBody)).toContain('Новое');
      expect((await saveDraft(changed)).errorMsgs).toEqual([]);
      expect(await inFolder(anna, 'Drafts')).toMatchObject({
        onServer: [{}],
        stored: [{ htmlBody: 'Новое' }],
      });
    },
  );

  it('gives no draft twice to a server that has added something to it', async () => {
    const { anna } = await cutOff('appendMessageAsync', true);
    const { session } = anna;
    // The last letter is the new version, whose upload was finished right before the process died.
    const letter = (await inFolder(anna, 'Drafts')).onServer.at(-1)!;
    const { uid } = (await session.fetchMessagesByUIDAsync('Drafts', 1, 999)).at(-1)!;
    await session.deleteMessageAsync('Drafts', uid);
    const content = Buffer.concat([Buffer.from('X-Filed: yes\r\n'), letter]);
    // Replaces it by the same letter with one more header. Its size and UID have changed, so
    // neither can show that the server already has the draft.
    await session.appendMessageAsync('Drafts', { content }, 0);
    await synchronizeAllMailAccounts(true);
    const { onServer } = await inFolder(anna, 'Drafts');
    expect(onServer.map(String)).toEqual([String(content)]);
  });

  it.each([
    'beginSending',
    'markAsSubmitted',
    'sendMessageOperation',
    'messageSave',
    'findMessagesAsync',
    'markAsMoving',
    'appendMessageAsync',
  ])(
    'after %s has kept the letter that has gone out: as a draft, or once in the Sent folder',
    async (step) => {
      const { anna, changed } = await cutOff(step, false);
      const [drafts, sent] = [await inFolder(anna, 'Drafts'), await inFolder(anna, 'Sent')];
      // Up to these steps, nothing stored says that the server has accepted the letter, so it must
      // remain as a draft.
      const isUnknown = ['beginSending', 'markAsSubmitted', 'sendMessageOperation'].includes(step);
      if (isUnknown) expect(drafts.stored).toMatchObject([{ htmlBody: 'Новое' }]);
      else expect(sent.stored).toMatchObject([{ htmlBody: 'Новое' }]);
      // Rows with `localMessage` 0 claim a copy on the server. Their number must match what is
      // really there.
      expect(sent.onServer.length).toBe(sent.stored.filter(({ localMessage }) => !localMessage).length);

      // After a crash of the worker, the window calls `completeInterruptedSend` in the next one and sends the letter again only
      // if necessary. After a crash of the whole program, the next sync does the rest.
      if (step === 'messageSave' || step === 'findMessagesAsync') await synchronizeAllMailAccounts(true);
      else {
        const { result: isSent, errorMsgs } = await sendingFunctions.completeInterruptedSend(changed);
        expect(isSent).toBe(!isUnknown);
        // After `beginSending` the letter has certainly not gone out, so there is nothing to warn
        // of. From `markAsSubmitted` on, the server may have it, and the user is told so.
        const unsure = [{ title: expect.stringContaining('могло уйти') as string }];
        if (isUnknown) expect(errorMsgs ?? []).toMatchObject(step === 'beginSending' ? [] : unsure);
        expect(dataBase.takeInterruptedSends(true)).toEqual([]);
        // The letter remains a draft in these cases, and whether to send it again is up to the
        // caller.
        if (!isSent) return;
        await waitForCopyUploads();
      }
      expect((await inFolder(anna, 'Drafts')).onServer).toEqual([]);
      expect(await inFolder(anna, 'Sent')).toMatchObject({ onServer: [{}], stored: [{ localMessage: 0 }] });
    },
  );

  it('before a server has the letter is told at the next start', async () => {
    // Dies before the sending is under way, so the report can say plainly that the letter was not
    // sent.
    await cutOff('getMailAccount', false);
    const told: unknown[] = [];
    reportInterruptedSends((_, { errors }) => told.push(...errors), true);
    expect(told).toMatchObject([{ title: expect.stringMatching(/^Письмо .* не отправлено/) as string }]);
  });

  it('after it has stored a letter that has gone out leaves no draft at the next start, and nothing to ask', async () => {
    const { anna } = await cutOff('messageSave', false);
    const tell = vi.fn();
    reportInterruptedSends(tell, true);
    // Polls, because the draft is removed after `reportInterruptedSends` has returned.
    await expect.poll(() => inFolder(anna, 'Drafts')).toMatchObject({ stored: [] });
    expect(tell).not.toHaveBeenCalled();
    expect((await inFolder(anna, 'Sent')).stored).toHaveLength(1);
  });
});
