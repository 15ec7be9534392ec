/*
 * Sends letters through test mail servers and checks what arrives, what stays in the Sent and
 * Drafts folders, and what the user is told. Accounts have an address of their own in each test,
 * but the SMTP server is shared, so tests look at the last accepted letters or count from a length
 * noted before sending. A test replaces `service.deliver` to act in the middle of a sending: to
 * pass the letter on, run a sync, or fail. Where the program's own reading of a letter would prove
 * little, OpenSSL opens it instead.
 */
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { pki } from '../../../../platform/crypto';
import { openssl, testFile, testWorld, tryOpenssl } from '../../../../platform/crypto/test/openssl';
import { installHolder, trustWorld } from '../../../../platform/crypto/test/providerFolder';
import { parseMessage } from '../../../../platform/mail/parseMessage';
import { closeScripted, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { TEMP_DIR } from '../../../constants/paths';
import { causeInWords } from '../../../shared/text/causeInWords';
import { letterVerdict } from '../../../shared/mail/letterVerdict';
import { previewToMail } from '../../../shared/mail/mailMessages';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { SendMessageParams } from '../../../types/mailRequests';
import { mailListFunctions } from '../../backendDriver/functions/mailLists';
import * as workerMessages from '../../channel/workerMessages';
import { describeCertificate } from '../../crypto/pkiItems';
import { logger } from '../../journal';
import { certStore, dataBase } from '../../singletons';
import { synchronizeAllMailAccounts } from '../sync/synchronizeAllMailAccounts';
import { buildAndSendMessage } from './buildAndSendMessage';
import { buildMessage } from './buildMessage';
import { extractDataUrlImages } from './extractDataUrlImages';
import { aLetter, changeAccount, inFolder, order, saveDraft, send, useSenders } from './senders.fixture';
import { reportInterruptedSends } from './reportInterruptedSends';

const { service, aSender } = useSenders();
afterAll(closeScripted);

const base64 = (text: string): string => Buffer.from(text).toString('base64');

/**
 * Each call makes a new directory, so files can share the name `a.pdf` and still have different
 * paths.
 */
const aFile = (content: string): string => {
  const path = join(mkdtempSync(join(tmpdir(), 'sending-')), 'a.pdf');
  writeFileSync(path, content);
  return path;
};

it('sends a draft that was saved many times, signed and encrypted, and keeps exactly what was sent', async () => {
  const [anna, boris] = [await aSender('anna@x'), await aSender('boris@x')];
  changeAccount(boris.accountId, { inDecryptedForm: 1 });
  // Plays the part of Boris's mail service: what the SMTP server accepts lands in his INBOX, where
  // the syncs at the end of the test find it.
  service.deliver = ({ source }) => boris.session.appendMessageAsync('INBOX', { content: source }, 0);
  // Two recipients with the same mailbox.
  let message = aLetter(anna, { Cc: ['Вера <boris@x>'], Bcc: ['secret@x'] });
  const attaches = [
    { name: 'счёт.pdf', path: aFile('PDF') },
    { name: 'знак.png', content: base64('PNG'), contentId: 'sign' },
  ];
  for (let time = 1; time <= 10; time++) {
    message = { ...message, content: `<img src="cid:sign">${time}` };
    const { data, errorMsgs } = await saveDraft(message, { attaches });
    expect(errorMsgs).toEqual([]);
    // The next save must name the draft that this one has left. With the old id it would not
    // continue the same draft, and the check for a single draft below would lose its point.
    message = { ...message, id: data!.msgId! };
  }
  // Saves that overlap: the last version must stay.
  const saves = ['<img src="cid:sign">11', '<img src="cid:sign">12'].map((content) =>
    saveDraft({ ...message, content }, { attaches }),
  );
  // Both saves started from the same draft. `Promise.all` keeps the order of its input, so index 1
  // is the save of version 12 even if that one finishes first.
  message = {
    ...message,
    content: '<img src="cid:sign">12',
    id: (await Promise.all(saves))[1]!.data!.msgId!,
  };
  const drafts = await inFolder(anna, 'Drafts');
  // `toMatchObject` compares the lengths of arrays too, so this also proves that twelve saves have
  // left exactly one draft on the server and one in the store.
  expect(drafts).toMatchObject({
    onServer: [{}],
    stored: [{ htmlBody: '<img src="cid:sign">12', bcc: 'secret@x', allFlags: 17, localMessage: 0 }],
  });
  // A draft keeps its hidden recipients on the server as well, unlike the sent letter, whose
  // source must not name them.
  expect(await parseMessage({ content: drafts.onServer[0]! }, '')).toMatchObject({
    header: { bcc: ['secret@x'] },
    HtmlRendering: expect.stringMatching(/>12\s*$/),
  });
  expect(await dataBase.getMessageAttachments(message.id)).toMatchObject([
    { filename: 'счёт.pdf', content: base64('PDF'), contentId: null },
    { filename: 'знак.png', content: base64('PNG'), contentId: 'sign' },
  ]);

  const sending = await send(
    order(message, { attaches, sign: true, encrypted: true, recipients: [service.ivan] }),
  );
  expect(sending).toEqual({ data: { status: true, suberrors: [] } });
  // The default only satisfies the type checker. If no letter had arrived, the empty list of
  // recipients would fail the next check.
  const [{ source, to } = { source: Buffer.of(), to: [] }] = service.smtp.letters.slice(-1);
  // Three recipients make two envelope addresses: the one in To and the one in Cc share `boris@x`,
  // and `secret@x` appears in the envelope alone.
  expect(to).toEqual(['boris@x', 'secret@x']);
  expect(source.toString()).not.toContain('secret@x');
  expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
  const sent = await inFolder(anna, 'Sent');
  // The copy in Sent must be the very letter that went out. Building it a second time would give
  // another text, since encryption uses fresh random keys.
  expect(sent.onServer.map(String)).toEqual([String(source)]);
  expect(sent.stored).toMatchObject([
    {
      htmlBody: '<img src="cid:sign">12',
      bcc: 'secret@x',
      isSigned: 1,
      verifyStatus: 1,
      isEncrypted: 1,
      decryptStatus: 1,
      containAttachments: 1,
      UID: 1,
    },
  ]);

  // Decrypts first and verifies the result, because the signature lies inside the encrypted part.
  // The exit status of OpenSSL confirms it against the certificate chain, independently of the
  // program's own `verifyStatus`.
  const { ivan: holder, chainFile } = testWorld();
  const keys = ['-recip', holder.certificateFile, '-inkey', holder.keyFile];
  const signed = openssl(['cms', '-decrypt', '-in', testFile('sent.eml', source), ...keys]);
  expect(tryOpenssl(['cms', '-verify', '-in', testFile('signed.eml', signed), '-CAfile', chainFile]).ok).toBe(
    true,
  );

  // Syncs of both accounts must leave the letters where they are.
  for (const fastSync of [true, false, true]) await synchronizeAllMailAccounts(fastSync);
  expect(await inFolder(anna, 'Sent')).toEqual(sent);
  expect((await inFolder(anna, 'Drafts')).stored).toEqual([]);
  // Three syncs have run by now, so an empty `others` shows that the letter was stored once and
  // not again by each sync.
  const [received, ...others] = (await inFolder(boris, 'INBOX')).stored;
  expect(others).toEqual([]);
  expect(received).toMatchObject({
    subject: 'Договор',
    htmlBody: '<img src="cid:sign">12',
    isEncrypted: 1,
    verifyStatus: 1,
  });
  const { result: opened } = await mailListFunctions.getAttachments(received!.id);
  expect(opened).toMatchObject([
    { filename: 'счёт.pdf', content: base64('PDF') },
    { filename: 'знак.png', content: base64('PNG'), contentId: 'sign' },
  ]);
});

it('lets nobody find in an encrypted letter who else has got it', async () => {
  const anna = await aSender('hiding@x');
  // With this setting the stored copy keeps a placeholder for its text, which the last check of
  // this test expects. The first test leaves it unset for the sender and finds the readable text.
  changeAccount(anna.accountId, { inEncryptedForm: 1 });
  const { anna512, ivan } = testWorld();
  const hidden = describeCertificate(pki.Certificate.import(Buffer.from(anna512.certificate)));
  // The SMTP server of the fixture refuses `nobody@x`, so one hidden copy succeeds and the other
  // fails.
  const hiddenRecipients = ['Тайный <secret@x>', 'nobody@x'].map((recipient) => ({
    recipient,
    certificates: [hidden],
  }));
  const message = aLetter(anna, { Bcc: hiddenRecipients.map(({ recipient }) => recipient) });
  const attaches = [{ name: 'знак.png', content: base64('PNG'), contentId: 'sign' }];
  const sending = await send(
    order(message, { attaches, encrypted: true, recipients: [service.ivan], hiddenRecipients }),
  );
  // The main letter is already out when a hidden copy is refused. The error therefore carries
  // `sent: true` and names only the person who got nothing.
  const title = 'Письмо отправлено. Скрытая копия не отправлена: nobody@x';
  expect(sending.errorMsgs).toMatchObject([{ title, sent: true }]);
  // The letter for the visible recipients goes first and the hidden copy follows. The loop below
  // relies on this order: letter 0 must open with Ivan's key and letter 1 with the key of
  // `anna512`.
  const letters = service.smtp.letters.slice(-2);
  expect(letters.map(({ to }) => to)).toEqual([['boris@x'], ['secret@x']]);
  for (const [i, reader] of [ivan, anna512].entries()) {
    const path = testFile('hidden.eml', letters[i]!.source);
    const keys = ['-recip', reader.certificateFile, '-inkey', reader.keyFile];
    expect(openssl(['cms', '-decrypt', '-in', path, ...keys]).toString()).toContain('Content-Type');
    // A CMS message lists an entry for each certificate that can open it, printed as `d.ktri` or
    // `d.kari` depending on the kind of key. A second entry would reveal that somebody else can
    // read the letter too.
    expect(
      openssl(['cms', '-cmsout', '-print', '-in', path])
        .toString()
        .match(/d\.ktri|d\.kari/g),
    ).toHaveLength(1);
  }
  const sent = await inFolder(anna, 'Sent');
  // Only the letter to the visible recipients is kept in Sent, not the copy made for the hidden
  // one.
  expect(sent.onServer.map(String)).toEqual([String(letters[0]!.source)]);
  // An image in the text does not count as an attachment.
  expect(sent.stored).toMatchObject([{ htmlBody: 'Сообщение зашифровано', containAttachments: 0 }]);
});

it('gives one letter to a mailbox that is named in several ways, unless others open it with a certificate of their own', async () => {
  const anna = await aSender('twice@x');
  const { anna512 } = testWorld();
  const other = describeCertificate(pki.Certificate.import(Buffer.from(anna512.certificate)));
  // Eight entries name three mailboxes. Letter case does not count, and `xn--80a1acny.xn--p1ai` is
  // the ASCII form of `почта.рф`, so both entries for Vera are one address.
  const message = aLetter(anna, {
    To: ['Борис <boris@x>', 'vera@почта.рф'],
    Cc: ['Boris@X'],
    Bcc: ['boris@X', 'Вера <vera@xn--80a1acny.xn--p1ai>', 'Глеб <boris@x>', 'gleb@x', 'Gleb@x'],
  });
  const before = service.smtp.letters.length;
  await send(order(message));
  // Глеб shares `boris@x` but has another certificate, so he could not open the letter made for
  // the visible recipients and needs one of his own.
  const hiddenRecipients = message.Bcc.map((recipient) => ({
    recipient,
    certificates: [recipient.startsWith('Глеб') ? other : service.ivan],
  }));
  await send(order(message, { encrypted: true, recipients: [service.ivan], hiddenRecipients }));
  const sent = service.smtp.letters.slice(before).map(({ to }) => to.join().toLowerCase());
  const inView = 'boris@x,vera@почта.рф';
  // The first entry is the plain letter, one for all three mailboxes. The other three come from
  // the encrypted sending: the visible recipients, then Глеб at `boris@x`, then `gleb@x` once for
  // its two spellings. The hidden `boris@X` and Вера get nothing extra, because the visible letter
  // reaches their mailbox and opens with the same certificate.
  expect(sent).toEqual([`${inView},gleb@x`, inView, 'boris@x', 'gleb@x']);
});

it('makes one hidden copy at a time, whatever their number, and knows who has still to get his', async () => {
  const anna = await aSender('hidden@x');
  const hiddenRecipients = Array.from({ length: 11 }, (_, i) => ({
    recipient: `client${i}@x`,
    certificates: [service.ivan],
  }));
  const other = describeCertificate(pki.Certificate.import(Buffer.from(testWorld().anna512.certificate)));
  // Two people with the same mailbox.
  hiddenRecipients.push({ recipient: 'Глеб <client8@x>', certificates: [other] });
  const Bcc = hiddenRecipients.map(({ recipient }) => recipient);
  const files: number[] = [];
  const lacking: ErrorMsg[] = [];
  service.deliver = async ({ to, source }) => {
    // The mail service stores a copy of the sent letter, and a sync finds it before all hidden copies are sent.
    if (to[0] === 'boris@x') await anna.session.appendMessageAsync('Sent', { content: source }, 1);
    if (to[0] === 'client8@x') for (const _ of [1, 2]) await synchronizeAllMailAccounts(true);
    // As after a killed process that has already sent the letter itself.
    if (to[0] === 'client9@x') reportInterruptedSends((_, { errors }) => lacking.push(...errors));
    // Counts the temporary files at the moment of each delivery, in subfolders too, to see how
    // many copies exist side by side.
    const names = readdirSync(TEMP_DIR, { recursive: true, encoding: 'utf8' });
    files.push(names.filter((name) => statSync(join(TEMP_DIR, name)).isFile()).length);
  };
  const attaches = [{ name: 'план.pdf', path: aFile('x'.repeat(2_000_000)) }];
  const recipients = [service.ivan];
  const message = aLetter(anna, { Bcc });
  const { data } = await saveDraft(message);
  await send(
    order({ ...message, id: data!.msgId! }, { attaches, encrypted: true, recipients, hiddenRecipients }),
  );
  // The report is made during the delivery to `client9@x`. That copy is not finished yet, so it
  // counts as missing along with `client10@x` and the second person at `client8@x`. The first
  // person there is already served, and the syncs run in between must not have wiped out this
  // knowledge.
  expect(lacking.map(causeInWords)).toEqual([
    expect.stringContaining('могли не получить client9@x, client10@x, client8@x'),
  ]);
  // One letter for the visible recipient and twelve hidden copies make 13 deliveries. Had all
  // hidden copies been prepared in advance, there would be at least twelve files at some point,
  // each with the attachment of 2 MB.
  expect(files).toHaveLength(13);
  expect(Math.max(...files)).toBeLessThan(hiddenRecipients.length);
});

it('tries no more hidden copies when a server has kept some waiting for long, and names each', async () => {
  const anna = await aSender('patience@x');
  const Bcc = ['b@x', 'c@x', 'd@x'];
  const hiddenRecipients = Bcc.map((recipient) => ({ recipient, certificates: [service.ivan] }));
  // Fakes only the `performance` clock. Real timers must go on running, because the servers and
  // connections of the test depend on them.
  vi.useFakeTimers({ toFake: ['performance'] });
  service.deliver = async ({ to }) => {
    if (!Bcc.includes(to[0]!)) return;
    // Makes each refused copy seem to take a minute without any real waiting. After `b@x` and
    // `c@x` two minutes have gone by, and `d@x` is no longer tried.
    vi.advanceTimersByTime(60_000);
    throw new Error('busy');
  };
  const before = service.smtp.letters.length;
  const recipients = [service.ivan];
  // `finally` brings the real clock back even if the sending rejects. Otherwise later tests would
  // run with a clock that stands still.
  const { errorMsgs } = await send(
    order(aLetter(anna, { Bcc }), { encrypted: true, recipients, hiddenRecipients }),
  ).finally(() => vi.useRealTimers());
  // The address follows the colon in each title. `d@x` must be named as well, although no letter
  // to it ever reached the server, and its error gives the long wait as the cause.
  expect(errorMsgs!.map(({ title }) => title!.split(': ')[1])).toEqual(Bcc);
  expect(causeInWords(errorMsgs![2]!)).toContain('слишком долго');
  expect(service.smtp.letters.slice(before).map(({ to }) => to[0])).toEqual(['boris@x', 'b@x', 'c@x']);
});

it('keeps what another program has made of a draft that was written on here', async () => {
  const anna = await aSender('both@x');
  const message = aLetter(anna);
  const id = (await saveDraft(message)).data!.msgId!;
  // Carries the Message-ID of the draft saved here, as if another program had edited the same
  // draft. The full sync below brings it into the store.
  const elsewhere = `Message-ID: <${message.Message_ID}>\r\nSubject: Elsewhere\r\n\r\nText\r\n`;
  await anna.session.appendMessageAsync('Drafts', { content: Buffer.from(elsewhere) }, 16);
  await synchronizeAllMailAccounts(false);
  const { msgId, messageId } = (await saveDraft({ ...message, id, Subject: 'Here' })).data!;
  const subjects = async () => (await inFolder(anna, 'Drafts')).stored.map(({ subject }) => subject).sort();
  expect(await subjects()).toEqual(['Elsewhere', 'Here']);
  // Drafts of a sent letter are looked up by id and Message-ID. Both are taken from the last save,
  // because with the old Message-ID the version of the other program could be taken for a draft of
  // this letter and deleted.
  await send(order({ ...message, id: msgId!, Message_ID: messageId! }));
  expect(await subjects()).toEqual(['Elsewhere']);
});

it('sends pictures that stand in the text itself as parts of the letter, each once', async () => {
  const anna = await aSender('pictures@x');
  const aPicture = (data: string) => `<img alt="" src="data:image/png;base64,${base64(data)}" width="9">`;
  // Three pictures with two different contents, and the word `data:` as plain text between tags,
  // which must stay as it is.
  const content = `<p>${aPicture('ONE')}${aPicture('TWO')}data:${aPicture('ONE')}</p>`;
  const { buildedMessage } = await buildMessage(
    aLetter(anna, { content }),
    dataBase.getMailAccount(anna.accountId),
  );
  const [one, two, ...others] = buildedMessage.relatedAttachments;
  expect(others).toEqual([]);
  expect([one, two]).toMatchObject([{ content: Buffer.from('ONE') }, { content: Buffer.from('TWO') }]);
  // The third picture repeats the first, so it points to the same part: `one, two, one`.
  const shown = [one, two, one].map((part) => `<img alt="" src="cid:${part!.contentID}" width="9">`);
  expect(buildedMessage.htmlBody).toBe(`<p>${shown[0]}${shown[1]}data:${shown[2]}</p>`);
  // A data URL that never gets to its `base64` part. It must come back unchanged, and its million
  // characters would expose a search pattern that tries the same text over and over.
  const unknown = `<img src="data:image/${'b'.repeat(1_000_000)}">`;
  expect(extractDataUrlImages(unknown)).toEqual({ html: unknown, pictures: [] });
});

it('tells of a letter what its receiver and the journal need to know, and nothing more', async () => {
  const [anna, boris] = [await aSender('head@x'), await aSender('other@x')];
  // Three stored letters share the Message-ID `read@x` and ask for a read receipt: one in Anna's
  // account, one in Boris's, and one in Boris's archive that is addressed to Anna.
  const read = {
    accountId: anna.accountId,
    folderId: anna.folders.INBOX,
    messageId: 'read@x',
    sendReadReceipt: 1,
  };
  const messageValue = { content: Buffer.from('x') };
  const id = await dataBase.messageSave({ ...read, messageValue }, false);
  const twin = { ...read, accountId: boris.accountId, folderId: boris.folders.INBOX, messageValue };
  const twinId = await dataBase.messageSave(twin, false);
  const copy = { ...twin, folderId: boris.folders.Archive, to: 'Анна <head@x>' };
  const copyId = await dataBase.messageSave(copy, false);
  const message = aLetter(anna, {
    Message_ID: '1@ИВАН-ПК',
    In_Reply_To: '<read@x>',
    References: ['first@x', 'read@x'],
    enableReadReport: true,
    mailRead: true,
  });
  // The spy starts only now, so the journal lines checked below all come from this one sending.
  const tell = vi.spyOn(logger, 'info');
  const attaches = [{ name: 'тайна.txt', content: base64('секрет') }];
  await send(order(message, { attaches, sign: true, encrypted: true, recipients: [service.ivan] }));
  const lines = tell.mock.calls.map(([line]) => line);
  expect(lines).toMatchObject([
    {
      title: 'Письмо подписано Договор',
      text: /^Сертификат: Иванов Иван: /,
      service: 'Почта',
      operation: 'Подпись',
    },
    { title: 'Письмо зашифровано Договор', text: /^Сертификаты: Иванов Иван: /, operation: 'Шифрование' },
    {
      title: 'Договор',
      text: / \t With attaches \t To: Борис <boris@x> \t /,
      operation: 'Отправление письма',
    },
  ]);
  // Neither the text of the letter nor the name of its attachment may get into the journal,
  // although the line about sending does say that there are attachments.
  expect(JSON.stringify(lines)).not.toMatch(/Текст|тайна|secret/);
  const asks = (letter: number) => dataBase.getPreviewById(letter)?.sendReadReceipt;
  // The receipt counts as sent for the letter in Anna's account and for the copy addressed to her
  // in the other account. The twin without her address still asks for one, since Boris has not
  // answered it.
  expect([id, twinId, copyId].map(asks)).toEqual([0, 1, 0]);
  const header = String(service.smtp.letters.at(-1)!.source).split('\r\n\r\n')[0];
  // Only printable ASCII and line breaks may stand in the header, although the Message-ID and the
  // subject of this letter were given in Cyrillic.
  expect(header).toMatch(/^[ -~\r\n\t]+$/);
  for (const field of [
    'In-Reply-To: <read@x>',
    'References: <first@x> <read@x>',
    'Return-Path: head@x',
    'Reply-To: head@x',
    'Disposition-Notification-To: <head@x>',
    'User-Agent: Quorvex ZODE 3',
  ])
    expect(header).toContain(`${field}\r\n`);

  const account = dataBase.getMailAccount(anna.accountId);
  await buildAndSendMessage(order(aLetter(anna)), account, true);
  expect(String(service.smtp.letters.at(-1)!.source)).toContain('Auto-Submitted: auto-generated\r\n');
  const { buildedMessage } = await buildMessage(aLetter(anna), { ...account, smtpServer: 'smtp.mail.ru' });
  expect(buildedMessage.header.from).toBe('head@x');
});

/**
 * What goes wrong in a row of the table below: `account` holds columns that are changed once the
 * draft is saved, `message` alters the letter itself, and `params` alters the order to send it.
 */
interface Hindrance {
  readonly account?: object;
  readonly message?: Partial<MailMessage>;
  readonly params?: Partial<SendMessageParams>;
}

it.each<[string, Hindrance, ErrorMsg]>([
  ['a dead server', { account: { smtpPort: 1 } }, { title: 'Ошибка соединения' }],
  ['a wrong password', { account: { password: 'wrong' } }, { title: 'Ошибка аутентификации' }],
  [
    'a refused recipient',
    { message: { Cc: ['nobody@x'] } },
    { title: 'Письмо не отправлено', text: expect.stringMatching(/nobody@x.*Code error: 30$/) as string },
  ],
  [
    'no certificate to sign with',
    { account: { certificate: '{}' }, params: { sign: true } },
    { title: 'В профиле не выбран сертификат для подписи' },
  ],
  [
    'another certificate than the user has seen',
    { params: { sign: true, signer: 'ab12' } },
    { title: 'Сертификат подписи почтового аккаунта изменился' },
  ],
  [
    'nobody to encrypt for',
    { params: { encrypted: true, recipients: [] } },
    { title: 'Не у всех получателей есть сертификат для шифрования' },
  ],
  [
    'a missing attachment',
    { params: { attaches: [{ name: 'a.pdf', path: '/none' }] } },
    { title: 'Не удалось получить вложение a.pdf' },
  ],
  [
    'another file in the place of the attached one',
    {
      params: {
        attaches: [
          { name: 'a.pdf', path: import.meta.filename, attached: { path: import.meta.filename, size: 1 } },
        ],
      },
    },
    { title: 'Не удалось получить вложение a.pdf', text: expect.stringMatching(/Файл изменился/) as string },
  ],
])(
  'leaves the draft and says that nothing was sent: %s',
  async (what, { account, ...hindrance }, expected) => {
    // Builds an address for each row from its name, such as `a-dead-server@x`, so that rows do not
    // share folders.
    const anna = await aSender(`${what.replaceAll(' ', '-')}@x`);
    const message = aLetter(anna, hindrance.message);
    const { data } = await saveDraft(message);
    // The account is spoiled only after the draft is saved. Saving is not what is tested here, and
    // it needs settings that work.
    if (account) changeAccount(anna.accountId, account);
    const before = service.smtp.letters.length;
    const callMain = vi.spyOn(workerMessages, 'callMainApi');
    const { errorMsgs, ...rest } = await send(order({ ...message, id: data!.msgId! }, hindrance.params));
    // The user may have closed the window right after sending.
    expect(callMain).toHaveBeenCalledWith('utilShowClosedWindow');
    // Without this, calls recorded in one row would still be there in the next and could satisfy
    // its check.
    callMain.mockRestore();
    expect(rest).toEqual({ data: { status: false, suberrors: [] } });
    expect(errorMsgs).toMatchObject([{ ...expected, operation: 'Отправление письма' }]);
    // `sent` marks errors that occur after the letter has gone out, as with a refused hidden copy.
    // Here it would wrongly tell the user that the letter is on its way.
    expect(errorMsgs![0]).not.toHaveProperty('sent');
    // Holds for the refused recipient too: `boris@x` in To is fine, but one refused address among
    // the visible ones stops the letter for everyone.
    expect(service.smtp.letters).toHaveLength(before);
    expect((await inFolder(anna, 'Drafts')).onServer).toHaveLength(1);
    expect((await inFolder(anna, 'Sent')).stored).toEqual([]);
  },
);

it('can be sent once more when the server has not said whether it took the letter', async () => {
  const anna = await aSender('answer@x');
  // The script breaks off at the dot that ends the text of a letter. The client has then handed
  // over everything but gets no answer, so it cannot know whether the letter was taken.
  const { server } = await serveScript('smtp', { '.': 'END' });
  const { smtpPort } = dataBase.getMailAccount(anna.accountId);
  const message = aLetter(anna);
  const { data } = await saveDraft(message);
  changeAccount(anna.accountId, { smtpPort: server.port });
  const params = order({ ...message, id: data!.msgId! });
  const title = expect.stringMatching(/^Письмо могло уйти/) as string;
  expect((await send(params)).errorMsgs).toMatchObject([{ title }]);
  // As the letter may not have gone, the draft must survive, or the user would have nothing to
  // send again.
  expect((await inFolder(anna, 'Drafts')).stored).toHaveLength(1);
  changeAccount(anna.accountId, { smtpPort });
  // Sends the very same parameters, so the doubtful first attempt must not have left anything that
  // blocks or doubles the second: one copy in Sent and no draft.
  expect((await send(params)).errorMsgs).toBeUndefined();
  expect((await inFolder(anna, 'Sent')).onServer).toHaveLength(1);
  expect((await inFolder(anna, 'Drafts')).stored).toEqual([]);
});

it('logs in with the address, and with the login where that is refused', async () => {
  const anna = await aSender('login@x');
  const { server, heard } = await serveScript('smtp', { AUTH: '535 5.7.8 no' });
  changeAccount(anna.accountId, { smtpPort: server.port, login: 'anna' });
  await send(order(aLetter(anna)));
  // The third word of an `AUTH PLAIN` line is the base64 form of an empty identity, the user name
  // and the password, separated by zero bytes. Index 1 after the split is thus the user name.
  const logins = heard.filter((line) => line.startsWith('AUTH')).map((line) => line.split(' ')[2]!);
  expect(logins.map((login) => Buffer.from(login, 'base64').toString().split('\0')[1])).toEqual([
    'login@x',
    'anna',
  ]);
});

it('encrypts nothing for a certificate that was revoked', async () => {
  const world = testWorld();
  trustWorld(world);
  const anna = await aSender('careful@x');
  const revoked = describeCertificate(pki.Certificate.import(Buffer.from(world.revoked.certificate)));
  const before = service.smtp.letters.length;
  const { errorMsgs } = await send(order(aLetter(anna), { encrypted: true, recipients: [revoked] }));
  expect(errorMsgs).toMatchObject([{ title: 'Сертификат Отозванный отозван: шифровать для него нельзя' }]);
  expect(service.smtp.letters).toHaveLength(before);
});

it('says of a sent letter what its signature is worth, not what the settings once said of the certificate', async () => {
  const anna = await aSender('expired@x');
  trustWorld(testWorld());
  // Overwrites the status with `true`, so the saved settings call an expired certificate valid.
  // The verdict on the sent letter must still be `bad`, which shows that it comes from the
  // signature and not from this field.
  const certificate = { ...describeCertificate(installHolder(testWorld().expired)), status: true };
  changeAccount(anna.accountId, { certificate: JSON.stringify(certificate) });
  await send(order(aLetter(anna), { sign: true }));
  const { stored } = await inFolder(anna, 'Sent');
  expect(previewToMail(stored).map((letter) => letterVerdict(letter).status)).toEqual(['bad']);
});

it('sends and keeps an attached file as it was attached, whatever is written into it meanwhile', async () => {
  const anna = await aSender('hasty@x');
  const path = aFile('PDF');
  const { size, mtime } = statSync(path);
  // Changes the file in the middle of the sending, when the signing certificate is fetched. The
  // replacement works once only, so the inner call reaches the real method and does not call
  // itself.
  vi.spyOn(certStore, 'certInfoToPem').mockImplementationOnce((item) => {
    writeFileSync(path, 'other');
    return certStore.certInfoToPem(item);
  });
  const attaches = [{ name: 'a.pdf', path, attached: { path, size, mtime } }];
  await send(order(aLetter(anna), { sign: true, attaches }));
  expect(String(service.smtp.letters.at(-1)!.source)).toContain(base64('PDF'));
  const { stored } = await inFolder(anna, 'Sent');
  // Checks the stored copy apart from the sent letter, since a second reading of the file for the
  // store would find `other` there.
  const kept = await dataBase.getMessageAttachments(stored[0]!.id);
  expect(kept).toMatchObject([{ filename: 'a.pdf', content: base64('PDF') }]);
});

it('keeps files in a draft as they were attached, whatever becomes of them since the draft had them', async () => {
  // Both contents are three bytes long and both files are called `a.pdf`, so neither name nor size
  // can tell which content belongs to which attachment.
  const anna = await aSender('tidy@x');
  // Two files from different folders, with the same name and size.
  const attaches = ['PDF', 'pdf'].map((text) => {
    const path = aFile(text);
    const { size, mtime } = statSync(path);
    return { name: 'a.pdf', path, attached: { path, size, mtime } };
  });
  const message = aLetter(anna);
  const { data } = await saveDraft(message, { attaches });
  rmSync(attaches[0]!.path);
  writeFileSync(attaches[1]!.path, 'list of salaries');
  // One file is gone and the other has been rewritten, yet the save succeeds without errors: the
  // draft named by `id` already holds both contents, and they are taken from there.
  const { errorMsgs } = await saveDraft({ ...message, id: data!.msgId!, content: 'Новое' }, { attaches });
  expect(errorMsgs).toEqual([]);
  const { stored } = await inFolder(anna, 'Drafts');
  expect(stored).toMatchObject([{ htmlBody: 'Новое' }]);
  const kept = await dataBase.getMessageAttachments(stored[0]!.id);
  expect(kept).toMatchObject([{ content: base64('PDF') }, { content: base64('pdf') }]);

  // A new letter has no earlier draft to take the content from. The file itself must be read, and
  // it no longer matches the three bytes noted when it was attached.
  const late = await saveDraft(aLetter(anna), { attaches: [attaches[1]!] });
  expect(late.errorMsgs).toMatchObject([{ title: 'Файл изменился после прикрепления: a.pdf' }]);
});
