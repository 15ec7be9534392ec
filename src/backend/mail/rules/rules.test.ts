/*
 * Runs mail rules from delivery to result and checks what they have sent, moved, saved and
 * reported. A test sets rules, writes letters and synchronizes, or applies the rules to stored
 * letters, and then reads the SMTP log, the stored folders or the messages caught in `pushed`.
 * Attachments are saved in the background and slow rules may outlast a sync, so such results are
 * polled for. The accounts are shared by all tests: a changed port or encryption setting has to be
 * put back, while rules and `service.deliver` are reset before each test.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { MailError } from '../../../../platform/mail/connection/MailError';
import { closeScripted, neverGiveUp, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { parseMessage } from '../../../../platform/mail/parseMessage';
import { POPSession } from '../../../../platform/mail/pop3/POPSession';
import { ONE_DAY } from '../../../constants';
import type { RuleCondition } from '../../../types/mailRules';
import type { CommonPushes } from '../../../types/messages';
import { mailRuleFunctions } from '../../backendDriver/functions/mailRules';
import { dataBase } from '../../singletons';
import { aLetter, changeAccount, inFolder, order, send } from '../sending/senders.fixture';
import { runWaitingRules } from '../sync/processing/runRules';
import { synchronizeAllMailAccounts } from '../sync/synchronizeAllMailAccounts';
import { aRule, useRules, withFiles } from './rules.fixture';

/**
 * `vi.mock` is moved above the other statements, so an ordinary constant might not be initialised
 * yet when the mocked function is called.
 */
const pushed = vi.hoisted(() => [] as [string, unknown][]);
vi.mock('../../channel/workerMessages', () => ({
  sendMessageToRenderer: (name: string, data: unknown) => void pushed.push([name, data]),
}));
/**
 * Returns the data of each push with the wanted name. The length counts pushes, not errors,
 * because one push may hold several errors.
 */
const failuresIn = <K extends 'ruleErrors' | 'routeErrors'>(wanted: K) =>
  pushed.flatMap(([name, data]) => (name === wanted ? [data as CommonPushes[K]] : []));

const { server, service, aSender, people, setRules, write, synchronize, sent } = useRules(pushed);
type Sender = Awaited<ReturnType<typeof aSender>>;
let anna: Sender;
let boris: Sender;
// Must stay below the `useRules` call: its `beforeAll` hook fills `people`, and this one reads the
// result.
beforeAll(() => void ({ anna, boris } = people));

/**
 * A folder leaves the list when its last job is forgotten, whether the files were saved or failed
 * for good. With an unreachable folder the jobs stay, and this wait would time out.
 */
const allIsSavedTo = (folder: string) =>
  expect.poll(() => dataBase.getFoldersToSaveTo()).not.toContain(folder);

/** Finds a letter by its subject, because several may be sent within one second. */
const sentByAnna = async (subject: string) =>
  (await inFolder(anna, 'Sent')).stored.find((letter) => letter.subject === subject);

describe('letters that rules write', () => {
  // The angle brackets and the line break show whether the text is escaped and converted on its
  // way into HTML.
  const autoReply = { autoReply: true, autoReplyMessage: 'Я в отпуске <до мая>\nИван' };

  it('do not keep new mail waiting when their server says nothing', async () => {
    setRules(anna, autoReply);
    const { smtpPort } = dataBase.getMailAccount(anna.accountId);
    // The server never replies to AUTH, so the answer to the first letter hangs. If a sync waited
    // for answers without limit, the second letter would not arrive.
    const { server: silent } = await serveScript('smtp', { AUTH: 'SILENCE' });
    changeAccount(anna.accountId, { smtpPort: silent.port });
    neverGiveUp();
    for (const subject of ['Первое', 'Второе']) {
      await write(['anna@office.ru'], subject);
      await synchronizeAllMailAccounts(true);
    }
    // Read while the silent server is still open. Once it is closed, the hanging answers can end,
    // and the check would no longer prove that mail came in meanwhile.
    const subjects = (await inFolder(anna, 'INBOX')).stored.map(({ subject }) => subject);
    closeScripted();
    expect(subjects).toEqual(expect.arrayContaining(['Первое', 'Второе']));
    await expect.poll(() => dataBase.getLettersForRules(anna.accountId, 1)).toEqual([]);
    // Restore the port only now, or else a pending answer would be sent during the next test.
    changeAccount(anna.accountId, { smtpPort });
  });

  it('answer people once, from each account that was written to', async () => {
    setRules(anna, autoReply);
    changeAccount(anna.accountId, {
      signParams: JSON.stringify([{ id: '1', signTextHtml: '<p>С уважением</p>', default: true }]),
    });
    await write(['Анна <Anna@office.ru>', 'anna@office.ru', 'else@office.ru', 'boris@office.ru'], 'Договор');
    await synchronize();
    expect(sent()).toEqual(['anna@office.ru > karl@office.ru', 'boris@office.ru > karl@office.ru']);
    expect(await sentByAnna('Договор')).toMatchObject({
      htmlBody:
        '<p>anna@office.ru<br /><br />Я в отпуске &lt;до мая&gt;<br />Иван<br /><br /></p><p>С уважением</p>',
    });
    expect(String(service.smtp.letters[0]!.source)).toContain('Auto-Submitted: auto-replied\r\n');
    // 'none' leaves out the signature even though the account has a default one, so the body ends
    // with the paragraph of the message.
    setRules(anna, { ...autoReply, autoReplySignId: 'none' });
    await write(['anna@office.ru'], 'Акт');
    await synchronize();
    const unsigned = await sentByAnna('Акт');
    expect(unsigned!.htmlBody).toMatch(/<br \/><br \/><\/p>$/);
  });

  it('join the conversation only when somebody answers them, also those of another computer', async () => {
    setRules(anna, autoReply);
    await write(['anna@office.ru'], 'Встреча', 'Message-ID: <meeting@x>');
    await synchronize();
    const ours = await sentByAnna('Встреча');
    // Imitates an answer that a program on another device has sent and stored in Sent. It refers
    // to the question, so only `Auto-Submitted` tells that it should stay out of the conversation
    // for now.
    const head = ['Message-ID: <phone@x>', 'From: Анна <Anna@office.ru>', 'Auto-Submitted: auto-replied'];
    const content = Buffer.from([...head, 'References: <meeting@x>', 'Subject: Phone', '', 'x'].join('\r\n'));
    await anna.session.appendMessageAsync('Sent', { content }, 0);
    await synchronizeAllMailAccounts(false);
    const theirs = await sentByAnna('Phone');
    const question = (await inFolder(anna, 'INBOX')).stored.find(
      ({ messageId }) => messageId === 'meeting@x',
    );
    const threads = () =>
      [question, ours, theirs].map((letter) => dataBase.getMessagePreviewInfoById(letter!.id)!.threadId);
    // Before anybody writes back, the question and the two automatic answers are three separate
    // threads.
    expect(new Set(threads()).size).toBe(3);
    // The reply refers to the question and to our answer, which therefore joins the thread of the
    // question. It does not mention <phone@x>, so that answer stays apart.
    await write(['anna@office.ru'], 'Re: Встреча', `References: <meeting@x> <${ours!.messageId}>`);
    await synchronize();
    const [asked, answered, apart] = threads();
    expect(answered).toBe(asked);
    expect(apart).not.toBe(asked);
  });

  it('answer stored letters of the last week, while older ones are only passed on', async () => {
    // One day beyond the week in which stored letters are still answered.
    const old = new Date(Date.now() - 8 * ONE_DAY).toUTCString();
    await write(['anna@office.ru'], 'Offer 1', `Date: ${old}`);
    await write(['anna@office.ru'], 'Offer 2');
    await synchronize();
    const forward = { autoForward: true, autoForwardRecipients: [{ email: 'vera@office.ru' }] };
    const conditions: RuleCondition[] = [{ type: 'subject', value: 'Offer', contacts: [] }];
    const rule = aRule({ conditions, action: { ...autoReply, ...forward } });
    const { accountId } = anna;
    dataBase.setMailProcessingRules(accountId, [rule]);
    await mailRuleFunctions.applyRulesToIncoming({ accountId, rules: [rule] });
    const subjects = service.smtp.letters.map(({ source }) => /^Subject: (.*)\r$/m.exec(String(source))?.[1]);
    // An answer keeps the subject of the letter, while a forwarded letter gets 'Fwd:'. So 'Offer
    // 2' is the only answer, and both letters are passed on.
    expect(subjects.sort()).toEqual(['Fwd: Offer 1', 'Fwd: Offer 2', 'Offer 2']);
  });

  it('go out later, and once, when their server takes none for a while', async () => {
    const [rule] = setRules(anna, autoReply);
    await write(['anna@office.ru'], 'Отпуск');
    const { deliver } = service;
    // The server refuses the answer, which is then queued for a retry in `RULE_RETRY_DELAY_MS`.
    service.deliver = () => Promise.reject(new Error('try later'));
    await synchronizeAllMailAccounts(true);
    // On a busy machine, rules take longer than a sync waits for them.
    await expect.poll(() => failuresIn('routeErrors')).toHaveLength(1);
    service.deliver = deliver;
    service.smtp.letters.length = 0;
    await synchronize();
    // The retry is due only in five minutes, so syncs right after the failure send nothing.
    expect(sent()).toEqual([]);
    const { id } = (await inFolder(anna, 'INBOX')).stored.find(({ subject }) => subject === 'Отпуск')!;
    const { accountId } = anna;
    // The retry was stored while the clock was a day ahead.
    dataBase.retryLater({ previewId: id, accountId, idRule: rule!.id, fromFolder: null }, ONE_DAY);
    // A retry that is a day away lies further ahead than the five minutes that a failure sets. It
    // is expected to go out now, not to wait until the clock catches up.
    await synchronize();
    await expect.poll(sent).toEqual(['anna@office.ru > karl@office.ru']);
  });

  it.each(['new', 'stored'])('stop when their rule is switched off among %s letters', async (kind) => {
    const { accountId } = anna;
    const conditions: RuleCondition[] = [{ type: 'subject', value: kind, contacts: [] }];
    const rule = aRule({ conditions, action: autoReply });
    const switchRule = (enable: boolean) => dataBase.setMailProcessingRules(accountId, [{ ...rule, enable }]);
    // New letters need the rule during the sync. For stored ones it is off at first, so that the
    // sync brings them in unanswered and `applyRulesToIncoming` finds all three.
    switchRule(kind === 'new');
    for (const number of [1, 2, 3]) await write(['anna@office.ru'], `${kind} ${number}`);
    // Replaced only after the letters are written, because `write` delivers through the same
    // function. The first answer switches the rule off while two letters still wait, so one answer
    // of three goes out.
    service.deliver = async () => switchRule(false);
    await synchronize();
    if (kind === 'stored') {
      switchRule(true);
      await mailRuleFunctions.applyRulesToIncoming({ accountId, rules: [rule] });
    }
    expect(sent()).toHaveLength(1);
  });

  // The first letter has gone to vera before the rule is corrected. Among new letters, the second
  // one follows the corrected rule to petr. In a run over stored letters, the second one goes to
  // nobody.
  it.each([
    ['stored', 'vera@office.ru'],
    ['new', 'vera@office.ru petr@office.ru'],
  ])('go to the right people once the user has corrected their rule, of %s letters', async (kind, to) => {
    const { accountId } = anna;
    const conditions: RuleCondition[] = [{ type: 'subject', value: `wrong ${kind}`, contacts: [] }];
    const forwardTo = (email: string) => ({ autoForward: true, autoForwardRecipients: [{ email }] });
    const rule = aRule({ conditions, action: forwardTo('vera@office.ru') });
    // The id stays the same, so the program sees one rule that has changed, not another rule.
    const set = (changes: object) => dataBase.setMailProcessingRules(accountId, [{ ...rule, ...changes }]);
    set({ enable: kind === 'new' });
    for (const number of [1, 2]) await write(['anna@office.ru'], `wrong ${kind} ${number}`);
    // The new condition needs a property that was not read for the first one.
    const corrected: RuleCondition[] = [{ type: 'size', matchSeverity: '<', value: '1', contacts: [] }];
    service.deliver = async () => set({ conditions: corrected, action: forwardTo('petr@office.ru') });
    await synchronize();
    if (kind === 'stored') {
      set({});
      await mailRuleFunctions.applyRulesToIncoming({ accountId, rules: [rule] });
    }
    expect(service.smtp.letters.map((letter) => letter.to.join()).join(' ')).toBe(to);
  });

  it('answer neither machines nor the user', async () => {
    setRules(anna, autoReply);
    // Each key becomes a subject, and each value is the header that decides. 'Auto-Submitted: no'
    // is what a person's letter may say, so one of the six letters is answered. The letter to
    // oneself has no sign of a program and is recognised by its sender alone.
    const heads = {
      newsletter: 'List-Id: <news.office.ru>',
      circular: 'Precedence: bulk',
      bounce: 'Return-Path: <>',
      machine: 'Auto-Submitted: auto-generated (rejected)',
      'to oneself': 'From: anna@office.ru',
      person: 'Auto-Submitted: no',
    };
    for (const [subject, line] of Object.entries(heads)) await write(['anna@office.ru'], subject, line);
    await synchronize();
    expect(sent()).toHaveLength(1);
    expect(await sentByAnna('person')).toBeDefined();
  });

  it('answer once when a letter comes to two accounts, and again when another program moves it', async () => {
    const { session } = anna;
    // Synced before the rules are set, so this letter is not answered and cannot disturb the
    // count.
    await session.appendMessageAsync('Archive', { content: Buffer.from('Subject: Old\r\n\r\nText') }, 0);
    await synchronizeAllMailAccounts(false);
    setRules(anna, autoReply);
    setRules(boris, autoReply);
    await write(['anna@office.ru', 'boris@office.ru'], 'Договор');
    await synchronize();
    // `uidNext` is the UID that the next letter will get, so the one before it belongs to the last
    // letter: with `uidNext` 7, UID 6 is moved.
    const { uidNext } = await session.folderStatusAsync('INBOX');
    await session.moveMessagesAsync('INBOX', uidNext - 1, 'Archive');
    await synchronizeAllMailAccounts(false);
    const archived = (await inFolder(anna, 'Archive')).stored.map(({ subject }) => subject);
    // Proves that the sync has noticed the move. Without this, the count of answers would say
    // nothing about moved letters.
    expect(archived).toContain('Договор');
    // Either rule alone would answer from both accounts, as the letter was written to both. Still
    // there are two answers, not four, and the move adds none.
    expect(sent()).toEqual(['anna@office.ru > karl@office.ru', 'boris@office.ru > karl@office.ru']);
  });

  it('end when two who answer and pass on everything write to each other', async () => {
    const forwardTo = (email: string) => ({
      ...autoReply,
      autoForward: true,
      autoForwardRecipients: [{ email }],
    });
    setRules(anna, forwardTo('boris@office.ru'));
    setRules(boris, forwardTo('anna@office.ru'));
    // The subject already begins with 'Fwd:', yet the letter is answered and passed on. Only what
    // a rule itself has sent must not set off the rules of boris, or else the two would write to
    // each other forever.
    await write(['anna@office.ru'], 'Fwd: Счёт');
    await synchronize();
    expect(sent()).toEqual(['anna@office.ru > karl@office.ru', 'anna@office.ru > boris@office.ru']);
  });
});

it('does all that a rule says, keeping files of any name inside their folder', async () => {
  const around = mkdtempSync(join(tmpdir(), 'rules-'));
  const folder = join(around, 'attachments');
  mkdirSync(folder);
  // The rules run in this order. `finishProcessing` in the second one keeps the third from
  // running, which would put the letter into the trash.
  setRules(
    anna,
    {
      markAsRead: true,
      moveTo: true,
      moveToFolderId: anna.folders.Archive,
      autoForward: true,
      autoForwardRecipients: [{ name: 'Вера', email: 'vera@office.ru' }],
      saveAttachments: true,
      saveAttachmentsPath: folder,
    },
    { moveTo: true, moveToFolderId: boris.folders.Archive, finishProcessing: true },
    { moveTo: true, moveToFolderId: anna.folders.Trash },
  );
  const names = ['../../escaped.txt', '/etc/passwd', 'akt.pdf', 'akt.pdf'];
  await write(['anna@office.ru'], 'Akt <1>', ...withFiles(...names));
  await synchronize();
  await allIsSavedTo(folder);
  expect(failuresIn('ruleErrors')).toEqual([]);
  expect(readdirSync(around)).toEqual(['attachments']);
  // Slashes become dashes and leading dots are dropped, so '../../escaped.txt' is saved as
  // '-..-escaped.txt'. The second of two equal names gets a number instead of overwriting the
  // first file.
  expect(readdirSync(folder).sort()).toEqual(['-..-escaped.txt', '-etc-passwd', 'akt(1).pdf', 'akt.pdf']);
  expect(readFileSync(join(folder, 'akt(1).pdf'), 'utf8')).toBe('content of akt.pdf');
  // The second rule finds the letter where the first has put it.
  const moved = { onServer: [{}], stored: [{ subject: 'Akt <1>', isViewed: 1, localMessage: 0 }] };
  expect(await inFolder(boris, 'Archive')).toMatchObject(moved);
  expect(sent()).toEqual(['anna@office.ru > vera@office.ru']);
  const forwarded = await sentByAnna('Fwd: Akt <1>');
  expect(forwarded).toMatchObject({ containAttachments: names.length });
  // The plain text is stored whole, 3 + 300 × 2 = 603 characters, and without the lines about
  // sender and subject that the HTML body gets.
  expect(forwarded!.plainText).toBe(`Akt${' 1'.repeat(300)}`);
  // The `body` tag of the original keeps its class. The address and the subject contain angle
  // brackets, which must be escaped, or else they would be read as tags.
  expect(forwarded!.htmlBody).toMatch(
    /^<body class="x"><div>[^]*От кого: Карл &lt;karl@office.ru&gt;<br \/>[^]*Тема: Akt &lt;1&gt;<br \/><br \/>\r\n<\/div>\r\n<p>Akt/,
  );
});

it('leaves alone what another program has deleted or sent', async () => {
  // The rule matches every letter, so those that stay in Trash and Sent show that it is not
  // applied there.
  setRules(anna, { moveTo: true, moveToFolderId: anna.folders.Archive });
  for (const folder of ['Trash', 'Sent']) {
    const content = Buffer.from(`Message-ID: <${folder}@x>\r\nSubject: ${folder}\r\n\r\nText`);
    await anna.session.appendMessageAsync(folder, { content }, 0);
  }
  await synchronizeAllMailAccounts(false);
  for (const folder of ['Trash', 'Sent'])
    expect((await inFolder(anna, folder)).stored[0]).toMatchObject({ subject: folder });
});

it('leaves letters in a folder that another program has renamed', async () => {
  const { session, accountId } = anna;
  const content = Buffer.from('Message-ID: <renamed@x>\r\nSubject: Договор\r\n\r\nText');
  const make = async (folder: string) => {
    await session.createSpecialFolder(folder, 0);
    await session.appendMessageAsync(folder, { content }, 0);
  };
  await make('Deals');
  await synchronizeAllMailAccounts(false);
  // Set only after the letter has been synced in 'Deals', so the letter is already an old one for
  // the rule.
  setRules(anna, { moveTo: true, moveToFolderId: anna.folders.Archive });
  // For a sync, this looks like a renamed folder.
  await make('Old deals');
  await session.deleteFolder('Deals');
  for (const isFast of [false, true, false]) await synchronizeAllMailAccounts(isFast);
  expect(dataBase.getFoldersForAccount(accountId).map(({ name }) => name)).not.toContain('Deals');
  // If the letter counted as new under the changed folder name, the rule would have moved it to
  // the archive.
  expect((await inFolder(anna, 'Old deals')).stored).toMatchObject([{ subject: 'Договор' }]);
});

// The value says whether the account keeps encrypted letters in decrypted form. What is sent on
// must not depend on it.
it.each([0, 1])(
  'passes on what came encrypted as it came, kept open %i, and saves its files',
  async (open) => {
    changeAccount(anna.accountId, { inDecryptedForm: open });
    const folder = mkdtempSync(join(tmpdir(), 'rules-'));
    const forward = { autoForward: true, autoForwardRecipients: [{ email: 'vera@office.ru' }] };
    setRules(anna, { ...forward, saveAttachments: true, saveAttachmentsPath: folder });
    const content = Buffer.from('тайна').toString('base64');
    const protection = {
      encrypted: true,
      recipients: [service.ivan],
      attaches: [{ name: 'a.txt', content }],
    };
    await send(order(aLetter(boris, { To: ['anna@office.ru'] }), protection));
    await synchronize();
    await allIsSavedTo(folder);
    // Put back before the checks, so that a failed check does not leave the setting to the tests
    // that follow.
    changeAccount(anna.accountId, { inDecryptedForm: 0 });
    expect(failuresIn('ruleErrors')).toEqual([]);
    // The file on the drive is decrypted, although the same letter is passed on encrypted.
    expect(readFileSync(join(folder, 'a.txt'), 'utf8')).toBe('тайна');
    // The first letter is the one that boris has sent himself; the second is the forwarded one.
    const [, forwarded] = service.smtp.letters;
    expect(forwarded!.to).toEqual(['vera@office.ru']);
    const { PlainTextRendering: text, attachments } = await parseMessage(
      { content: forwarded!.source },
      folder,
    );
    // The recipient gets a notice with the encrypted original attached as a letter. The decrypted
    // text must not leak into it, even if the account stores it.
    expect(text).toContain('Сообщение зашифровано');
    expect(text).not.toContain('Текст');
    expect(attachments.map(({ filename }) => filename)).toEqual(['Сообщение.eml']);
  },
);

it('tells of many letters that fail in one way once, and goes on with the other actions', async () => {
  for (const name of ['1', '2', '3']) await write(['anna@office.ru'], `Отчёт ${name}`, ...withFiles('a.txt'));
  await synchronize();
  // Drops what the sync has pushed, so that only messages of the run below are counted.
  pushed.length = 0;
  const { smtpPort } = dataBase.getMailAccount(anna.accountId);
  changeAccount(anna.accountId, { smtpPort: 1 });
  // Three of the four actions have to fail: folder 999 does not exist, the SMTP port is wrong and
  // '/none' is not there. Marking as read has to succeed all the same, which the last check
  // confirms.
  const action = {
    ...{ markAsRead: true, moveTo: true, moveToFolderId: 999, autoReply: true },
    ...{ saveAttachments: true, saveAttachmentsPath: '/none' },
  };
  // Written in lower case, while the subjects begin with a capital: the count of 3 shows that case
  // is ignored.
  const conditions: RuleCondition[] = [{ type: 'subject', value: 'отчёт', contacts: [] }];
  const rule = aRule({ conditions, action });
  dataBase.setMailProcessingRules(anna.accountId, [rule]);
  const request = { accountId: anna.accountId, rule, rules: [rule] };
  expect(await mailRuleFunctions.getCountMessagesMatchRule(request)).toEqual({ result: 3 });
  await mailRuleFunctions.applyRulesToIncoming(request);
  changeAccount(anna.accountId, { smtpPort });
  const ruleErrors = () => failuresIn('ruleErrors').flat();
  // Three letters with three failures each would make nine errors. Each cause is told once, so
  // three are expected.
  await expect.poll(ruleErrors).toHaveLength(3);
  // A folder that does not exist is a final failure. The connection and the drive may recover, so
  // their texts begin with the note of `withRetryNote`.
  const texts = [
    /^Не удалось найти папку назначения/,
    /попробует ещё раз. Ошибка соединения\.\n.* Code error: 1$/,
    /попробует ещё раз. Путь для сохранения не определен/,
  ].map((text) => expect.stringMatching(text) as string);
  // Attachments are saved in the background, and may fail before or after the other actions.
  expect(ruleErrors().map(({ idRule, text }) => [idRule, text])).toEqual(
    expect.arrayContaining(texts.map((text) => [rule.id, text])),
  );
  const shown = failuresIn('routeErrors').flatMap(({ errors }) => errors.map(({ text }) => text));
  expect(shown).toHaveLength(3);
  expect(shown).toEqual(expect.arrayContaining(texts));
  const reports = (await inFolder(anna, 'INBOX')).stored.filter(({ subject }) => /^Отчёт/.test(subject!));
  expect(reports.map(({ isViewed }) => isViewed)).toEqual([1, 1, 1]);
});

it('tells once of letters that fail in one way, though they come one after another', async () => {
  // No folder has this id, so the move fails in the same way in each of the three syncs, but only
  // the first failure is pushed.
  setRules(anna, { moveTo: true, moveToFolderId: 998 });
  for (const subject of ['1', '2', '3']) {
    await write(['anna@office.ru'], subject);
    await synchronizeAllMailAccounts(true);
  }
  expect(failuresIn('routeErrors')).toHaveLength(1);
});

it('lets others have their turn while many rules go through a large folder', async () => {
  const { accountId } = anna;
  const folderId = dataBase.getFoldersForAccount(accountId).find(({ name }) => name === 'INBOX')!.id;
  const nobody: RuleCondition = { type: 'subject', value: 'небывалое', contacts: [] };
  const rules = Array.from({ length: 50 }, () => aRule({ conditions: [nobody] }));
  dataBase.setMailProcessingRules(accountId, rules);
  const ids: number[] = [];
  // Stores 250 letters straight in the database, which is much faster than delivering them.
  for (let UID = 5001; UID <= 5250; UID++)
    ids.push(await dataBase.messageSave({ accountId, folderId, UID, messageId: `${UID}@many` }, false));
  // These letters have not passed through a sync, so they are queued for the rules by hand.
  dataBase.run(`INSERT INTO PreviewForRules (previewId, accountId, mayWrite)
    SELECT id, accountId, 0 FROM Preview WHERE messageId LIKE '%@many'`);
  const waiting = () => dataBase.getLettersForRules(accountId, 1000).length;
  // Not awaited, so that the loop below can count how often the event loop gets its turn in the
  // meantime.
  const run = runWaitingRules(dataBase.getMailAccount(accountId));
  let turns = 0;
  // Goes on until the first letters leave the queue. If the rules ran in one block, hardly a turn
  // would pass before that.
  for (; waiting() === 250; turns++) await new Promise(setImmediate);
  const left = waiting();
  await run;
  await dataBase.removeMessages(ids);
  // The first batch takes 250 − 150 = 100 letters off the queue. During it, others have had at
  // least one turn for each of the 50 rules.
  expect(left).toBe(150);
  expect(turns).toBeGreaterThanOrEqual(rules.length);
});

it('finishes what a killed process has left, answers nobody twice, and saves each file once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'rules-'));
  setRules(anna, {
    saveAttachments: true,
    saveAttachmentsPath: folder,
    autoReply: true,
    autoReplyMessage: 'x',
    moveTo: true,
    moveToFolderId: anna.folders.Archive,
  });
  // Only the first call throws, as if the process had died after the actions but before the letter
  // was noted as done. Later calls run the real method.
  const end = vi.spyOn(dataBase, 'endRules').mockImplementationOnce(() => {
    throw new Error('killed');
  });
  await write(['anna@office.ru'], 'Cut off', ...withFiles('a.txt'));
  await synchronize();
  // A second call proves that the letter was taken up again. Otherwise the single answer and the
  // single file would prove nothing.
  expect(end.mock.calls.length).toBeGreaterThan(1);
  await allIsSavedTo(folder);
  expect(sent()).toHaveLength(1);
  // Saving again without regard to the first attempt would have added a numbered copy, such as
  // 'a(1).txt'.
  expect(readdirSync(folder)).toEqual(['a.txt']);
  expect(dataBase.getLettersForRules(anna.accountId, 1)).toEqual([]);
});

it('says nothing of a letter that is deleted while its attachments are being saved', async () => {
  setRules(anna, { saveAttachments: true, saveAttachmentsPath: tmpdir() });
  // Taken before the spy replaces the method, since the mock still has to store the job.
  const note = dataBase.noteAttachmentsToSave.bind(dataBase);
  const noted = vi.spyOn(dataBase, 'noteAttachmentsToSave').mockImplementationOnce((order) => {
    // The microtask runs once the current synchronous code is done. By then the job is stored and
    // `save` is waiting for its folder check, so the letter is gone when `readLetterOf` looks for
    // it.
    queueMicrotask(() => dataBase.run('DELETE FROM Preview WHERE id = ?', order.previewId));
    note(order);
  });
  await write(['anna@office.ru'], 'Deleted', ...withFiles('a.txt'));
  await synchronizeAllMailAccounts(true);
  // Without this check, the test would also pass if no attachments had been queued at all.
  expect(noted).toHaveBeenCalledOnce();
  await allIsSavedTo(tmpdir());
  expect(failuresIn('ruleErrors')).toEqual([]);
});

it('moves letters of a POP3 account whose server lets only one session in', async () => {
  const pop = await aSender('pop@office.ru');
  const { accountId, folders, session } = pop;
  changeAccount(accountId, { incomeProtocol: 'pop', imapPort: server.dovecot.server('', 'pop3').port });
  const [archive, abroad] = [folders.Archive, boris.folders.Archive];
  // All folders of POP3 accounts are on the device alone.
  dataBase.saveMailFolder({ path: 'Device', flags: 0 }, boris.accountId, 'Device', 1);
  const device = dataBase.getFoldersForAccount(boris.accountId).find(({ name }) => name === 'Device')!.id;
  // Each key is both the subject that a rule looks for and the name of its target: a folder of the
  // same account, one of another account and one on the device alone. No rule matches the subject
  // 'inbox'.
  dataBase.setMailProcessingRules(
    accountId,
    Object.entries({ archive, abroad, device }).map(([value, moveToFolderId]) =>
      aRule({
        conditions: [{ type: 'subject', value, contacts: [] }],
        action: { moveTo: true, moveToFolderId },
      }),
    ),
  );
  let sessions = 0;
  const { login, disconnect } = POPSession.prototype;
  // Refuses a login while another session is open. A refused login is counted too, so the count
  // returns to zero only if refused sessions are disconnected as well.
  vi.spyOn(POPSession.prototype, 'login').mockImplementation(function (this: POPSession) {
    return sessions++ > 0 ? Promise.reject(new MailError('connection', 'занято')) : login.call(this);
  });
  vi.spyOn(POPSession.prototype, 'disconnect').mockImplementation(async function (this: POPSession) {
    // The place becomes free only after the real disconnect has ended, so a session opened too
    // early is refused.
    await disconnect.call(this);
    sessions--;
  });
  for (const subject of ['archive', 'abroad', 'device', 'inbox']) {
    const content = Buffer.from(`Message-ID: <${subject}@x>\r\nSubject: ${subject}\r\n\r\nText\r\n`);
    await session.appendMessageAsync('INBOX', { content }, 0);
  }
  for (const fast of [true, false, true]) await synchronizeAllMailAccounts(fast);
  vi.restoreAllMocks();
  expect(failuresIn('ruleErrors')).toEqual([]);
  const { uidNext } = await session.folderStatusAsync('INBOX');
  // The three moved letters have left the server, and only the one without a rule remains.
  expect(await session.fetchMessagesByUIDAsync('INBOX', 1, uidNext)).toHaveLength(1);
  const stored = dataBase.rows(
    "SELECT subject, folderId FROM Preview WHERE messageId IN ('archive@x', 'abroad@x', 'device@x', 'inbox@x') ORDER BY id DESC",
  );
  expect(stored).toEqual([
    { subject: 'archive', folderId: archive },
    { subject: 'abroad', folderId: abroad },
    { subject: 'device', folderId: device },
    { subject: 'inbox', folderId: folders.INBOX },
  ]);
});

it('says so when rules or mailings of an account cannot be stored', async () => {
  const { saveMailProcessingRules, saveMailingSettings } = mailRuleFunctions;
  const { accountId } = anna;
  expect(await saveMailProcessingRules({ accountId, rules: [] })).toEqual({});
  expect((await saveMailingSettings({ accountId, mailingSettings: [] })).result).toBeUndefined();
  // No account has the id 999. Rules that cannot be stored reject the promise, so the caller has
  // to catch the error.
  await expect(saveMailProcessingRules({ accountId: 999, rules: [] })).rejects.toMatchObject({
    text: 'Не удалось сохранить правила обработки почты: account with id = 999 is not found',
  });
  // Mailings do not reject: the error comes back in `result`, which is undefined on success.
  expect(await saveMailingSettings({ accountId: 999, mailingSettings: [] })).toMatchObject({
    result: { text: expect.stringMatching(/отправки: Account with ID=999 is not found$/) as string },
  });
});
