import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { closeScripted, serveScript, type Script } from '../../../../platform/mail/test/scriptedServer';
import { buildBundle } from '../../../../test/buildBundle';
import { causeInWords } from '../../../shared/text/causeInWords';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailingSettings } from '../../../types/mailRules';
import type { CommonPushes } from '../../../types/messages';
import { logger } from '../../journal';
import { isSignatureOfOther } from '../../crypto/detachedContent';
import { dataBase } from '../../singletons';
import { changeAccount, inFolder, useSenders } from '../sending/senders.fixture';
import { replaceConstants } from './letterWithFile';
import { Mailer } from './Mailer';

vi.mock('../../crypto/detachedContent', { spy: true });

const pushed = vi.hoisted(() => [] as [string, unknown][]);
vi.mock('../../channel/workerMessages', () => ({
  sendMessageToRenderer: (name: string, data: unknown) => void pushed.push([name, data]),
}));
const failures = () =>
  pushed.flatMap(([name, data]) =>
    name === 'autoMailingErrors' ? (data as CommonPushes['autoMailingErrors']) : [],
  );

const { service, aSender } = useSenders();
let anna: Awaited<ReturnType<typeof aSender>>;
afterAll(closeScripted);
beforeAll(async () => void (anna = await aSender('anna@office.ru')));

/** Parent of the folders of a test, of which "new" is watched. */
let root: string;
const at = (...path: string[]): string => join(root, ...path);
const put = (name: string, content = name, folder = 'new') => {
  const path = at(folder, name);
  writeFileSync(path, content);
  utimesSync(path, 1e9, 1e9);
};

const setMailings = (...changes: Partial<MailingSettings>[]) =>
  dataBase.saveMailingSettings(
    anna.accountId,
    changes.map((change, index) => ({
      id: `mailing ${index}`,
      enable: true,
      name: 'Отчёты',
      foldersPaths: [{ value: at('new') }],
      subject: '[filename] [date]',
      recipients: [{ email: 'boris@office.ru' }],
      messageText: 'Файл:\n<b>[filename]</b>',
      messageTextSignId: 'default',
      enableDeliveryReport: false,
      enableReadReport: false,
      sentFileActions: 'move',
      folderPathForProcessed: at('done'),
      errorFileActions: 'leave',
      folderPathForErrors: at('failed'),
      error: false,
      ...change,
    })),
  );

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'mailings-'));
  for (const name of ['new', 'done', 'failed']) mkdirSync(at(name));
  setMailings({});
  service.smtp.letters.length = pushed.length = 0;
});

const aMailer = (settle?: () => Promise<void>) => new Mailer(1e9, 1e9, settle);

it('sends each file of a watched folder once, and takes it away', async () => {
  const tell = vi.spyOn(logger, 'info');
  mkdirSync(at('new', 'folder'));
  const notMeant = [
    '.~lock.акт.odt#',
    '.акт.pdf.KoKcIn',
    'Thumbs.db',
    'акт.pdf.crdownload',
    '~$акт.docx',
    'скан.TMP',
  ];
  for (const name of ['<i>акт.pdf', ...notMeant]) put(name);
  put('<i>акт.pdf', 'old', 'done');
  const mailer = aMailer();
  await Promise.all([mailer.performSync(), mailer.performSync()]);
  await mailer.performSync();
  expect(service.smtp.letters).toHaveLength(1);
  expect(String(service.smtp.letters[0]!.source)).toContain('Auto-Submitted: auto-generated\r\n');
  expect(readdirSync(at('new')).sort()).toEqual([...notMeant, 'folder'].sort());
  expect(readdirSync(at('done')).sort()).toEqual(['<i>акт(1).pdf', '<i>акт.pdf']);
  expect((await inFolder(anna, 'Sent')).stored[0]).toMatchObject({
    subject: `<i>акт.pdf ${timestampOf().slice(0, 10)}`,
    htmlBody: 'Файл:<br /><b>&lt;i&gt;акт.pdf</b>',
    plainText: 'Файл:\n<i>акт.pdf',
    containAttachments: 1,
  });
  expect(tell.mock.calls.map(([line]) => line)).toMatchObject([
    { title: 'Отправлены файлы', text: 'Файл "<i>акт.pdf отправлен получателям:\n\n - boris@office.ru\n\n' },
  ]);
  // There may be more messages when the server gets the copy of the letter.
  expect(pushed[0]).toMatchObject(['autoSyncMail', { data: [{ status: true }] }]);
});

it('puts name and time into texts, the name first', () => {
  const text = replaceConstants('[filename] [datetime] [Date]', '$& [date]', '2026-05-02 10:11:12');
  expect(text).toBe('$& 2026-05-02 2026-05-02 10:11:12 [Date]');
});

it('waits for a file until it is complete, and sends what has come in its place meanwhile', async () => {
  for (const name of ['growing', 'complete']) writeFileSync(at('new', name), name);
  service.deliver = async () => put('complete', 'new version');
  const mailer = aMailer(async () => appendFileSync(at('new', 'growing'), '...'));
  await mailer.performSync();
  expect(service.smtp.letters).toHaveLength(1);
  expect(readdirSync(at('new')).sort()).toEqual(['complete', 'growing']);
  service.deliver = async () => {};
  await aMailer(async () => {}).performSync();
  expect(service.smtp.letters).toHaveLength(3);
  expect(readdirSync(at('done')).sort()).toEqual(['complete', 'growing']);
});

it('leaves what comes in the place of a sent file while that is compared with others where it goes', async () => {
  put('a.txt', 'другой', 'done');
  put('a.txt.sig', 'подпись');
  vi.mocked(isSignatureOfOther).mockImplementationOnce(async () => {
    put('a.txt.sig', 'новая подпись');
    return false;
  });
  await aMailer().performSync();
  expect([readdirSync(at('new')), readdirSync(at('done'))]).toEqual([['a.txt.sig'], ['a.txt']]);
});

it('says once which files it does not send, as links and those whose names are not in UTF-8', async () => {
  put('secret.key', 'secret', 'done');
  symlinkSync(at('done', 'secret.key'), at('new', 'link'));
  symlinkSync(at('done'), at('new', 'folder'));
  writeFileSync(Buffer.concat([Buffer.from(at('new/')), Buffer.from([0xe0, 0xea, 0xf2])]), 'акт');
  put('a');
  const mailer = aMailer();
  for (let pass = 0; pass < 2; pass++) await mailer.performSync();
  expect(service.smtp.letters).toHaveLength(1);
  expect(failures().map(({ text }) => text)).toEqual([
    expect.stringContaining('"link" не отправлен: это ссылка'),
    expect.stringContaining('\ufffd" не отправлен'),
  ]);
});

it('says that a file goes out with one mailing alone when two watch its folder', async () => {
  setMailings({}, { recipients: [{ email: 'vera@office.ru' }], foldersPaths: [{ value: at('new', '.') }] });
  const mailer = aMailer();
  for (const name of ['a', 'b']) {
    put(name);
    await mailer.performSync();
  }
  expect(service.smtp.letters).toHaveLength(2);
  expect(failures()).toMatchObject([
    { idMailing: 'mailing 1', text: expect.stringContaining(at('new')) as string },
  ]);
});

it('journals each file before it sends the next: a pass may take hours, and its process may be killed', async () => {
  for (const name of ['a', 'b']) put(name);
  const journal = vi.spyOn(logger, 'info').mockClear();
  const linesBefore: number[] = [];
  service.deliver = async () => void linesBefore.push(journal.mock.calls.length);
  await aMailer().performSync();
  expect(linesBefore).toEqual([0, 1]);
});

it('sends nothing more once the user has stopped a mailing or changed whom it is for', async () => {
  for (const name of ['a', 'b', 'c']) put(name);
  service.deliver = async () =>
    setMailings({ recipients: [{ email: 'vera@office.ru' }], enable: service.smtp.letters.length < 2 });
  await aMailer().performSync();
  expect(service.smtp.letters.map(({ to }) => to)).toEqual([['boris@office.ru'], ['vera@office.ru']]);
  expect(readdirSync(at('new'))).toEqual(['c']);
});

it('says once that files wait while the server does not let the account in', async () => {
  setMailings({}, { enable: false });
  put('a');
  changeAccount(anna.accountId, { errorCount: 3 });
  const mailer = aMailer();
  for (let pass = 0; pass < 2; pass++) await mailer.performSync();
  changeAccount(anna.accountId, { errorCount: 0 });
  expect(failures()).toMatchObject([
    { idMailing: 'mailing 0', text: expect.stringMatching(/"Отчёты" ждут.*anna@office.ru/) as string },
  ]);
  await mailer.performSync();
  expect(readdirSync(at('done'))).toEqual(['a']);
});

it('says once in the window that whole passes fail, and goes on with the next', async () => {
  put('a');
  const mailer = aMailer();
  const reading = vi.spyOn(dataBase, 'getWaitingMailings').mockImplementation(() => {
    throw new Error('disk I/O error');
  });
  for (const _ of [1, 2]) await mailer.performSync();
  reading.mockRestore();
  const errors = [{ title: 'Не удалось выполнить рассылки' }];
  expect(pushed).toMatchObject([['routeErrors', { route: '/mail', errors }]]);
  await mailer.performSync();
  expect(readdirSync(at('done'))).toEqual(['a']);
});

it('does not keep the program from ending while a file may still be written', async () => {
  writeFileSync(at('new', 'scan'), 'page 1');
  const mailer = aMailer();
  const pass = mailer.performSync();
  await mailer.Shutdown();
  await pass;
  expect(service.smtp.letters).toEqual([]);
});

describe('a file whose letter has gone out', () => {
  it('does not go round between two mailings', async () => {
    const back = { foldersPaths: [{ value: at('done') }], folderPathForProcessed: at('new') };
    setMailings({}, back);
    put('a');
    const mailer = aMailer();
    for (let pass = 0; pass < 3; pass++) await mailer.performSync();
    expect(service.smtp.letters).toHaveLength(1);
    expect(failures()).toMatchObject([
      { text: expect.stringMatching(/из которой файлы отправляются/) as string },
    ]);
  });

  it.each<[string, Partial<MailingSettings>, RegExp]>([
    ['cannot be moved', { folderPathForProcessed: '/none' }, /^Ошибка перемещения \(move\) файла "a":\n\n/],
    ['has nowhere to go', { folderPathForProcessed: '' }, /не указана папка/],
    ['would come back', { folderPathForProcessed: '' }, /из которой файлы отправляются/],
  ])('is not sent again when it %s', async (what, changes, text) => {
    setMailings({
      ...changes,
      ...(what === 'would come back' && { folderPathForProcessed: at('new', '.') }),
    });
    put('a');
    // If the database cannot store the failure, it is kept in memory.
    vi.spyOn(dataBase, 'registerUndeletedMailingFile').mockReturnValueOnce({ title: 'Диск полон' });
    const mailer = aMailer();
    for (let pass = 0; pass < 3; pass++) await mailer.performSync();
    expect(failures()).toMatchObject([
      { idMailing: 'mailing 0', text: expect.stringMatching(text) as string },
      { title: 'Диск полон' },
    ]);
    expect(service.smtp.letters).toHaveLength(1);
    put('a', 'the report of the next day');
    await mailer.performSync();
    await mailer.performSync();
    expect(service.smtp.letters).toHaveLength(2);
    rmSync(at('new', 'a'));
    await mailer.performSync();
    put('a');
    await mailer.performSync();
    expect(service.smtp.letters).toHaveLength(3);
  });

  it('is not sent again when the drive with its folder was not connected for a while', async () => {
    setMailings({ folderPathForProcessed: '/none' });
    put('a');
    await aMailer().performSync();
    renameSync(at('new'), at('drive'));
    // The empty folder that the system shows for an unmounted drive.
    mkdirSync(at('new'));
    await aMailer().performSync();
    rmdirSync(at('new'));
    renameSync(at('drive'), at('new'));
    await aMailer().performSync();
    expect(service.smtp.letters).toHaveLength(1);
  });

  it('is taken away although the copy of the letter was not kept', async () => {
    put('a');
    const { imapPort } = dataBase.getMailAccount(anna.accountId);
    changeAccount(anna.accountId, { imapPort: 1 });
    await aMailer().performSync();
    changeAccount(anna.accountId, { imapPort });
    expect(readdirSync(at('done'))).toEqual(['a']);
    expect(failures()).toMatchObject([{ title: expect.stringMatching(/^Письмо отправлено/) as string }]);
  });
});

describe('a file whose letter has not gone out', () => {
  it.each<[string, Script | undefined, RegExp]>([
    ['cannot be reached', undefined, /Code error: 1$/],
    ['puts the letter off', { RCPT: '450 4.7.0 try again in 5 minutes' }, /в папке.*try again/s],
    ['has taken enough for today', { '.': '550 5.4.5 daily limit' }, /в папке.*daily limit/s],
    ['refuses the login', { AUTH: '535 5.7.8 no' }, /Code error: 5$/],
    ['takes nothing from the sender', { MAIL: '550 5.4.5 daily limit' }, /Code error: 30$/],
    ['wants another login first', { MAIL: '530 5.7.0 log in' }, /Code error: 5$/],
  ])('waits while the server %s, and is told when that goes on', async (_, script, text) => {
    const { smtpPort } = dataBase.getMailAccount(anna.accountId);
    setMailings({ errorFileActions: 'delete' });
    put('a');
    changeAccount(anna.accountId, {
      smtpPort: script ? (await serveScript('smtp', script)).server.port : 1,
    });
    const mailer = aMailer();
    await mailer.performSync();
    expect(failures()).toEqual([]);
    for (let pass = 0; pass < 2; pass++) await mailer.performSync();
    expect(failures()).toMatchObject([{ text: expect.stringMatching(text) as string }]);
    changeAccount(anna.accountId, { smtpPort });
    await mailer.performSync();
    expect(readdirSync(at('done'))).toEqual(['a']);
  });

  it('is told of once while no server can be reached, although each pass tries another', async () => {
    const { smtpPort } = dataBase.getMailAccount(anna.accountId);
    changeAccount(anna.accountId, { smtpPort: 1 });
    for (const name of ['a', 'b', 'c']) put(name);
    const mailer = aMailer();
    for (const told of [0, 1, 1, 1, 1]) {
      await mailer.performSync();
      expect(failures()).toHaveLength(told);
    }
    changeAccount(anna.accountId, { smtpPort });
  });

  it('is told of again when another has come under its name', async () => {
    const { smtpPort } = dataBase.getMailAccount(anna.accountId);
    const { server } = await serveScript('smtp', { RCPT: '450 4.7.0 try again' });
    changeAccount(anna.accountId, { smtpPort: server.port });
    const mailer = aMailer();
    for (const day of [1, 2]) {
      put('report');
      utimesSync(at('new', 'report'), day, day);
      for (let pass = 0; pass < 3; pass++) await mailer.performSync();
      expect(failures()).toHaveLength(day);
    }
    changeAccount(anna.accountId, { smtpPort });
  });

  it('keeps no other waiting when it is the server that breaks off each time', async () => {
    const { smtpPort } = dataBase.getMailAccount(anna.accountId);
    const { server } = await serveScript('smtp', { 'Subject: large': 'END' });
    changeAccount(anna.accountId, { smtpPort: server.port });
    setMailings({ subject: '[filename]' });
    for (const name of ['a', 'large', 'small']) put(name, name.repeat(2_000_000));
    const mailer = aMailer();
    for (let pass = 0; pass < 2; pass++) await mailer.performSync();
    changeAccount(anna.accountId, { smtpPort });
    expect(readdirSync(at('new'))).toEqual(['large']);
  });

  it('is tried again, moved or deleted when the server refuses it, and that is told once', async () => {
    const recipients = [{ email: 'nobody@x' }];
    const folders = ['left', 'moved', 'deleted'];
    for (const name of folders) {
      mkdirSync(at(name));
      put('a', 'a', name);
    }
    const actions = ['leave', 'move', 'delete'] as const;
    setMailings(
      ...actions.map((errorFileActions, index) => ({
        recipients,
        errorFileActions,
        foldersPaths: [{ value: at('gone', folders[index]!) }, { value: at(folders[index]!) }],
      })),
    );
    const mailer = aMailer();
    await mailer.performSync();
    await mailer.performSync();
    expect([...folders, 'failed'].map((name) => readdirSync(at(name)))).toEqual([['a'], [], [], ['a']]);
    const refused = 'Ошибка отправки файла в сообщении';
    const gone = 'Ошибка автоматической отправки';
    const titles = failures().map(({ title }) => title);
    expect(titles.sort()).toEqual([gone, gone, gone, refused, refused, refused]);
    // The window says why.
    for (const failure of failures().filter(({ title }) => title === refused))
      expect(causeInWords(failure)).toMatch(/"a".*Ответ сервера.*nobody@x/s);
  });

  it('keeps no other waiting for ever when there is no room for its letter', async () => {
    dataBase.run(`CREATE TRIGGER noRoom BEFORE INSERT ON MailingUnderWay WHEN NEW.path LIKE '%large'
      BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
    for (const name of ['large', 'small']) put(name);
    const mailer = aMailer();
    for (let pass = 0; pass < 2; pass++) await mailer.performSync();
    dataBase.run('DROP TRIGGER noRoom');
    expect(readdirSync(at('new'))).toEqual(['large']);
  });

  it('stays where it is when the store cannot remember that it is sent', async () => {
    put('a');
    setMailings({ errorFileActions: 'delete' });
    vi.spyOn(dataBase, 'beginMailing').mockImplementationOnce(() => {
      throw new Error('database or disk is full');
    });
    const mailer = aMailer();
    await mailer.performSync();
    expect(service.smtp.letters).toEqual([]);
    expect(failures()).toMatchObject([{ text: 'database or disk is full' }]);
    await mailer.performSync();
    expect(readdirSync(at('done'))).toEqual(['a']);
  });
});

it('leaves a file to the user when the server does not say whether it takes the letter', async () => {
  put('a');
  const { smtpPort } = dataBase.getMailAccount(anna.accountId);
  const { server } = await serveScript('smtp', { '.': 'END' });
  changeAccount(anna.accountId, { smtpPort: server.port });
  const mailer = aMailer();
  await mailer.performSync();
  changeAccount(anna.accountId, { smtpPort });
  await mailer.performSync();
  expect(failures()).toMatchObject([{ text: expect.stringMatching(/неизвестно, получено ли/) as string }]);
  expect([readdirSync(at('new')), service.smtp.letters]).toEqual([['a'], []]);
});

describe('a process that is killed', () => {
  let program: string;
  beforeAll(async () => void (program = await buildBundle(join(import.meta.dirname, 'cutOff.fixture.ts'))));
  afterAll(() => rmSync(dirname(program), { recursive: true }));

  it.each([
    ['before it has sent a file, sends it', 'isfileRegisteredAsMailingFileError', 1, []],
    ['when nobody knows whether the server has the letter, leaves it to the user', 'beginMailing', 0, ['a']],
    ['when the letter has gone out without a copy, too', 'sendMessageOperation', 1, ['a']],
    ['before it has taken the file away, takes it away', 'messageSave', 1, []],
  ])('%s', async (_, step, letters, left) => {
    put('a');
    const child = spawn(process.execPath, [program, step], { stdio: 'ignore' });
    expect(await once(child, 'exit')).toEqual([null, 'SIGKILL']);
    const mailer = aMailer();
    for (let pass = 0; pass < 2; pass++) await mailer.performSync();
    expect(service.smtp.letters).toHaveLength(letters);
    expect(readdirSync(at('new'))).toEqual(left);
    expect(failures()).toHaveLength(left.length);
    // Another file of the same name must still be sent.
    renameSync(at(left.length > 0 ? 'new' : 'done', 'a'), at('a'));
    await mailer.performSync();
    put('a', 'another');
    await mailer.performSync();
    expect(service.smtp.letters).toHaveLength(letters + 1);
  });
});
