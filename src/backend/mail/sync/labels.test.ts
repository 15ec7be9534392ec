/*
 * Runs whole syncs and user actions against a local mail service in which one letter can be in
 * several folders, and checks both the database and the service. A letter put in INBOX is also in
 * «Вся почта», so it takes two rows in Preview, which explains many of the counts below.
 * `anAccount` starts the service and returns helpers bound to one account. Tests steer the service
 * through `habits.refuse`, which sees a command line and returns undefined to let it pass, an
 * answer to give instead, or 'END' to break the connection.
 */
import { afterEach, beforeAll, expect, it } from 'vitest';
import { LabelService } from '../../../../platform/mail/test/labelService';
import { FolderFlag } from '../../../constants';
import { openDataFolder } from '../../dataFolder';
import { addAccountWith } from '../../database/mailStore.fixture';
import { dataBase } from '../../singletons';
import { movingMessagesToFolders } from '../letters/moveMessages';
import { saveFlags } from '../letters/saveFlags';
import { synchronizeAccount } from './synchronizeAccount';

beforeAll(() => openDataFolder());
/**
 * Kept outside the tests so that `afterEach` can stop the service also when a test fails.
 */
let service: LabelService | undefined;
afterEach(() => service?.stop());

async function anAccount(habits: LabelService['habits'] = {}) {
  service = await LabelService.start({ utf8: true, ...habits });
  // The tests share one database, so each account gets a random address, and the helpers below
  // filter by its id.
  const { accountId } = addAccountWith(dataBase, `${Math.random()}@x`, {});
  dataBase.run(
    `UPDATE MailAccount SET imapServer = 'localhost', imapPort = ?, password = 'secret' WHERE id = ?`,
    service.login.port,
    accountId,
  );
  const run = async (fastSync = true) =>
    (await synchronizeAccount(dataBase.getMailAccount(accountId), fastSync))!.result;
  // Throws for an unknown name, so a test must run a sync that stores the folders before it asks
  // for one.
  const folder = (name: string) =>
    dataBase.getFoldersForAccount(accountId).find(({ decodedName }) => decodedName === name)!.id;
  // Gives one row for each folder that holds the letter, read anew at each call.
  const rows = (subject: string) =>
    dataBase.rows<{ id: number; folderId: number; allFlags: number }>(
      'SELECT id, folderId, allFlags FROM Preview WHERE accountId = ? AND subject = ? ORDER BY id',
      accountId,
      subject,
    );
  return { accountId, service, run, folder, rows };
}

/**
 * The Message-ID is made from the subject, so a test needs a different subject for each letter.
 */
const letter = (subject: string) =>
  `Message-ID: <${subject}@x>\r\nDate: ${new Date().toUTCString()}\r\nFrom: b@x\r\nTo: a@x\r\nSubject: ${subject}\r\n\r\nText\r\n`;

it('fetches what was refused with the next fast run, and tells of it then', async () => {
  const { service, run, rows } = await anAccount();
  service.add(letter('first'), 'INBOX');
  await run();
  service.add(letter('second'), 'INBOX');
  // Refuses first the listing of UIDs and flags, then the fetching of the letter itself. Neither
  // failed run may make the next one believe that it already has the letter.
  for (const command of ['(UID FLAGS)', 'BODY.PEEK[]']) {
    service.habits.refuse = (line) => (line.includes(command) ? 'NO [UNAVAILABLE] later' : undefined);
    expect(await run()).toMatchObject({ messagesRecieved: 0 });
  }
  service.habits.refuse = undefined;
  expect(rows('second')).toHaveLength(0);
  // The letter is announced once, although it is stored in two rows.
  expect((await run()).recievedInfo).toHaveLength(1);
  expect(rows('second')).toHaveLength(2);
});

it('fetches letters also when the service does not tell in which folders they are', async () => {
  const { service, run, rows } = await anAccount();
  await run();
  // With undefined, STATUS is answered as usual; with BAD it is refused. The answer is also the
  // subject, so each pass looks for its own letter.
  for (const answer of [undefined, 'BAD unknown']) {
    service.habits.refuse = (line) => (line.includes('STATUS') ? answer : undefined);
    service.add(letter(`${answer}`), 'INBOX');
    expect(await run()).toMatchObject({ messagesRecieved: 2, suberrors: [] });
    expect(rows(`${answer}`)).toHaveLength(2);
  }
});

it('asks a service no more in which folders letters are that breaks off over it', async () => {
  const { service, run } = await anAccount();
  service.add(letter('new'), 'INBOX');
  service.habits.refuse = (line) => (line.includes('STATUS') ? 'END' : undefined);
  expect(await run()).toMatchObject({ status: false });
  // `refuse` is still set, so another STATUS would break this run too. It succeeds only if the
  // program has remembered not to ask.
  expect(await run()).toMatchObject({ messagesRecieved: 2, suberrors: [] });
});

it('tells of a letter that the service shows without a body, and gets the others', async () => {
  const { service, run, rows } = await anAccount({ bodiless: 'empty' });
  for (const subject of ['one', 'empty', 'two']) service.add(letter(subject), 'INBOX');
  const { suberrors } = await run();
  // The list must hold exactly two errors. The first is checked by its text, while `{}` accepts
  // any second one.
  expect(suberrors).toMatchObject([{ text: /не отдаёт текст письма/ }, {}]);
  expect(['one', 'empty', 'two'].map((subject) => rows(subject).length)).toEqual([2, 0, 2]);
});

it('gets the letters of a folder that only held others before, and holds no more of them afterwards', async () => {
  const { service, run, folder, rows } = await anAccount();
  // With \Noselect a folder cannot be opened and serves only as the parent of others; an empty
  // string makes it an ordinary one.
  service.folders.set('Work', '\\Noselect').set('Work/2024', '');
  await run();
  service.folders.set('Work', '');
  service.add(letter('filed'), 'Work');
  expect(await run()).toMatchObject({ needToRefreshFolders: true, suberrors: [] });
  const places = () => rows('filed').map(({ folderId }) => folderId);
  expect(places()).toContain(folder('Work'));
  service.folders.set('Work', '\\Noselect');
  expect(await run()).toMatchObject({ needToRefreshFolders: true, suberrors: [] });
  // The row in Work is gone, but the letter itself stays in «Вся почта».
  expect(places()).toEqual([folder('Вся почта')]);
});

it('tells nothing of a letter that goes while it is fetched', async () => {
  const { service, run, rows } = await anAccount({ bodiless: 'moved' });
  const moved = service.add(letter('moved'), 'INBOX');
  service.add(letter('stays'), 'INBOX');
  service.habits.refuse = (line) => {
    // `setImmediate` lets the letter go only after this function has returned, when the program
    // has already asked for it. Deleting it again at a later command does nothing.
    if (line.includes('BODY.PEEK[]')) setImmediate(() => service.letters.delete(moved));
    return undefined;
  };
  // The 2 are both rows of the letter that stays. A vanished letter is no error, unlike one that
  // remains on the server without a body.
  expect(await run()).toMatchObject({ messagesRecieved: 2, suberrors: [] });
  expect(rows('stays')).toHaveLength(2);
});

it('has a letter once in lists over several folders, and shows the same in all of its folders', async () => {
  const { accountId, service, run, folder, rows } = await anAccount();
  // Takes three rows: INBOX, «Договоры» and «Вся почта». The next letter takes one and the sent
  // one two, six in all.
  service.add(letter('labelled'), 'INBOX', 'Договоры');
  service.add(letter('archived'));
  service.add(letter('sent'), '[Mail]/Отправленные');
  expect((await run()).suberrors).toEqual([]);
  const all = { offset: 0, count: 99 };
  const listed = () =>
    dataBase
      .getMessages(all)
      .filter((one) => one.accountId === accountId)
      .map(({ subject, folderId }) => [subject, folderId]);
  const [INBOX, contracts, trash] = [folder('Входящие'), folder('Договоры'), folder('Корзина')];
  // The labelled letter is listed once, under INBOX rather than «Вся почта», and the sent one not
  // at all.
  expect(listed().sort()).toEqual([
    ['archived', folder('Вся почта')],
    ['labelled', INBOX],
  ]);
  dataBase.setFolderFlags(folder('Вся почта'), 0);
  // Without the flag on «Вся почта» its rows no longer count as repetitions: of the six rows, only
  // the one in the folder of sent letters is left out.
  expect(listed()).toHaveLength(5);
  dataBase.setFolderFlags(folder('Вся почта'), FolderFlag.FolderFlagAllMail);
  expect(listed()).toHaveLength(2);
  const shown = dataBase.getThreads(all).filter((one) => one.accountId === accountId);
  expect(shown).toHaveLength(2);
  const search = { choosedMailAccountId: accountId, searhParams: { searchString: 'labelled', folderId: 0 } };
  expect(await dataBase.getFilteredPreviewQuery(search)).toHaveLength(1);

  const previewId = rows('labelled')[0]!.id;
  await saveFlags([{ accountId, folderId: INBOX, previewId, isViewed: true }]);
  // Only the INBOX row was marked, but all three rows of the letter must show it.
  expect(rows('labelled').map(({ allFlags }) => allFlags)).toEqual([1, 1, 1]);
  expect(dataBase.getUnsentFlags(accountId)).toEqual([]);
  const moveTo = (targetFolderId: number) => {
    const messagesToMove = [{ id: previewId, accountId, folderId: INBOX, messageId: null }];
    return movingMessagesToFolders({ accountId, messagesToMove, targetFolderId });
  };
  // The letter already is in «Договоры», so the move must only take it out of INBOX and not add a
  // second row.
  await moveTo(contracts);
  const places = () => rows('labelled').map(({ folderId }) => folderId);
  expect(new Set(places())).toEqual(new Set([contracts, folder('Вся почта')]));
  // The set above would hide a doubled row, so the number is checked too.
  expect(places()).toHaveLength(2);
  // Hands over both remaining rows, as for a whole conversation. They are one letter on the server
  // and must end as one row in the trash.
  const messagesToMove = rows('labelled').map((row) => ({ ...row, accountId, messageId: null }));
  const conversation = { accountId, messagesToMove, targetFolderId: trash };
  expect(await movingMessagesToFolders(conversation)).toMatchObject({ suberrors: [] });
  expect(places()).toEqual([trash]);
  expect(service.placesOf('labelled')).toEqual([['[Mail]/Корзина']]);
  // Neither a fast nor a full run may bring back the rows that the move has removed.
  for (const fast of [true, false]) expect((await run(fast)).suberrors).toEqual([]);
  expect(places()).toEqual([trash]);
});

it('moves a conversation out of the folder in which the user sees it, and leaves its other labels', async () => {
  const { accountId, service, run, folder, rows } = await anAccount();
  service.folders.set('Work', '');
  service.add(letter('labelled'), 'INBOX', 'Договоры');
  await run();
  const move = (from: string, to: string) => {
    const messagesToMove = rows('labelled').map((row) => ({ ...row, accountId, messageId: null }));
    const [shownFolderId, targetFolderId] = [folder(from), folder(to)];
    // All rows of the letter are handed over, so only `shownFolderId` tells which folder it is to
    // leave.
    return movingMessagesToFolders({ accountId, messagesToMove, shownFolderId, targetFolderId });
  };
  await move('Входящие', 'Work');
  expect(service.placesOf('labelled')).toEqual([['Work', '[Mail]/Вся почта', 'Договоры']]);
  expect(rows('labelled')).toHaveLength(3);
  await move('Вся почта', 'Входящие');
  // Moved out of «Вся почта», the letter loses both Work and «Договоры», whereas the move out of
  // INBOX kept the other label.
  expect(service.placesOf('labelled')).toEqual([['INBOX', '[Mail]/Вся почта']]);
});

it('keeps a mark that is changed in another folder while the last one is being sent', async () => {
  const { accountId, service, run, folder, rows } = await anAccount();
  service.add(letter('twice'), 'INBOX', 'Договоры');
  await run();
  const mark = (name: string, isViewed: boolean) => {
    const folderId = folder(name);
    const previewId = rows('twice').find((row) => row.folderId === folderId)!.id;
    return saveFlags([{ accountId, folderId, previewId, isViewed }]);
  };
  const changes: Promise<unknown>[] = [];
  service.habits.refuse = (line) => {
    // Makes the opposite change while the first is on its way. The check of the length keeps the
    // STORE of this second change from starting yet another one.
    if (line.includes('STORE') && changes.length === 0) changes.push(mark('Договоры', false));
    return undefined;
  };
  await mark('Входящие', true);
  // The second change may still be under way when the first is done.
  await Promise.all(changes);
  // The later change wins: the letter is unread on the server, and nothing waits to be sent.
  expect([...service.letters][0]!.flags).toEqual(new Set());
  expect(dataBase.getUnsentFlags(accountId)).toEqual([]);
});

it('does what the user wants also when the connection that it has kept was dropped', async () => {
  const { accountId, service, run, folder, rows } = await anAccount();
  service.add(letter('read'), 'INBOX');
  await run();
  const mark = (isViewed: boolean) => {
    const previewId = rows('read')[0]!.id;
    return saveFlags([{ accountId, folderId: folder('Входящие'), previewId, isViewed }]);
  };
  await mark(true);
  // Breaks the connection left from the first mark as soon as the program tests it with NOOP. The
  // second mark must then reach the service over a new one.
  service.habits.refuse = (line) => (line === 'NOOP' ? 'END' : undefined);
  await mark(false);
  expect([...service.letters][0]!.flags).toEqual(new Set());
  expect(dataBase.getUnsentFlags(accountId)).toEqual([]);
});

it('does all that the user does at once over one connection', async () => {
  const { accountId, service, run, folder, rows } = await anAccount({ mostSessions: 2 });
  const subjects = Array.from({ length: 20 }, (_, index) => `letter ${index}`);
  for (const subject of subjects) service.add(letter(subject), 'INBOX');
  await run();
  // Forgets the logins of the sync, so that only those of the user's actions are counted.
  service.logins = 0;
  const [INBOX, target] = [folder('Входящие'), folder('Договоры')];
  const ids = subjects.map((subject) => rows(subject).find(({ folderId }) => folderId === INBOX)!.id);
  // `map` starts all twenty actions before one is awaited: ten letters with an odd index are
  // marked as read, ten with an even one are moved.
  const actions = ids.map(async (id, index) => {
    if (index % 2) return saveFlags([{ accountId, folderId: INBOX, previewId: id, isViewed: true }]);
    const messagesToMove = [{ id, accountId, folderId: INBOX, messageId: null }];
    return movingMessagesToFolders({ accountId, messagesToMove, targetFolderId: target });
  });
  for (const result of await Promise.all(actions)) expect(result).toMatchObject({ status: true });
  expect(service.logins).toBe(1);
  const seen = [...service.letters].filter(({ flags }) => flags.has('\\Seen'));
  const moved = [...service.letters].filter(({ uids }) => uids.has('Договоры') && !uids.has('INBOX'));
  expect([seen.length, moved.length]).toEqual([10, 10]);
});
