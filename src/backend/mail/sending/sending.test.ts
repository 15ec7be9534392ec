import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { configureProvider } from '../../../../platform/crypto';
import { openssl, testFile, testWorld, tryOpenssl } from '../../../../platform/crypto/test/openssl';
import { aProviderFolder, installHolder } from '../../../../platform/crypto/test/providerFolder';
import { parseMessage } from '../../../../platform/mail/parseMessage';
import { closeScripted, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { startSmtp, type SentLetter } from '../../../../platform/mail/test/smtpServer';
import { bundled } from '../../../../test/bundled';
import { FolderFlag } from '../../../constants';
import { initNewMessage } from '../../../shared/mailMessages';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { PkiItem } from '../../../types/pkiItem';
import { mailListFunctions } from '../../backendDriver/functions/mailLists';
import { sendingFunctions } from '../../backendDriver/functions/sending';
import { describeCertificate } from '../../crypto/pkiItems';
import { logger } from '../../journal';
import { dataBase } from '../../singletons';
import { useMailServer } from '../mailServer.fixture';
import { settleAccount } from '../server/onLetter';
import { synchronizeAllMailAccounts } from '../sync/synchronizeAllMailAccounts';
import { buildAndSendMessage } from './buildAndSendMessage';
import { buildMessage } from './buildMessage';
import { sentCopies } from './keepCopy';

const { server, anAccount } = useMailServer();
let smtp: Awaited<ReturnType<typeof startSmtp>>;
/** What the service does with a letter; each test may say it. */
let deliver: (letter: SentLetter) => Promise<unknown>;
beforeEach(() => void (deliver = async () => {}));
let ivan: PkiItem;

beforeAll(async () => {
  configureProvider(aProviderFolder());
  ivan = describeCertificate(installHolder(testWorld().ivan));
  smtp = await startSmtp({ refused: 'nobody@x', deliver: (letter) => deliver(letter) });
});
afterAll(() => smtp.stop());
afterAll(closeScripted);

type Sender = Awaited<ReturnType<typeof aSender>>;

/** An account that can send, with a Sent folder on its server. */
async function aSender(email: string) {
  const account = await anAccount(email);
  const { accountId } = account;
  const { port } = smtp.server(email);
  dataBase.saveMailFolder({ path: 'Sent', flags: FolderFlag.FolderFlagSentMail }, accountId, 'Sent', 0);
  change(accountId, { smtpServer: 'localhost', smtpPort: port, certificate: JSON.stringify(ivan) });
  return { ...account, email, sent: dataBase.getFolderIdsByAccIdAndType(accountId, { SentMail: true })[0]! };
}

const change = (id: number, columns: object) =>
  dataBase.run(
    `UPDATE MailAccount SET ${Object.keys(columns).map((name) => `${name} = @${name}`)} WHERE id = @id`,
    { ...columns, id },
  );

let letters = 0;
const aLetter = ({ accountId }: Sender, changes: Partial<MailMessage> = {}): MailMessage => ({
  ...initNewMessage({ profileId: accountId, Message_ID: `${++letters}@host`, To: ['Борис <boris@x>'] }),
  Subject: 'Договор',
  content: '<p>Текст</p>',
  preview: 'Текст',
  ...changes,
});

const order = (message: MailMessage, changes: Partial<SendMessageParams> = {}): SendMessageParams => ({
  message,
  sign: false,
  encrypted: false,
  isDraft: false,
  ...changes,
});

async function send(params: SendMessageParams) {
  const { result } = await sendingFunctions.sendMessage(params);
  await sentCopies();
  return result!;
}

async function saveDraft(message: MailMessage, changes: Partial<SendMessageParams> = {}) {
  const { result } = await sendingFunctions.saveMessageDraft(order(message, { isDraft: true, ...changes }));
  return result!;
}

/** What the server and the store have in a folder. */
async function inFolder({ session, accountId }: Sender, path: string) {
  await session.folderStatusAsync(path);
  const onServer: Uint8Array[] = [];
  for (const { uid } of await session.fetchMessagesByUIDAsync(path, 1, 999))
    onServer.push(await session.fetchMessageByUIDAsync(path, uid));
  const folderId = dataBase.getFoldersForAccount(accountId).find(({ name }) => name === path)!.id;
  const listed = dataBase.getMessages({ accountId, folderId, offset: 0, count: 99 });
  return { onServer, stored: listed.map(({ id }) => dataBase.getPreviewById(id)!) };
}

const base64 = (text: string): string => Buffer.from(text).toString('base64');

const aFile = (content: string): string => {
  const path = join(mkdtempSync(join(tmpdir(), 'sending-')), 'a.pdf');
  writeFileSync(path, content);
  return path;
};

it('sends a draft that was saved many times, signed and encrypted, and keeps exactly what was sent', async () => {
  const [anna, boris] = [await aSender('anna@x'), await aSender('boris@x')];
  change(boris.accountId, { inDecryptedForm: 1 });
  deliver = ({ source }) => boris.session.appendMessageAsync('INBOX', { content: source }, 0);
  let message = aLetter(anna, { Bcc: ['secret@x'] });
  const attaches = [
    { name: 'счёт.pdf', path: aFile('PDF') },
    { name: 'знак.png', content: base64('PNG'), contentId: 'sign' },
  ];
  for (let time = 1; time <= 10; time++) {
    message = { ...message, content: `<img src="cid:sign">${time}` };
    const { data, errorMsgs } = await saveDraft(message, { attaches });
    expect(errorMsgs).toEqual([]);
    message = { ...message, id: data!.msgId! };
  }
  // Nobody has to wait for the answer before: the last version stays.
  const saves = ['<img src="cid:sign">11', '<img src="cid:sign">12'].map((content) =>
    saveDraft({ ...message, content }, { attaches }),
  );
  message = {
    ...message,
    content: '<img src="cid:sign">12',
    id: (await Promise.all(saves))[1]!.data!.msgId!,
  };
  const drafts = await inFolder(anna, 'Drafts');
  expect(drafts).toMatchObject({
    onServer: [{}],
    stored: [{ htmlBody: '<img src="cid:sign">12', bcc: 'secret@x', allFlags: 17, UID: 12, localMessage: 0 }],
  });
  expect((await parseMessage({ content: drafts.onServer[0]! }, '')).header.bcc).toEqual(['secret@x']);
  expect(await dataBase.getMessageAttachments(message.id)).toMatchObject([
    { filename: 'счёт.pdf', content: base64('PDF'), contentId: null },
    { filename: 'знак.png', content: base64('PNG'), contentId: 'sign' },
  ]);

  const sending = await send(order(message, { attaches, sign: true, encrypted: true, recipients: [ivan] }));
  expect(sending).toEqual({ data: { status: true, suberrors: [] } });
  const [{ source, to } = { source: Buffer.of(), to: [] }] = smtp.letters.slice(-1);
  expect(to).toEqual(['boris@x', 'secret@x']);
  expect(source.toString()).not.toContain('secret@x');
  expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
  const sent = await inFolder(anna, 'Sent');
  expect(sent.onServer.map(String)).toEqual([String(source)]);
  expect(sent.stored).toMatchObject([
    {
      htmlBody: '<img src="cid:sign">12',
      bcc: 'secret@x',
      isSigned: 1,
      verifyStatus: 1,
      containAttachments: 1,
      UID: 1,
    },
  ]);

  const { ivan: holder, chainFile } = testWorld();
  const keys = ['-recip', holder.certificateFile, '-inkey', holder.keyFile];
  const signed = openssl(['cms', '-decrypt', '-in', testFile('sent.eml', source), ...keys]);
  expect(tryOpenssl(['cms', '-verify', '-in', testFile('signed.eml', signed), '-CAfile', chainFile]).ok).toBe(
    true,
  );

  // What both accounts are synchronised with finds the letters where they are.
  for (const fastSync of [true, false, true]) await synchronizeAllMailAccounts(fastSync);
  expect(await inFolder(anna, 'Sent')).toEqual(sent);
  expect((await inFolder(anna, 'Drafts')).stored).toEqual([]);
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

it('tells of a letter what its receiver and the journal need to know, and nothing more', async () => {
  const [anna, boris] = [await aSender('head@x'), await aSender('other@x')];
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
  const message = aLetter(anna, {
    Message_ID: '1@ИВАН-ПК',
    In_Reply_To: '<read@x>',
    References: ['first@x', 'read@x'],
    enableReadReport: true,
    mailRead: true,
  });
  const tell = vi.spyOn(logger, 'info');
  const attaches = [{ name: 'тайна.txt', content: base64('секрет') }];
  await send(order(message, { attaches, sign: true, encrypted: true, recipients: [ivan] }));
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
  expect(JSON.stringify(lines)).not.toMatch(/Текст|тайна|secret/);
  expect([id, twinId].map((letter) => dataBase.getPreviewById(letter)?.sendReadReceipt)).toEqual([0, 1]);
  const header = String(smtp.letters.at(-1)!.source).split('\r\n\r\n')[0];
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
  expect(String(smtp.letters.at(-1)!.source)).toContain('Auto-Submitted: auto-generated\r\n');
  const { buildedMessage } = await buildMessage(aLetter(anna), { ...account, smtpServer: 'smtp.mail.ru' });
  expect(buildedMessage.header.from).toBe('head@x');
});

describe('a service that files sent letters by itself', () => {
  it.each([
    ['keeps one copy, with what only the sender knows', 0, { UID: 1, localMessage: 0 }],
    ['keeps none when letters are to stay on this device alone', 1, { UID: 0, localMessage: 1 }],
  ])('%s', async (_, eraseMailFromServer, place) => {
    const anna = await aSender(`filed${eraseMailFromServer}@x`);
    change(anna.accountId, { eraseMailFromServer });
    const filed = (source: Buffer) => Buffer.concat([Buffer.from('X-Filed: yes\r\n'), source]);
    deliver = ({ source }) => anna.session.appendMessageAsync('Sent', { content: filed(source) }, 1);
    const message = aLetter(anna, { Bcc: ['secret@x'] });
    const { data } = await saveDraft(message);
    await send(order({ ...message, id: data!.msgId! }));
    const { onServer, stored } = await inFolder(anna, 'Sent');
    expect(stored).toMatchObject([{ ...place, bcc: 'secret@x', htmlBody: '<p>Текст</p>' }]);
    const source = await dataBase.getSourceMessage(stored[0]!.id);
    expect(String(source)).toMatch(/^X-Filed/);
    expect(onServer.map(String)).toEqual(eraseMailFromServer ? [] : [String(source)]);
    expect(await inFolder(anna, 'Drafts')).toEqual({ onServer: [], stored: [] });
  });
});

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
    'nobody to encrypt for',
    { params: { encrypted: true, recipients: [] } },
    { title: 'Не у всех получателей есть сертификат для шифрования' },
  ],
  [
    'a missing attachment',
    { params: { attaches: [{ name: 'a.pdf', path: '/none' }] } },
    { title: 'Не удалось получить вложение a.pdf' },
  ],
])(
  'leaves the draft and says that nothing was sent: %s',
  async (what, { account, ...hindrance }, expected) => {
    const anna = await aSender(`${what.replaceAll(' ', '-')}@x`);
    const message = aLetter(anna, hindrance.message);
    const { data } = await saveDraft(message);
    if (account) change(anna.accountId, account);
    const before = smtp.letters.length;
    const { errorMsgs, ...rest } = await send(order({ ...message, id: data!.msgId! }, hindrance.params));
    expect(rest).toEqual({ data: { status: false, suberrors: [] } });
    expect(errorMsgs).toMatchObject([{ ...expected, operation: 'Отправление письма' }]);
    expect(errorMsgs![0]).not.toHaveProperty('sent');
    expect(smtp.letters).toHaveLength(before);
    expect((await inFolder(anna, 'Drafts')).onServer).toHaveLength(1);
    expect((await inFolder(anna, 'Sent')).stored).toEqual([]);
  },
);

it('can be sent once more when the server has not said whether it took the letter', async () => {
  const anna = await aSender('answer@x');
  const { server } = await serveScript('smtp', { '.': 'END' });
  const { smtpPort } = dataBase.getMailAccount(anna.accountId);
  const message = aLetter(anna);
  const { data } = await saveDraft(message);
  change(anna.accountId, { smtpPort: server.port });
  const params = order({ ...message, id: data!.msgId! });
  expect((await send(params)).errorMsgs).toMatchObject([{ title: 'Ошибка соединения' }]);
  expect((await inFolder(anna, 'Drafts')).stored).toHaveLength(1);
  change(anna.accountId, { smtpPort });
  expect((await send(params)).errorMsgs).toBeUndefined();
  expect((await inFolder(anna, 'Sent')).onServer).toHaveLength(1);
  expect((await inFolder(anna, 'Drafts')).stored).toEqual([]);
});

it('logs in with the address, and with the login where that is refused', async () => {
  const anna = await aSender('login@x');
  const { server, heard } = await serveScript('smtp', { AUTH: '535 5.7.8 no' });
  change(anna.accountId, { smtpPort: server.port, login: 'anna' });
  await send(order(aLetter(anna)));
  const logins = heard.filter((line) => line.startsWith('AUTH')).map((line) => line.split(' ')[2]!);
  expect(logins.map((login) => Buffer.from(login, 'base64').toString().split('\0')[1])).toEqual([
    'login@x',
    'anna',
  ]);
});

describe('a letter that has gone out counts as sent', () => {
  it('without a folder for its copy', async () => {
    const anna = await aSender('nowhere@x');
    dataBase.run('UPDATE Folder SET flags = 0 WHERE id = ?', anna.sent);
    const { errorMsgs } = await send(order(aLetter(anna)));
    expect(errorMsgs).toMatchObject([{ title: /Письмо было отправлено без сохранения/, sent: true }]);
  });

  it('when there is no room for its copy; then the draft stays', async () => {
    const anna = await aSender('full@x');
    const message = aLetter(anna);
    const { data } = await saveDraft(message);
    vi.spyOn(dataBase, 'messageSave').mockRejectedValueOnce(new Error('database or disk is full'));
    const { errorMsgs } = await send(order({ ...message, id: data!.msgId! }));
    expect(errorMsgs).toMatchObject([
      { title: 'Письмо отправлено. Не удалось сохранить сообщение', sent: true },
    ]);
    expect((await inFolder(anna, 'Drafts')).stored).toHaveLength(1);
  });

  it('when the server of its copy cannot be reached: the copy is kept here', async () => {
    const anna = await aSender('cut@x');
    const message = aLetter(anna);
    change(anna.accountId, { imapPort: 1 });
    const { data } = await saveDraft(message);
    const { errorMsgs } = await send(order({ ...message, id: data!.msgId! }));
    const title = 'Письмо отправлено. Не удалось сохранить на сервере: Ошибка соединения';
    expect(errorMsgs).toMatchObject([{ title, sent: true }]);
    expect((await inFolder(anna, 'Sent')).stored).toMatchObject([{ localMessage: 1, UID: 0 }]);
    expect((await inFolder(anna, 'Drafts')).stored).toEqual([]);
  });
});

it('files letters of a POP3 account on this device', async () => {
  const anna = await aSender('pop@x');
  change(anna.accountId, { incomeProtocol: 'pop', imapPort: 1 });
  const message = aLetter(anna);
  const { data } = await saveDraft(message);
  const sending = await send(order({ ...message, id: data!.msgId! }));
  expect(sending.data).toMatchObject({
    status: true,
    profileChanges: { folderChanges: [{ folderId: anna.folders.Drafts }, { folderId: anna.sent }] },
  });
  const source = String(smtp.letters.at(-1)!.source);
  const [copy] = (await inFolder(anna, 'Sent')).stored;
  expect(String(await dataBase.getSourceMessage(copy!.id))).toBe(source);
  expect((await inFolder(anna, 'Drafts')).stored).toEqual([]);
});

it('keeps a draft without a connection, in one version, and gives it to the server with the next one', async () => {
  const anna = await aSender('offline@x');
  const message = aLetter(anna, { To: ['Иванов, Иван <boris@x>'] });
  const first = await saveDraft(message);
  const { imapPort } = dataBase.getMailAccount(anna.accountId);
  change(anna.accountId, { imapPort: 1 });
  let id = first.data!.msgId!;
  for (const content of ['1', '2', '3']) {
    const { data, errorMsgs } = await saveDraft({ ...message, id, content });
    expect(errorMsgs).toMatchObject([{ title: 'Не удалось сохранить на сервере. Ошибка соединения' }]);
    id = data!.msgId!;
  }
  // The server still has the first one.
  const versions = (await inFolder(anna, 'Drafts')).stored.map(({ htmlBody }) => htmlBody);
  expect(versions.sort()).toEqual(['3', '<p>Текст</p>']);
  change(anna.accountId, { imapPort });
  await saveDraft({ ...message, id, content: '4' });
  expect(await inFolder(anna, 'Drafts')).toMatchObject({
    onServer: [{}],
    stored: [{ htmlBody: '4', to: 'Иванов Иван <boris@x>' }],
  });
});

describe('a process that is killed', () => {
  let program: string;
  beforeAll(async () => void (program = await bundled(join(import.meta.dirname, 'cutOff.fixture.ts'))));
  afterAll(() => rmSync(dirname(program), { recursive: true }));

  /** Saves a draft, then saves it again or sends it in another process, which ends with the step. */
  async function cutOff(step: string, isDraft: boolean) {
    const anna = await aSender(`${step}-${isDraft}@x`);
    const message = aLetter(anna);
    const { data } = await saveDraft(message);
    const changed = { ...message, id: data!.msgId!, content: 'Новое' };
    const child = spawn(process.execPath, [program, step, JSON.stringify(order(changed, { isDraft }))], {
      stdio: 'ignore',
    });
    expect(await once(child, 'exit')).toEqual([null, 'SIGKILL']);
    expect(await settleAccount(server.sessions, anna.accountId)).toEqual([]);
    return { anna, changed };
  }

  it.each(['messageSave', 'appendMessageAsync', 'deleteManyAsync'])(
    'after %s has not lost what was written last; the next save leaves one version',
    async (step) => {
      const { anna, changed } = await cutOff(step, true);
      expect((await inFolder(anna, 'Drafts')).stored.map(({ htmlBody }) => htmlBody)).toContain('Новое');
      expect((await saveDraft(changed)).errorMsgs).toEqual([]);
      expect(await inFolder(anna, 'Drafts')).toMatchObject({
        onServer: [{}],
        stored: [{ htmlBody: 'Новое' }],
      });
    },
  );

  it.each(['sendMessageOperation', 'messageSave', 'appendMessageAsync'])(
    'after %s has kept the letter that has gone out: as a draft, or once in the Sent folder',
    async (step) => {
      const { anna } = await cutOff(step, false);
      const [drafts, sent] = [await inFolder(anna, 'Drafts'), await inFolder(anna, 'Sent')];
      if (step === 'sendMessageOperation') expect(drafts.stored).toHaveLength(1);
      else expect(sent.stored).toMatchObject([{ htmlBody: 'Новое' }]);
      expect(sent.onServer.length).toBe(sent.stored.filter(({ localMessage }) => !localMessage).length);
    },
  );
});
