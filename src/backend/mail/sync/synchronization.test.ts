/*
 * Runs the mail synchronization against a mail server that the fixture provides, and against
 * scripted servers where a failure is needed, then compares what the local database, the server
 * and the messages for the user hold. A typical case creates an account, puts letters on the
 * server through that account's own session, syncs fast or full, and looks at the rows of Preview.
 * Cases about folders alone hand syncFolders a stub session with a fixed list. The database, the
 * sessions and the list of pushed messages are shared by the cases, so hooks deactivate older
 * accounts, undo spies and close scripted servers. Order matters within a case, since a later sync
 * builds on what the earlier ones have stored.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { ImapFlow } from 'imapflow';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DEFAULT_MAIL_TIMEOUTS } from '../../../../platform/mail/connection/MailServer';
import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import {
  closeScripted,
  neverGiveUp,
  serveScript,
  type Script,
} from '../../../../platform/mail/test/scriptedServer';
import { FolderFlag } from '../../../constants';
import { causeInWords } from '../../../shared/text/causeInWords';
import { fillAccountFromProfile } from '../../../shared/mail/mailAccounts';
import type { ErrorMsg } from '../../../types/errors';
import type { CommonPushes } from '../../../types/messages';
import { mailSyncFunctions } from '../../backendDriver/functions/mailSync';
import { logger } from '../../journal';
import { dataBase } from '../../singletons';
import { aLetter, useMailServer, type StoredAccount } from '../mailServer.fixture';
import { makeLocalOnly } from '../letters/makeLocalOnly';
import { saveFlags } from '../letters/saveFlags';
import { runLetterAction } from '../server/runLetterAction';
import { ServerSessions } from '../server/ServerSessions';
import { fetchMailWithImapForAllFolders } from './imap/fetchMailWithImapForAllFolders';
import { initialSynchronization } from './initialSynchronization';
import { MailAutoSynchronizer, synchronizeAndReport } from './MailAutoSynchronizer';
import { SyncProgress } from './notify/progress';
import { threadThresholds } from './saving/saveLettersInThread';
import { syncFolders } from './imap/syncFolders';

/**
 * Vitest moves vi.mock above the imports, so the list that its factory uses has to be hoisted too;
 * an ordinary constant would not be initialized yet when the mocked module is first loaded.
 */
const pushed = vi.hoisted(() => [] as CommonPushes['autoSyncMail'][]);
vi.mock('../../channel/workerMessages', () => ({
  // Keeps just the pushes that carry finished results. An empty data array passes as well, because
  // every() is true for it; the case of the account that cannot be reached relies on that.
  sendMessageToRenderer: (name: string, data: (typeof pushed)[number]) =>
    // Messages sent during a sync only say which folders to reload.
    void (
      name === 'autoSyncMail' &&
      data.data.every((result) => 'messagesRecieved' in result) &&
      pushed.push(data)
    ),
}));

const { server, anAccount } = useMailServer();
// Some cases sync whatever accounts are active, through syncMail or MailAutoSynchronizer. Accounts
// left by earlier cases would add results there and change the expected lists.
beforeEach(() => dataBase.run('UPDATE MailAccount SET inactive = 1'));
afterEach(() => {
  vi.restoreAllMocks();
  closeScripted();
});

/**
 * In seconds, the unit in which the period case below writes syncPeriod; daysAgo multiplies by
 * 1000 because Date counts milliseconds.
 */
const DAY_S = 86_400;
const daysAgo = (days: number) => new Date(Date.now() - days * DAY_S * 1000).toUTCString();

/**
 * Runs the given kinds one after the other and returns one result for each, in that order. A run
 * with suberrors fails the test at once, so cases that expect suberrors call
 * fetchMailWithImapForAllFolders directly.
 */
const synchronize = async ({ accountId }: StoredAccount, ...kinds: readonly ('fast' | 'full')[]) => {
  const results = [];
  for (const kind of kinds) {
    const { result } = await fetchMailWithImapForAllFolders(accountId, kind === 'fast', {});
    expect(result.suberrors).toEqual([]);
    results.push(result);
  }
  return results;
};

/**
 * Waits for each upload before the next one, so the server numbers the letters in this order:
 * three letters in a fresh folder get the UIDs 1 to 3.
 */
const append = async ({ session }: StoredAccount, folder: string, count: number, text?: string) => {
  for (let number = 0; number < count; number++)
    await session.appendMessageAsync(folder, { content: aLetter(text) }, 0);
};

/**
 * Sorted by id, that is, in the order in which the rows were made. Callers take letters from it by
 * position and compare whole lists, so the order has to be stable.
 */
const rowsOf = ({ accountId }: StoredAccount) =>
  dataBase.rows<{ id: number; folderId: number; UID: number; localMessage: number }>(
    'SELECT id, folderId, UID, localMessage FROM Preview WHERE accountId = ? ORDER BY id',
    accountId,
  );

/** Keeps a letter only here, like the user's command. */
const keepLetter = (id: number) =>
  runLetterAction(server.sessions, id, (place) => makeLocalOnly(server.sessions, [place!]));

describe('letters whose only copy is here', () => {
  it('stay when the account has its server erase what has come', async () => {
    const anna = await anAccount('erased@x');
    dataBase.run('UPDATE MailAccount SET eraseMailFromServer = 1 WHERE id = ?', anna.accountId);
    await append(anna, 'INBOX', 3);
    // The first run brings the letters and has them erased; the later ones find an empty folder
    // and must not take that as a deletion by the user.
    await synchronize(anna, 'fast', 'full', 'fast', 'full');
    // A letter that exists only here has UID 0 and localMessage 1, since no number of the server
    // belongs to it any more.
    const kept = { folderId: anna.folders.INBOX, UID: 0, localMessage: 1 };
    expect(rowsOf(anna)).toMatchObject([kept, kept, kept]);
    await anna.session.folderStatusAsync('INBOX');
    expect(await anna.session.fetchMessagesByUIDAsync('INBOX', 1, 9)).toEqual([]);
  });

  it('stay when the server numbers its letters anew; the others come again', async () => {
    const anna = await anAccount('renumbered@x');
    await append(anna, 'INBOX', 5);
    await synchronize(anna, 'fast');
    // Of the five letters, the first becomes local, the second gets a Bcc and stays on the server,
    // and the third gets a Bcc but is deleted there. The server is left with three, which
    // renumbering gives the UIDs 1 to 3.
    const [kept, told, deleted] = rowsOf(anna);
    await keepLetter(kept!.id);
    // The Bcc recipients are only in the database.
    dataBase.run(`UPDATE Preview SET bcc = 'boris@x' WHERE id IN (?, ?)`, told!.id, deleted!.id);
    await anna.session.deleteMessageAsync('INBOX', deleted!.UID);
    await server.sessions.end();
    server.dovecot.renumber('renumbered@x');
    // A full sync begins while the fast one deletes letters with old UIDs.
    let full: Promise<unknown> = Promise.resolve();
    const forget = dataBase.messageClearFolderData.bind(dataBase);
    // Holds up the first clearing of the folder for 300 ms while a full sync starts, so that both
    // runs meet over the rows with old UIDs. The spy replaces one call; later ones reach the real
    // method again.
    vi.spyOn(dataBase, 'messageClearFolderData').mockImplementationOnce(async (...folder) => {
      full = synchronize(anna, 'full');
      await wait(300);
      return forget(...folder);
    });
    const [result] = await synchronize(anna, 'fast');
    await full;
    // Three letters are on the server, but the one with the Bcc is matched to the row it already
    // has, so two count as received.
    expect(result).toMatchObject({ messagesRecieved: 2 });
    await synchronize(anna, 'full');
    const rows = rowsOf(anna);
    // The 0 is the local letter and 1 to 3 are those of the server. The letter deleted there has
    // no row left, although its row had a Bcc as well.
    expect(rows.map(({ UID }) => UID).toSorted()).toEqual([0, 1, 2, 3]);
    expect(rows).toContainEqual({ ...kept, UID: 0, localMessage: 1 });
    expect(dataBase.getPreviewById(told!.id)).toMatchObject({ bcc: 'boris@x' });
  });

  it('go to the inbox when their folder has gone from the server, which takes the others along', async () => {
    const anna = await anAccount('folders@x');
    await anna.session.createSpecialFolder('&BCEERwQ1BEIEMA-', 0);
    await append(anna, '&BCEERwQ1BEIEMA-', 2);
    const [added] = await synchronize(anna, 'fast');
    expect(added).toMatchObject({ messagesRecieved: 2, needToRefreshFolders: true });
    // Searches by the readable name, while the server and the name column use the encoded form of
    // it.
    const find = () =>
      dataBase.getFoldersForAccount(anna.accountId).find(({ decodedName }) => decodedName === 'Счета');
    expect(find()).toMatchObject({ name: '&BCEERwQ1BEIEMA-', local: 0 });
    const [kept, told] = rowsOf(anna);
    await keepLetter(kept!.id);
    // As after a new UIDVALIDITY, before the letter's new UID was looked up.
    dataBase.run(`UPDATE Preview SET bcc = 'boris@x' WHERE id = ?`, told!.id);
    // Marks the letters of this folder as waiting to be found again. Once the folder itself is
    // gone there is nothing to wait for, so the told letter has to vanish with it in spite of its
    // Bcc.
    dataBase.keepUntilFound(told!.folderId);
    await anna.session.deleteFolder('&BCEERwQ1BEIEMA-');
    const [removed] = await synchronize(anna, 'fast');
    expect(removed).toMatchObject({ needToRefreshFolders: true });
    expect(find()).toBeUndefined();
    // The local letter keeps its row id and only changes its folder, so whatever refers to that id
    // stays valid.
    expect(rowsOf(anna)).toEqual([{ id: kept!.id, folderId: anna.folders.INBOX, UID: 0, localMessage: 1 }]);
  });
});

it('keeps the letters of folders whose paths earlier versions have stored as their server spells them', async () => {
  const anna = await anAccount('spelled@x');
  await anna.session.createSpecialFolder('&BCEERwQ1BEIEMA- 1', 0);
  await append(anna, 'INBOX', 2);
  await append(anna, '&BCEERwQ1BEIEMA- 1', 2);
  await synchronize(anna, 'fast', 'full');
  const before = rowsOf(anna);
  expect(before).toHaveLength(4);
  const respell = 'UPDATE Folder SET name = ? WHERE accountId = ? AND name = ?';
  // From here on, both stored paths differ from the ones that the server lists. Compared letter by
  // letter, they would look like two deleted folders and two new ones.
  dataBase.run(respell, 'Inbox', anna.accountId, 'INBOX');
  dataBase.run(respell, '/&BCEERwQ1BEIEMAAg-1', anna.accountId, '&BCEERwQ1BEIEMA- 1');
  await append(anna, 'INBOX', 1);
  await synchronize(anna, 'fast', 'full');
  // The four old rows must be the same down to their ids, which shows that nothing was deleted and
  // fetched again; the fifth row is the letter appended after the respelling, in the inbox folder
  // that was there before.
  expect(rowsOf(anna)).toEqual([...before, expect.objectContaining({ folderId: anna.folders.INBOX })]);
});

it('keeps a folder that another program renames, with all that only this computer knows of its letters', async () => {
  const anna = await anAccount('renamed@x');
  for (const name of ['Deals', 'Bills', 'Old']) {
    await anna.session.createSpecialFolder(name, 0);
    await append(anna, name, 2);
  }
  await synchronize(anna, 'fast', 'full');
  // Maps the readable name to the folder id, read afresh at each call, so that ids from before and
  // after the renaming can be compared.
  const shownFolders = () =>
    new Map(dataBase.getFoldersForAccount(anna.accountId).map(({ id, decodedName }) => [decodedName, id]));
  const [deals, old] = ['Deals', 'Old'].map((name) => shownFolders().get(name));
  const lettersOfDeals = () => rowsOf(anna).filter(({ folderId }) => folderId === deals);
  // Leaves Deals with one letter that is only here and one that the server has, so the comparison
  // below covers both kinds.
  await keepLetter(lettersOfDeals()[0]!.id);
  const before = lettersOfDeals();
  const { port, username: user, password: pass } = server.dovecot.server('renamed@x');
  // A separate client makes the changes, so the sessions of the application learn of them only
  // through what the server lists at the next sync.
  const other = new ImapFlow({ host: 'localhost', port, secure: false, auth: { user, pass }, logger: false });
  await other.connect();
  await other.mailboxRename('Deals', 'Договоры');
  // A deleted folder and a new one must not count as a renamed one.
  await other.mailboxDelete('Bills');
  await other.mailboxCreate('Новые');
  // A folder that was moved into the trash must not count as renamed either, or else rules would keep using it.
  await other.mailboxRename('Old', 'Trash/Old');
  await other.logout();
  const [result] = await synchronize(anna, 'fast', 'full');
  // The two received letters are those of Old, which come anew under their path in the trash.
  // Those of Deals do not count, as their rows stay.
  expect(result).toMatchObject({ messagesRecieved: 2, needToRefreshFolders: true });
  // Guards the next comparison, which two empty lists would pass too.
  expect(before).toHaveLength(2);
  expect(lettersOfDeals()).toEqual(before);
  expect([...shownFolders().values()]).not.toContain(old);
  // The same id under the new name is what makes it a renamed folder; a folder stored anew would
  // have another id and lose the local letter.
  expect(shownFolders().get('Договоры')).toBe(deals);
  expect([...shownFolders().keys()]).not.toContain('Bills');
});

it('has the letters of another server in place of the old ones once the account has that, with the same numbers', async () => {
  const [old, other] = [await anAccount('former@x'), await anAccount('present@x')];
  await append(old, 'INBOX', 2);
  await append(other, 'INBOX', 2, 'from the present server');
  await synchronize(old, 'fast');
  const { uidValidity } = await other.session.folderStatusAsync('INBOX');
  // Gives the stored inbox the UIDVALIDITY of the other server. The UIDs are 1 and 2 in both
  // mailboxes, so no number of the folder reveals the change, and the sync depends on what saving
  // the new connection does.
  dataBase.messageSetUidValidity(old.accountId, old.folders.INBOX, uidValidity);
  const [form] = fillAccountFromProfile([dataBase.getMailAccount(old.accountId)]);
  const connection = form!.mailAccountConnectionParams;
  const incoming = { ...connection.incoming, server: '127.0.0.1' };
  const mailAccountConnectionParams = { ...connection, login: 'present@x', incoming };
  const connectionParams = { ...form!, mailAccountConnectionParams };
  // The edited account has another host name and another login, which lead to the mailbox of
  // present@x.
  await dataBase.saveMailConnProfQuery({ connectionParams, editMode: true });
  for (const kind of ['fast', 'full'] as const) {
    await synchronize(old, kind);
    const rows = rowsOf(old);
    expect(rows.map(({ UID }) => UID).sort()).toEqual([1, 2]);
    // Rows with the UIDs 1 and 2 would also be there if the old letters had stayed, so the source
    // of each letter has to be looked at.
    for (const { id } of rows)
      expect(String(await dataBase.getSourceMessage(id))).toContain('present server');
  }
});

it('gives a new account its newest letters, and the others down to the oldest that it keeps', async () => {
  const anna = await anAccount('period@x');
  // Limits the account to 30 days: the letters from 100 days ago are outside this period, those
  // from one or two days ago are inside.
  dataBase.run('UPDATE MailAccount SET syncPeriod = ? WHERE id = ?', 30 * DAY_S, anna.accountId);
  const letter = (days: number) => ({
    content: Buffer.from(`Date: ${daysAgo(days)}\r\nSubject: x\r\n\r\nx\r\n`),
  });
  const come = async (days: number, count: number) => {
    for (let number = 0; number < count; number++)
      await anna.session.appendMessageAsync('INBOX', letter(days), 0);
  };
  // The old letters come first and have the lower UIDs, 1 to 120; the recent ones have 121 to 150.
  await come(100, 120);
  await come(2, 30);
  // With a limit of 20 this takes the upper end, UIDs 131 to 150, and leaves ten recent letters
  // below for the full sync.
  const first = await initialSynchronization(anna.accountId, true, 20);
  expect(first.result).toMatchObject({ status: true, messagesRecieved: 20, suberrors: [] });
  expect(first.result).not.toHaveProperty('recievedInfo');
  // An old letter that was moved here must not hide the new one below it.
  await come(1, 1);
  await come(100, 1);
  const [fast, full, again] = await synchronize(anna, 'fast', 'full', 'full');
  expect(fast).toMatchObject({ messagesRecieved: 2 });
  // 130 letters are still missing at that point. The ten recent ones have to come, and some older
  // ones may come along, but fewer than 110 in total shows that the run stops instead of fetching
  // the whole mailbox.
  const found = full!.messagesRecieved;
  expect(found).toBeGreaterThanOrEqual(10);
  expect(found).toBeLessThan(110);
  // The fast run gives details of its two new letters, the full one of none, though it has filled
  // in older letters.
  expect([fast, full].map((result) => result!.recievedInfo!.length)).toEqual([2, 0]);
  // A repeated full run has to be at rest: it neither goes on into the older letters nor removes
  // the ones beyond the period that are here already.
  expect(again).toMatchObject({ messagesRecieved: 0, messagesRemoved: 0, messagesChanged: 0 });
});

it('says that it is fetching the first letters before the server has let it in', async () => {
  const { accountId } = await anAccount('slow@x');
  const { server: slow } = await serveScript('imap', { LOGIN: 'SILENCE' });
  dataBase.run('UPDATE MailAccount SET imapPort = ? WHERE id = ?', slow.port, accountId);
  const tell = vi.spyOn(SyncProgress.prototype, 'tell');
  // The server never answers LOGIN, so this run can end only with an error; it is caught here
  // because just the early progress message matters.
  const run = initialSynchronization(accountId, true).catch(() => {});
  await vi.waitFor(() => expect(tell).toHaveBeenCalledWith({}));
  // Breaks the pending login, so that the run ends within this test and its connection does not
  // reach into the next one.
  closeScripted();
  await run;
});

it.each([
  ['goes through the other folders', undefined],
  ['may be refused', 'fetchAllFoldersAsync'],
  ['may break off', 'folderStatusAsync'],
] as const)('while many letters come, a second connection %s', async (_, breaksAt) => {
  // The failing method serves as the name, which gives each of the three variants an account of
  // its own; the first one is undefined@x.
  const anna = await anAccount(`${breaksAt}@x`);
  for (const path of ['INBOX', 'Archive', 'Drafts']) await append(anna, path, 3);
  // Lowers the limit so that a few letters count as many and the sync asks for a second
  // connection.
  vi.spyOn(threadThresholds, 'letters', 'get').mockReturnValue(2);
  const sessions: IMAPSession[] = [];
  const { of } = ServerSessions.prototype;
  vi.spyOn(ServerSessions.prototype, 'of').mockImplementation(async function (this: ServerSessions, id) {
    const session = await of.call(this, id);
    // The same session may be handed out several times; wrapping it again would stack the waits or
    // failures on each other.
    if (sessions.includes(session)) return session;
    // push returns the new length, so 1 means the first connection and any later one goes to the
    // other branch.
    if (sessions.push(session) === 1) {
      const { fetchLetters } = session;
      vi.spyOn(session, 'fetchLetters').mockImplementation(async function* (...given) {
        // Holds back the letters of the first connection until the second one is over. As long as
        // no second session exists, the assertion fails and waitFor tries again.
        await vi.waitFor(() => expect(sessions[1]?.isOver).toBe(true));
        yield* fetchLetters.apply(session, given);
      });
    } else if (breaksAt) {
      // Ends the connection and then uses it, so the chosen call meets a connection that has
      // really gone, not merely an error.
      const breakOff = () => session.disconnectAsync().then(() => session.noop());
      vi.spyOn(session, breaksAt).mockImplementation(breakOff as never);
    }
    return session;
  });
  const [result] = await synchronize(anna, 'fast');
  expect(result).toMatchObject({ status: true, messagesRecieved: 9 });
  expect(rowsOf(anna)).toHaveLength(9);
  // With a working second connection, the first fetches from one folder only. If the second one
  // fails, the first has to take all three, and the nine letters arrive just the same.
  expect(sessions[0]!.fetchLetters).toHaveBeenCalledTimes(breaksAt ? 3 : 1);
});

it('makes do with one connection where a second one ends the first', async () => {
  const anna = await anAccount('single@x');
  for (const path of ['INBOX', 'Archive', 'Drafts']) await append(anna, path, 3);
  vi.spyOn(threadThresholds, 'letters', 'get').mockReturnValue(2);
  const opened = new Set<IMAPSession>();
  const { of } = ServerSessions.prototype;
  vi.spyOn(ServerSessions.prototype, 'of').mockImplementation(async function (this: ServerSessions, id) {
    const session = await of.call(this, id);
    // Acts like a server that admits one connection per account: each new session first cuts those
    // opened before it.
    if (!opened.has(session)) await Promise.all([...opened].map((other) => other.disconnectAsync()));
    opened.add(session);
    return session;
  });
  // This run may lose its connection midway, so its result is not checked. The next one has to
  // pass without suberrors and leave nine letters, with none missing or doubled.
  await fetchMailWithImapForAllFolders(anna.accountId, true, {});
  await synchronize(anna, 'fast');
  expect(rowsOf(anna)).toHaveLength(9);
});

it('finds the folder for a purpose whatever the server calls it, in place of one that was kept here', async () => {
  const { accountId } = await anAccount('special@x');
  // A folder kept only here, as the last argument 1 says, for the purpose that the server serves
  // under another path.
  dataBase.saveMailFolder(
    { path: 'Sent', flags: FolderFlag.FolderFlagSentMail },
    accountId,
    'Отправленные',
    1,
  );
  // Outgoing is listed twice on purpose: the duplicate must not produce a second folder.
  const shown = [
    { path: 'INBOX', flags: 17 },
    { path: 'Archive', flags: 0 },
    { path: 'Drafts', flags: 512 },
    { path: 'Trash', flags: 256 },
    { path: 'Outgoing', flags: FolderFlag.FolderFlagSentMail },
    { path: 'Outgoing', flags: FolderFlag.FolderFlagSentMail },
  ];
  const session = { fetchAllFoldersAsync: async () => shown } as unknown as IMAPSession;
  expect(await syncFolders(session, accountId)).toEqual({ errorMsgs: [], needToRefreshFolders: true });
  const folders = dataBase.getFoldersForAccount(accountId);
  // One folder is left for sent mail. It has the path of the server, but the name that the user
  // has seen so far.
  expect(folders.filter(({ flags }) => flags === FolderFlag.FolderFlagSentMail)).toMatchObject([
    { name: 'Outgoing', decodedName: 'Отправленные', local: 0 },
  ]);
  expect(dataBase.getMailAccount(accountId).otherParams).toContain('"name":"Sent"');
  // The same list again must change nothing; otherwise the folder list would be refreshed after
  // each sync.
  expect(await syncFolders(session, accountId)).toEqual({ errorMsgs: [], needToRefreshFolders: false });
});

it('puts drafts of this device into the folder that the server has for drafts by now', async () => {
  const { accountId, folders } = await anAccount('drafts@x');
  const letter = { accountId, folderId: folders.Drafts, messageId: 'draft@x', localMessage: 1 };
  const draft = { ...letter, isUnfiled: true, messageValue: { content: aLetter() } };
  const id = await dataBase.messageSave(draft, true);
  // Drafts is no longer in the list, and INBOX/Drafts has its flags now, so the draft has to
  // follow the purpose and not the path.
  const shown = [
    { path: 'INBOX', flags: 16 },
    { path: 'Archive', flags: 0 },
    { path: 'Trash', flags: 256 },
    { path: 'INBOX/Drafts', flags: 512 },
  ];
  const session = { fetchAllFoldersAsync: async () => shown } as unknown as IMAPSession;
  await syncFolders(session, accountId);
  const { folderId } = dataBase.getPreviewById(id)!;
  expect(dataBase.getFolderById(folderId)).toMatchObject({ name: 'INBOX/Drafts' });
  expect(dataBase.getUnfiledMessages(accountId)).toEqual([id]);

  // Without a folder for drafts, the letter stays on this device only.
  shown.pop();
  // The stub returns the same array that was just shortened, so this call sees a server without a
  // folder for drafts.
  await syncFolders(session, accountId);
  expect(dataBase.getPreviewById(id)).toMatchObject({ folderId: folders.INBOX });
  expect(dataBase.getUnfiledMessages(accountId)).toEqual([]);
});

it('has one folder for each purpose once it shows what those of the server are for', async () => {
  const { accountId } = await anAccount('twice@x');
  const { FolderFlagSentMail: sent } = FolderFlag;
  // For 0 the expression gives the flags 0, a folder of the server without a known purpose; for 1
  // it gives the local folder the flag for sent mail. Both have the same path.
  for (const isLocal of [0, 1])
    dataBase.saveMailFolder({ path: 'Sent', flags: isLocal && sent }, accountId, 'Отправленные', isLocal);
  const findSent = () => dataBase.getFoldersForAccount(accountId).filter(({ name }) => name === 'Sent');
  const [ofServer, own] = findSent();
  const letter = { accountId, folderId: own!.id, messageId: 'sent@x', localMessage: 1 };
  const id = await dataBase.messageSave({ ...letter, messageValue: { content: aLetter() } }, false);
  const shown = [
    { path: 'INBOX', flags: 16 },
    { path: 'Archive', flags: 0 },
    { path: 'Drafts', flags: 512 },
    { path: 'Trash', flags: 256 },
    { path: 'Sent', flags: sent },
  ];
  const session = { fetchAllFoldersAsync: async () => shown } as unknown as IMAPSession;
  // The first run merges the two folders and asks for a refresh, the second finds nothing left to
  // do.
  for (const needToRefreshFolders of [true, false])
    expect(await syncFolders(session, accountId)).toEqual({ errorMsgs: [], needToRefreshFolders });
  // The row of the server's folder survives with its id and takes over the flag; the local one is
  // gone and its letter has moved across.
  expect(findSent()).toEqual([{ ...ofServer, flags: sent }]);
  expect(dataBase.getPreviewById(id)).toMatchObject({ folderId: ofServer!.id, localMessage: 1 });
  // The letter is now waiting for its upload.
  expect(dataBase.getUnfiledMessages(accountId)).toEqual([id]);
});

it('gets new letters also from a server that has rebuilt its indexes', async () => {
  const anna = await anAccount('rebuilt@x');
  await append(anna, 'INBOX', 2);
  // Each letter gets a mark and loses it again, so the server has seen four changes although both
  // letters look untouched.
  for (const kind of ['StoreFlagsKindAdd', 'StoreFlagsKindRemove'] as const)
    for (const uid of [1, 2]) await anna.session.storeFlagsByUIDAsync('INBOX', uid, kind, 1);
  await synchronize(anna, 'fast');
  await server.sessions.end();
  server.dovecot.rebuildIndexes('rebuilt@x');
  // The old session ended before the rebuild, so the letter is appended through a new one.
  await append({ ...anna, session: await server.sessions.of(anna.accountId) }, 'INBOX', 1);
  const [fast, again] = await synchronize(anna, 'fast', 'fast');
  // One letter in the first run shows that the two known ones are not fetched again, and none in
  // the second that the new state has been stored.
  expect([fast!.messagesRecieved, again!.messagesRecieved]).toEqual([1, 0]);
});

it('opens only folders in which something has happened', async () => {
  const anna = await anAccount('quiet@x');
  await anna.session.createSpecialFolder('&BCEERwQ1BEIEMA-', 0);
  await append(anna, '&BCEERwQ1BEIEMA-', 1);
  await append(anna, 'INBOX', 2);
  await synchronize(anna, 'fast');
  const opened = vi.spyOn(IMAPSession.prototype, 'folderStatusAsync');
  await synchronize(anna, 'fast');
  expect(opened).not.toHaveBeenCalled();
  // One folder changes by a mark alone and another by a new letter. Both kinds of change have to
  // be noticed without opening the unchanged folders.
  await anna.session.storeFlagsByUIDAsync('INBOX', 1, 'StoreFlagsKindAdd', 1);
  await append(anna, 'Archive', 1);
  await synchronize(anna, 'fast');
  // flat() joins the arguments of the calls, so the list also proves that each of the two folders
  // was opened just once.
  expect(opened.mock.calls.flat().sort()).toEqual(['Archive', 'INBOX']);
  opened.mockRestore();
  const flags = rowsOf(anna).map(({ id }) => dataBase.getPreviewFlags(id));
  expect(flags.sort()).toEqual([0, 0, 0, 1]);
});

it('tells the user of unread letters that have just come, and of no others', async () => {
  const anna = await anAccount('news@x');
  const news = async () => (await synchronize(anna, 'fast')).map(({ recievedInfo }) => recievedInfo!.length);
  await append(anna, 'Archive', 1);
  // The first sync of an account brings letters that were there before, which are no news to the
  // user.
  expect(await news()).toEqual([0]);
  for (const folder of ['INBOX', 'INBOX', 'Archive', 'Sent', 'Trash']) await append(anna, folder, 1);
  await anna.session.storeFlagsByUIDAsync('INBOX', 1, 'StoreFlagsKindAdd', 1);
  // Of the five letters, one is already marked as read and those in Sent and Trash do not count,
  // which leaves one in the inbox and one in the archive.
  expect(await news()).toEqual([2]);
  await server.sessions.end();
  server.dovecot.renumber('news@x');
  // Renumbering makes letters come again, but they are not new to the user.
  expect(await news()).toEqual([0]);
});

it('fetches what the busy store had no time for with the next fast run, and tells of it then', async () => {
  const anna = await anAccount('busy@x');
  await synchronize(anna, 'fast');
  await append(anna, 'INBOX', 3);
  const { saveMessages } = dataBase;
  const reason = Object.assign(new Error('database is locked'), { code: 'SQLITE_BUSY' });
  // Lets the first letter of one batch fail as if the database were locked and really saves the
  // others. The rejected result goes in front, so the results stay in the order of the letters.
  vi.spyOn(dataBase, 'saveMessages').mockImplementationOnce(async (letters, complete) => {
    const rest = await saveMessages.call(dataBase, letters.slice(1), complete);
    return [{ status: 'rejected', reason }, ...rest];
  });
  const { result } = await fetchMailWithImapForAllFolders(anna.accountId, true, {});
  expect(result).toMatchObject({ messagesRecieved: 2, suberrors: [{ text: /database is locked/ }] });
  const [next] = await synchronize(anna, 'fast');
  // The missed letter must come although a later one is stored already, and its details show that
  // the user is told of it this time.
  expect(next).toMatchObject({ messagesRecieved: 1, recievedInfo: [{}] });
});

it('gives the server marks that were set without a connection, and never takes its own in their place', async () => {
  const anna = await anAccount('offline@x');
  const { accountId, session } = anna;
  await append(anna, 'INBOX', 2);
  await synchronize(anna, 'fast');
  const boris = await anAccount('online@x');
  await append(boris, 'INBOX', 1);
  await synchronize(boris, 'fast');
  const ids = rowsOf(anna).map(({ id }) => id);
  const { imapPort } = dataBase.getMailAccount(accountId);
  const connectTo = (port: number | null) =>
    dataBase.run('UPDATE MailAccount SET imapPort = ? WHERE id = ?', port, accountId);
  connectTo((await serveScript('imap', { LOGIN: 'SILENCE' })).server.port);
  const changes = [anna, boris].flatMap((account) =>
    rowsOf(account).map(({ id, folderId }) => ({
      ...{ accountId: account.accountId, folderId, previewId: id },
      isViewed: true,
    })),
  );
  neverGiveUp();
  // Not awaited, because the account on the silent server keeps it pending. The checks that follow
  // need it to be still running.
  const saving = saveFlags(changes);
  // The unresponsive server does not delay the other one.
  await expect.poll(() => dataBase.getUnsentFlags(boris.accountId)).toEqual([]);
  expect(await boris.session.fetchMessagesByUIDAsync('INBOX', 1, 9)).toMatchObject([{ flags: 1 }]);
  closeScripted();
  // Counts as a success although the marks of one account have not reached its server: they are
  // stored here as unsent and go out with a later sync.
  expect(await saving).toEqual({ status: true, errorMsgs: [] });
  connectTo(imapPort);
  // The server still has both letters unread. Taking its marks first would undo what the user did,
  // so the local ones have to be sent before they are compared.
  await synchronize(anna, 'full');
  expect(ids.map((id) => dataBase.getPreviewFlags(id))).toEqual([1, 1]);
  expect(await session.fetchMessagesByUIDAsync('INBOX', 1, 9)).toMatchObject([{ flags: 1 }, { flags: 1 }]);
  expect(dataBase.getUnsentFlags(accountId)).toEqual([]);
});

it('says that there is no room for new letters, and fetches them as soon as there is', async () => {
  const anna = await anAccount('full@x');
  // After this sync, only letters need more space.
  await synchronize(anna, 'fast');
  await append(anna, 'INBOX', 3, 'x'.repeat(100_000));
  const allowPages = (most: number) => dataBase.rows(`PRAGMA max_page_count = ${most}`);
  // SQLite does not go below the present size of the file, so 1 means that the database cannot
  // grow by another page.
  allowPages(1);
  const { result } = await mailSyncFunctions.syncMail(undefined as never);
  expect(result!.data).toMatchObject([{ status: false }]);
  expect(result!.errorMsgs!.map(causeInWords)).toEqual(['На диске нет места']);
  allowPages(2 ** 30);
  await synchronize(anna, 'fast');
  expect(rowsOf(anna)).toHaveLength(3);
});

describe('an account whose server fails', () => {
  // Creates the account on the working server first and then points its port to the scripted one,
  // so only the connection differs from that of a healthy account.
  const failing = async (email: string, script: Script) => {
    const { accountId } = await anAccount(email);
    const { server: scripted } = await serveScript('imap', script);
    dataBase.run('UPDATE MailAccount SET imapPort = ? WHERE id = ?', scripted.port, accountId);
    return accountId;
  };
  const counts = (...ids: readonly number[]) => ids.map((id) => dataBase.getMailAccount(id).errorCount);

  it('is told to the user once, written down when that changes, and left out when it refuses the login', async () => {
    const refused = await failing('refused@x', { LOGIN: 'NO [AUTHENTICATIONFAILED] wrong' });
    const broken = await failing('broken@x', { GREETING: 'END' });
    const written = vi.spyOn(logger, 'error');
    const told: unknown[][] = [];
    for (let pass = 0; pass < 4; pass++)
      for (const id of [refused, broken]) {
        // Empties the shared array in place, since the mock holds on to this very array. Each
        // entry of told then shows what a single run has pushed.
        pushed.length = 0;
        await synchronizeAndReport(id, true);
        told.push(pushed.flatMap(({ data, errorMsgs }) => [data[0]!.status, errorMsgs!.length]));
      }
    // The entries alternate between the two accounts. Each first failure brings one error, the
    // repeated ones bring a status without errors, and the refused account pushes nothing in the
    // fourth pass because it is left out after three refusals.
    expect(told).toEqual([[false, 1], [false, 1], ...Array<unknown>(4).fill([false, 0]), [], [false, 0]]);
    expect(written.mock.calls.map(([record]) => (record as ErrorMsg).title)).toEqual([
      expect.stringMatching(/^Ошибка аутентификации <refused@x>/),
      expect.stringMatching(/^Ошибка соединения <broken@x>/),
    ]);
    expect(counts(refused, broken)).toEqual([3, 2]);

    const recovery = vi.spyOn(logger, 'info');
    const { port } = server.dovecot.server('broken@x');
    dataBase.run('UPDATE MailAccount SET imapPort = ? WHERE id = ?', port, broken);
    // Two successful passes, but a single record of the recovery: the second one follows a success
    // and has nothing to report.
    for (let pass = 0; pass < 2; pass++) await synchronizeAndReport(broken, true);
    const title = 'Синхронизация почтового аккаунта восстановлена';
    expect(recovery.mock.calls).toMatchObject([[{ title }]]);
    vi.restoreAllMocks();

    // A sync that the user asks for tries the refused account again and tells its error anew. Its
    // count then is 1 and no longer 3, so it starts afresh.
    const { result } = await mailSyncFunctions.syncMail(undefined as never);
    expect(result).toMatchObject({ data: [{ status: false }, { status: true }], errorMsgs: [{}] });
    expect(counts(refused, broken)).toEqual([1, 0]);
  });

  it('keeps no other from its mail', async () => {
    const silent = await failing('mute@x', { LOGIN: 'SILENCE' });
    const good = await anAccount('good@x');
    const job = new MailAutoSynchronizer({ fastSync: true, syncGap: 20, startupSyncDelay: 1 });
    // The second letter needs another round of the job while the mute account is still stuck in
    // its login.
    for (const count of [1, 2]) {
      await append(good, 'INBOX', 1);
      await expect.poll(() => rowsOf(good)).toHaveLength(count);
    }
    // Zero because the attempt has not ended yet, so nothing has been counted as a failure.
    expect(counts(silent)).toEqual([0]);
    // Comes before Shutdown so that the login that is still waiting ends first.
    closeScripted();
    await job.Shutdown();
  });

  it('is given up when it says nothing, and can be tried again', async () => {
    const silent = await failing('silent@x', { GREETING: 'SILENCE' });
    // The timeouts are a shared object that is changed in place, so a copy is needed to put the
    // old values back for the cases that follow.
    const patience = { ...DEFAULT_MAIL_TIMEOUTS };
    Object.assign(DEFAULT_MAIL_TIMEOUTS, { greetingMs: 100 });
    const run = () => fetchMailWithImapForAllFolders(silent, true, {});
    // The count rises from 1 to 2, which shows that the second call made an attempt of its own and
    // did not just repeat the first error.
    for (const errorCount of [1, 2]) await expect(run()).rejects.toMatchObject({ errorCount });
    Object.assign(DEFAULT_MAIL_TIMEOUTS, patience);
  });

  it('tells once that the connection has broken, not for each folder', async () => {
    // Two folders are listed, and the connection ends at the first SELECT. Reporting for each
    // folder would give two suberrors where one is expected.
    const cut = await failing('cut@x', { LIST: '* LIST () "/" INBOX\r\n* LIST () "/" Trash', SELECT: 'END' });
    const { result } = await fetchMailWithImapForAllFolders(cut, true, {});
    const title = expect.stringMatching(/^Ошибка соединения <cut@x>/) as string;
    expect(result).toMatchObject({ status: false, suberrors: [{ title }] });
    expect(counts(cut)).toEqual([1]);
  });
});

describe('a new account', () => {
  // Syncs of earlier cases push into the same list, and the cases here count its entries.
  beforeEach(() => void (pushed.length = 0));
  const told = (times = 1) => vi.waitFor(() => expect(pushed).toHaveLength(times));

  it('gets the newest letters of its inbox first, then some of other folders, then all', async () => {
    const anna = await anAccount('new@x');
    await append(anna, 'INBOX', 1);
    await append(anna, 'Archive', 6);
    // Returns after the inbox alone, with its one letter. The six letters of the archive come in
    // the background and are reported by pushes: five at first, then the remaining one.
    const { result } = await mailSyncFunctions.mailInitialSync({ accountId: anna.accountId });
    expect(result).toMatchObject({ data: { messagesRecieved: 1 }, errorMsgs: [] });
    await told(2);
    expect(pushed).toMatchObject([
      { data: [{ messagesRecieved: 5 }], errorMsgs: [] },
      { data: [{ messagesRecieved: 1 }], errorMsgs: [] },
    ]);
  });

  it('that cannot be reached is told of once', async () => {
    const { accountId } = await anAccount('nowhere@x');
    dataBase.run('UPDATE MailAccount SET imapPort = 1 WHERE id = ?', accountId);
    const { result } = await mailSyncFunctions.mailInitialSync({ accountId });
    expect(result!.errorMsgs).toMatchObject([{ title: expect.stringContaining('<nowhere@x>') as string }]);
    await told();
    // The error was already returned to the caller, so the push from the background has neither
    // results nor errors and the user does not read it twice.
    expect(pushed).toEqual([{ data: [], errorMsgs: [] }]);
  });

  it('is not told of when it is removed before its first letters have come', async () => {
    const { accountId } = await anAccount('removed@x');
    // Not awaited, so that the account is deleted while its first sync is under way. The result
    // then has no data and no error about the missing account.
    const first = mailSyncFunctions.mailInitialSync({ accountId });
    await dataBase.deleteMailAccount(accountId, false);
    expect((await first).result).toEqual({ errorMsgs: [] });
  });
});
