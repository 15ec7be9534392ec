/*
 * Drives letters through fetching, storing and later repair against a mail server from the
 * fixture, then checks the database rows, the attachment files and what is left on the server.
 * Most tests put raw letters into a folder, call `fetchNew`, and look up rows by the `previewId`
 * of the results, which come in the order of the letters. Failures are injected with mocks that
 * work once, so the next call takes the real path. The tests share the letter counter and the
 * database, so each opens an account with an address of its own.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { MailError } from '../../../../../platform/mail/connection/MailError';
import { ThreadPool } from '../../../../../platform/threads/ThreadPool';
import { FolderFlag } from '../../../../constants';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../../constants/paths';
import { dataBase } from '../../../singletons';
import { getAttachments } from '../../letters/attachments';
import { fetchNew, useMailServer, type StoredAccount } from '../../mailServer.fixture';
import { locateOnServer } from '../../server/locateOnServer';
import { finishActionsOfAccount } from '../../server/runLetterAction';
import { openFolder, serverFolder } from '../../server/serverFolders';
import { startPopSession } from '../../sessions/startSession';
import { fetchAndSaveImapMessages, savePop3Letters } from './fetchAndSave';
import { resumeInterruptedLetters } from '../processing/resumeInterruptedLetters';
import { threadThresholds } from './saveLettersInThread';
import { scheduleFolderRefresh } from '../notify/folderRefresh';

// Vitest hoists this above the imports, so the code under test gets the mocks too. One test below
// checks that a refresh was asked for.
vi.mock('../notify/folderRefresh', () => ({ scheduleFolderRefresh: vi.fn(), cancelFolderRefresh: vi.fn() }));

/**
 * Number of the last letter made. `aLetter` raises it first, so Message-IDs start at 1@x and
 * differ unless a test replaces them.
 */
let letters = 0;
const aLetter = (text: string, ...fields: string[]): string =>
  [`Message-ID: <${++letters}@x>`, ...fields, '', text].join('\r\n');

/**
 * The boundary is fixed, so a letter with such a body must declare `boundary=b`. Each part brings
 * its own headers and the blank line after them.
 */
const multipart = (...parts: string[]): string =>
  [...parts.map((part) => `--b\r\n${part}`), '--b--', ''].join('\r\n');

/**
 * Built once when the module loads, so it has the same Message-ID in each test. The HTML refers to
 * the picture by `cid:logo`, which makes the picture an inline attachment.
 */
const WITH_FILES = aLetter(
  multipart(
    'Content-Type: text/html\r\n\r\n<p>Act</p><img src="cid:logo">',
    'Content-Type: image/png\r\nContent-ID: <logo>\r\n\r\npicture',
    'Content-Type: text/plain; name=act.txt\r\nContent-Disposition: attachment\r\n\r\ntext of the act',
  ),
  'Subject: Act',
  'Content-Type: multipart/mixed; boundary=b',
);
/**
 * The picture comes before act.txt in the letter but after it here, because inline attachments are
 * filed last.
 */
const FILES = [{ filename: 'act.txt' }, { contentId: 'logo' }];

const { server, anAccount } = useMailServer();

/**
 * The tests count on UIDs that rise from 1 in each folder, in the order of these calls.
 */
const put = ({ session }: StoredAccount, text: string, name = 'INBOX') =>
  session.appendMessageAsync(name, { content: Buffer.from(text) }, 1);

it('stores letters with what belongs to them, whatever becomes of others', async () => {
  const anna = await anAccount('anna@x');
  for (const text of [aLetter('Lost'), WITH_FILES]) await put(anna, text);
  const refused = new MailError('refused', 'письмо повреждено');
  // UID 1 is refused, UID 2 is really fetched, and then the connection breaks. The mock is used up
  // by the first call, so the inner `fetchLetters` reaches the real method.
  vi.spyOn(anna.session, 'fetchLetters').mockImplementationOnce(async function* (path, _, folder) {
    yield { uid: 1, error: refused };
    yield* anna.session.fetchLetters(path, [2], folder);
    throw new MailError('connection', 'связь прервалась');
  });
  // Gets UID 3, which the mock never yields. It is thus the first missing letter, the one that has
  // to carry the connection error.
  await put(anna, aLetter('Too late'));
  const [lost, stored, late] = await fetchNew(anna);
  expect(lost).toMatchObject({ suberrors: [{ text: 'fetchAndSaveMessageByUid: письмо повреждено' }] });
  expect(late).toMatchObject({ suberrors: [{ text: 'fetchAndSaveMessageByUid: связь прервалась' }] });
  expect(stored).toMatchObject({ suberrors: [], recievedInfo: [{ from: '', subject: 'Act' }] });
  const id = stored!.previewId!;
  expect(dataBase.getPreviewById(id)).toMatchObject({ UID: 2, isViewed: 1, containAttachments: 1 });
  const attachments = await getAttachments(id);
  expect(attachments).toMatchObject(FILES);
  // With the file gone, a second reading must still give the same content, so this file may not be
  // the only copy.
  rmSync(join(DEFAULT_ATTACHMENTS_DIR, attachments[0]!.contentPath!));
  const again = await getAttachments(id);
  expect(again.map(({ content }) => content)).toEqual(attachments.map(({ content }) => content));

  // UID 2 already has a row. Storing it again must end in an error and not in a second row.
  const folder = serverFolder(anna.folders.INBOX)!;
  const [twice] = await fetchAndSaveImapMessages(anna.session, folder, [{ uid: 2, flags: 0 }]);
  const text = expect.stringMatching(/^fetchAndSaveMessageByUid: messageSave: .* is already saved in base$/);
  expect(twice).toMatchObject({ suberrors: [{ title: 'Не удалось сохранить сообщение', text }] });
  // Another session has found a new UIDVALIDITY, so UID 3 belongs to another letter now.
  dataBase.messageSetUidValidity(folder.accountId, folder.id, 1);
  // The session still reports the UIDVALIDITY it knows, which no longer matches that of the
  // folder. The letter must be refused, or its row would have a UID that means another letter.
  const [renumbered] = await fetchAndSaveImapMessages(anna.session, folder, [{ uid: 3, flags: 0 }]);
  expect(renumbered).toMatchObject({ suberrors: [{}] });
  expect(dataBase.getPreviewId(folder.id, 3)).toBe(0);
});

// The second letter has no Date header. Its row takes the date from Received, but it is not
// reported as reaching the limit, although it too is from 2024.
it('tells which letters are older than the account keeps them', async () => {
  const old = await anAccount('old@x');
  dataBase.run('UPDATE MailAccount SET syncPeriod = 86400 WHERE id = ?', old.accountId);
  await put(old, aLetter('', 'Date: Tue, 05 Mar 2024 10:00:00 +0300'));
  await put(old, aLetter('', 'Received: from scanner by b; Wed, 06 Mar 2024 10:00:00 +0300 (MSK)'));
  const results = await fetchNew(old);
  expect(results.map(({ dateRestrictionReached }) => dateRestrictionReached)).toEqual([true, false]);
  // 10:00 at +0300 is stored as 07:00 UTC. The zone name in brackets after the Received date must
  // not disturb the reading.
  const dates = results.map(({ previewId }) => dataBase.getPreviewById(previewId!)!.date);
  expect(dates).toEqual(['2024-03-05T07:00:00.000Z', '2024-03-06T07:00:00.000Z']);
});

it('has the server erase a letter only once it is safe here', async () => {
  const boris = await anAccount('boris@x');
  dataBase.run('UPDATE MailAccount SET eraseMailFromServer = 1 WHERE id = ?', boris.accountId);
  for (const text of [WITH_FILES, aLetter('Second'), aLetter('Third')]) await put(boris, text);
  // Only the first deletion fails. The letters are stored by then, so the result has both the
  // error and the information on the letter.
  vi.spyOn(boris.session, 'deleteManyAsync').mockRejectedValueOnce(new MailError('refused', 'нельзя'));
  const results = await fetchNew(boris);
  const text = 'sessionStoreFlagsByUID/expunge: нельзя';
  expect(results[0]).toMatchObject({ suberrors: [{ text }], recievedInfo: [{}] });
  const left = () => boris.session.fetchMessagesByUIDAsync('INBOX', 1, 9);
  expect(await left()).toHaveLength(3);
  // Repeats the deletion that failed, this time with the real method.
  await finishActionsOfAccount(server.sessions, boris.accountId);
  expect(await left()).toEqual([]);
  // Once the server has no copy, the row must not point to one: it becomes local and its UID 0.
  for (const { previewId } of results)
    expect(dataBase.getPreviewById(previewId!)).toMatchObject({ localMessage: 1, UID: 0 });
  expect(await getAttachments(results[0]!.previewId!)).toMatchObject(FILES);
});

it('erases no more from the server once the user wants letters to stay there', async () => {
  const lena = await anAccount('lena@x');
  const erase = (value: number) =>
    dataBase.run('UPDATE MailAccount SET eraseMailFromServer = ? WHERE id = ?', value, lena.accountId);
  // More than the 25 letters of one batch, so that at least one batch is stored after the setting
  // has changed.
  for (let number = 0; number < 30; number++) await put(lena, aLetter(''));
  erase(1);
  const { uidNext } = await openFolder(lena.session, serverFolder(lena.folders.INBOX)!);
  const shown = await lena.session.fetchMessagesByUIDAsync('INBOX', 1, uidNext);
  let erased = 0;
  // Runs after a batch is stored and erased. `||=` keeps the size of the first batch only: if that
  // is 25, 5 letters must stay on the server. A slow fetch may give a smaller first batch, so the
  // checks below use the measured size.
  await fetchAndSaveImapMessages(lena.session, serverFolder(lena.folders.INBOX)!, shown, async ({ size }) => {
    erased ||= size;
    erase(0);
    return true;
  });
  expect(erased).toBeLessThan(30);
  expect(await lena.session.fetchMessagesByUIDAsync('INBOX', 1, uidNext)).toHaveLength(30 - erased);
});

// A letter without a Message-ID is stored under a random one, so its copy on the server cannot be
// found by that ID.
it.each([
  ['a letter', (text: string) => aLetter(text)],
  ['a letter without a Message-ID', (text: string) => `Subject: x\r\n\r\n${text}`],
])('does not take the copy of %s that is being moved for a new one', async (name, make) => {
  const vera = await anAccount(`${name.length}@x`);
  await put(vera, make('Moving'));
  const previewId = (await fetchNew(vera))[0]!.previewId!;
  // Only the database learns of the move here. The next line puts the copy into the target folder,
  // as if the server had moved the letter but the process had not noted it.
  dataBase.markAsMoving((await locateOnServer(server.sessions, previewId))!, vera.folders.Archive);
  await put(vera, Buffer.from(await dataBase.getSourceMessage(previewId)).toString(), 'Archive');
  // `make` has raised the counter by now, so `letters - 1` is the number of the moving letter. The
  // same ID with another text is a different letter. Without a Message-ID there is nothing to
  // replace.
  await put(vera, make('Edited').replace(/<.*>/, `<${letters - 1}@x>`), 'Archive');
  // The edited letter gets the very next `previewId`, so the copy before it has not taken a new
  // row.
  expect(await fetchNew(vera, 'Archive')).toMatchObject([{ suberrors: [] }, { previewId: previewId + 1 }]);
  await finishActionsOfAccount(server.sessions, vera.accountId);
  // The old row now follows the copy, which is the first letter in Archive.
  expect(dataBase.getPreviewById(previewId)).toMatchObject({ folderId: vera.folders.Archive, UID: 1 });
});

it('finishes letters that a killed process has begun to store, or that the store had no time for', async () => {
  const gleb = await anAccount('gleb@x');
  await put(gleb, WITH_FILES);
  // Each method throws once, so the row of the letter is stored but completing it fails.
  for (const method of ['addFiledAttachments', 'getAttachesInfo'] as const)
    vi.spyOn(dataBase, method).mockImplementationOnce(() => {
      throw new Error('database is locked');
    });
  const [{ previewId = 0, suberrors } = {}] = await fetchNew(gleb);
  expect(suberrors).toMatchObject([{ text: 'completeLetters: database is locked' }]);
  // Resuming must report no errors and leave the row and its attachments complete, whichever way
  // the letter was cut off.
  const expectWhole = async () => {
    expect(await resumeInterruptedLetters(gleb.accountId)).toEqual([]);
    expect(dataBase.getPreviewById(previewId)).toMatchObject({ containAttachments: 1 });
    expect(await dataBase.getMessageAttachments(previewId)).toMatchObject(FILES);
  };
  await expectWhole();
  // A list in the window may show the old state.
  expect(scheduleFolderRefresh).toHaveBeenCalledWith(gleb.accountId, gleb.folders.INBOX);
  // Imitates a process killed between storing the row and its attachments: no files, no value in
  // `containAttachments`, and a `verifyTime` that sorts before any later ISO date.
  await dataBase.deleteAttachmentsAsync(previewId);
  const cutOff = `UPDATE Preview SET containAttachments = NULL, verifyTime = '2024' WHERE id = ?`;
  dataBase.run(cutOff, previewId);
  await expectWhole();
});

it('stores letters in threads, and loses and doubles none when one of these dies', async () => {
  const rita = await anAccount('rita@x');
  // Taken before the spy replaces it, so that the mock can still call the real method.
  const { run } = ThreadPool.prototype;
  const died = new Error('The thread has stopped');
  // The first thread dies before doing anything, the second after storing the letter, and the
  // third works. The second case is the one that could double a letter.
  vi.spyOn(ThreadPool.prototype, 'run')
    .mockRejectedValueOnce(died)
    .mockImplementationOnce(async function (this: ThreadPool, ...given) {
      await run.apply(this, given);
      throw died;
    });
  // With a threshold of 0, a single letter is enough for a thread.
  const threshold = vi.spyOn(threadThresholds, 'letters', 'get').mockReturnValue(0);
  for (const name of ['INBOX', 'Archive', 'Drafts'] as const) {
    await put(rita, WITH_FILES, name);
    const [{ previewId = 0, ...result } = {}] = await fetchNew(rita, name);
    expect(result).toMatchObject({ suberrors: [], recievedInfo: [{ subject: 'Act' }] });
    expect(dataBase.getPreviewById(previewId)).toMatchObject({ containAttachments: 1 });
    expect(await dataBase.getMessageAttachments(previewId)).toMatchObject(FILES);
  }
  // One run for each folder: after a death, the letter is not given to the pool again.
  expect(ThreadPool.prototype.run).toHaveBeenCalledTimes(3);
  expect(await resumeInterruptedLetters(rita.accountId)).toEqual([]);
  threshold.mockRestore();
});

/**
 * Each recipient is a block of its own, set off by a blank line from the block on the server. The
 * last part names the letter that the report is about, sent@x.
 */
const deliveryReport = (...recipients: string[]) =>
  aLetter(
    multipart(
      'Content-Type: text/plain\r\n\r\nReport',
      ['Content-Type: message/delivery-status', 'Reporting-MTA: dns; x', ...recipients].join('\r\n\r\n'),
      'Content-Type: text/rfc822-headers\r\n\r\nMessage-ID: <sent@x>',
    ),
    'Content-Type: multipart/report; boundary=b; report-type=delivery-status',
    'Date: Tue, 05 Mar 2024 10:00:00 +0000',
  );

it('notes with a letter what reports say of it, whichever comes first', async () => {
  const dina = await anAccount('dina@x');
  // A read report without a multipart body: In-Reply-To names the letter and Reply-To its reader,
  // whose address is noted in lower case.
  const read = aLetter(
    '',
    'Subject: =?utf-8?B?0KPQstC10LTQvtC80LvQtdC90LjQtSDQviDQv9GA0L7Rh9GC0LXQvdC40Lg=?=',
    'In-Reply-To: <sent@x>',
    'Reply-To: Boris <Boris@X>',
    'Date: Tue, 05 Mar 2024 10:00:00 +0000',
  );
  const [delivered, failed] = ['delivered', 'failed'].map(
    (action) => `Original-Recipient: rfc822;${action}@x\r\nAction: ${action}`,
  );
  // The report gets UID 1 and its letter UID 2, so the report is stored while the letter is still
  // unknown.
  await put(dina, read);
  await put(dina, aLetter('').replace(/<.*>/, '<sent@x>'));
  await put(dina, deliveryReport(delivered!, failed!));
  await put(dina, deliveryReport(failed!));
  // Names no recipient, so it cannot be noted with the letter. This gives the one error expected
  // below.
  await put(dina, deliveryReport('Action: delivered'));
  await put(dina, read.replace(/^Subject: /m, 'Subject: Re: '));
  const results = await fetchNew(dina);
  const title = 'Ошибка сохранения отчёта собщения messageId=sent@x';
  expect(results.flatMap(({ suberrors }) => suberrors)).toMatchObject([{ title }]);
  const rows = results.map(({ previewId }) => dataBase.getPreviewById(previewId!)!);
  // A report that tells of a failure stays an ordinary letter, even if it also tells of a
  // delivery, and so does a reply to a report.
  expect(rows.map(({ isReport }) => isReport)).toEqual([1, 0, 0, 0, 1, 0]);
  expect(rows[1]).toMatchObject({
    recipientsOfReadReport: '<boris@x>:Tue, 05 Mar 2024 10:00:00 GMT',
    recipientsOfDeliveryReport: '<delivered@x>:Tue, 05 Mar 2024 10:00:00 GMT',
    enableDeliveryReport: 1,
  });
});

// The letter and the notice lie in different folders, so the order of fetching decides which of
// them is stored first.
it.each([
  ['after', ['INBOX', 'Archive']],
  ['before', ['Archive', 'INBOX']],
] as const)(
  'asks nobody to send a read notice that a colleague has sent, fetched %s its letter',
  async (when, order) => {
    const shared = await anAccount(`shared-${when}@x`);
    const { session, folders } = shared;
    await put(shared, aLetter('', 'Disposition-Notification-To: client@x').replace(/<.*>/, `<${when}@x>`));
    const notice = aLetter(
      '',
      'Subject: =?utf-8?B?0KPQstC10LTQvtC80LvQtdC90LjQtSDQviDQv9GA0L7Rh9GC0LXQvdC40Lg=?=',
    );
    // The notice was sent from the shared address, so its folder has to count as one of sent
    // letters.
    dataBase.setFolderFlags(folders.Archive, FolderFlag.FolderFlagSentMail);
    const content = Buffer.from(`From: shared@x\r\nIn-Reply-To: <${when}@x>\r\n${notice}`);
    await session.appendMessageAsync('Archive', { content }, 0);
    for (const folder of order) await fetchNew(shared, folder);
    // A letter in the Inbox that asks for a receipt is first stored with `sendReadReceipt` 1, so
    // the notice must have cleared it.
    const id = dataBase.getPreviewId(folders.INBOX, 1);
    expect(dataBase.getPreviewById(id)).toMatchObject({ messageId: `${when}@x`, sendReadReceipt: 0 });
  },
);

it('understands reports of programs that say only what they must', async () => {
  const zoya = await anAccount('zoya@x');
  const notice =
    'Final-Recipient: rfc822; Zoya@x\r\nOriginal-Message-ID: <asked@x>\r\nDisposition: x; displayed';
  const status = 'Reporting-MTA: dns; x\r\n\r\nFinal-Recipient: rfc822; boris@x\r\nAction: ';
  // `content` begins with the remaining headers of the part or with the empty line that ends them.
  // In-Reply-To must stay the last field: for a read notice it is an empty string, which would cut
  // off any header after it.
  const report = (kind: string, type: string, ...content: readonly string[]) =>
    aLetter(
      multipart(
        'Content-Type: text/plain\r\n\r\nReport',
        [`Content-Type: message/${type}`, ...content].join('\r\n'),
      ),
      `Content-Type: multipart/report; boundary=b; report-type=${kind}`,
      'Date: Tue, 05 Mar 2024 10:00:00 +0000',
      'In-Reply-To: <asked@x>'.repeat(Number(kind === 'delivery-status')),
    );
  const inBase64 = [
    'Content-Transfer-Encoding: base64',
    '',
    Buffer.from(`${status}failed`).toString('base64'),
  ];
  await put(zoya, aLetter('').replace(/<.*>/, '<asked@x>'));
  await put(zoya, report('disposition-notification', 'disposition-notification', '', notice));
  await put(zoya, report('delivery-status', 'delivery-status', '', `${status}delivered`));
  await put(zoya, report('delivery-status', 'delivery-status', ...inBase64));
  // Without an Action, the status code alone must tell the outcome. Codes that begin with 5 mean a
  // permanent failure.
  const onlyCode = 'Final-Recipient: rfc822; vera@x\r\nStatus: 5.5.0';
  await put(zoya, report('delivery-status', 'delivery-status', '', onlyCode));
  const results = await fetchNew(zoya);
  expect(results.flatMap(({ suberrors }) => suberrors)).toEqual([]);
  const rows = results.map(({ previewId }) => dataBase.getPreviewById(previewId!)!);
  expect(rows.map(({ isReport }) => isReport)).toEqual([0, 1, 1, 0, 0]);
  expect(rows[0]).toMatchObject({
    recipientsOfReadReport: '<zoya@x>:Tue, 05 Mar 2024 10:00:00 GMT',
    recipientsOfDeliveryReport: '<boris@x>:Tue, 05 Mar 2024 10:00:00 GMT',
  });
});

it('fetches letters over POP3, and has them erased when the session ends', async () => {
  const { accountId, folders, ...elena } = await anAccount('elena@x');
  await put({ accountId, folders, ...elena }, WITH_FILES);
  dataBase.run(
    `UPDATE MailAccount SET incomeProtocol = 'pop', eraseMailFromServer = 1, imapPort = ? WHERE id = ?`,
    server.dovecot.server('elena@x', 'pop3').port,
    accountId,
  );
  // Deletions take effect when a session ends, so only a new session can show whether they were
  // done.
  const open = async () => {
    const session = await startPopSession(dataBase.getMailAccount(accountId));
    await session.connect();
    await session.login();
    return session;
  };
  const session = await open();
  const [entry] = await session.fetchMessages();
  // Storing needs the UID and index from the list as well as the content, since deletion goes by
  // index.
  const letter = { ...entry!, ...(await session.fetchMessage(entry!, '')) };
  const [result] = await savePop3Letters(session, { accountId, folderId: folders.INBOX }, [letter]);
  await session.disconnect();
  expect(result).toMatchObject({ suberrors: [], recievedInfo: [{ subject: 'Act' }] });
  // The row keeps the POP3 UID but has no IMAP one, and counts as local because the server copy is
  // to go.
  const stored = { popUID: entry!.UID, UID: null, localMessage: 1, containAttachments: 1 };
  expect(dataBase.getPreviewById(result!.previewId!)).toMatchObject(stored);
  const next = await open();
  expect(await next.fetchMessages()).toEqual([]);
  await next.disconnect();
});
