/*
 * Runs the locating, queueing and bulk handling of letters, and the sharing of connections,
 * against a mail server, then covers the POP3 lock and the choice of removable letters without
 * one. Most tests break off an action halfway by calling the database marks and the session
 * commands themselves, let `finishActionsOfAccount` or a later action clear up, and compare the
 * stored row with what the server holds. The database and, within a `describe` block, the server
 * are shared, so each test there takes an account name of its own.
 */
import { describe, expect, it, vi } from 'vitest';
import { MailError } from '../../../../platform/mail/connection/MailError';
import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { closeScripted, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { dataBase } from '../../singletons';
import { movingMessagesToFolders } from '../letters/moveMessages';
import { aLetter, receive, useMailServer, whereIs } from '../mailServer.fixture';
import { synchronizeAccount } from '../sync/synchronizeAccount';
import { uidOfArrival } from './findUidOnServer';
import { acquireSharedSession } from './sharedSessions';
import { runLetterAction, finishActionsOfAccount } from './runLetterAction';
import { runBulkAction } from './runBulkAction';
import { locateOnServer } from './locateOnServer';
import { lockPopMailbox, isMailboxWanted } from './popMailbox';
import { removableLetters } from './removableLetters';
import { serverFolder } from './serverFolders';
import { ServerSessions, withSessions } from './ServerSessions';

/**
 * What `whereIs` reports for a letter that mirrors one on the server and has no action left to
 * finish.
 */
const settled = { localMessage: 0, isSettled: true };

// The second run gives `IMAP4rev1` as the whole capability list, so the same results have to come
// about without extensions such as MOVE.
describe.each([
  ['with all extensions', undefined],
  ['of the oldest kind', 'IMAP4rev1'],
])('on a server %s', (_, capabilities) => {
  const { server, anAccount } = useMailServer(capabilities);

  // With 0 steps the move exists as a mark in the database, and finishing gives it up: the letter
  // stays in INBOX. With 1 step the target has a copy and the original is still there, so
  // finishing has to remove the original. With 2 steps the server work is done and just the stored
  // place is behind.
  it.each([
    [0, 'INBOX, as stored'],
    [1, 'Trash, as stored'],
    [2, 'Trash, as stored'],
  ])(
    'a move to another account that was cut off after %i steps leaves the letter once',
    async (steps, place) => {
      const [anna, boris] = [await anAccount(`anna${steps}@x`), await anAccount(`boris${steps}@x`)];
      const id = await receive(anna);
      const from = (await locateOnServer(server.sessions, id))!;
      // The mark comes before any command to a server. It is what `finishActionsOfAccount` later
      // finds, and it is kept under the source account, which is why that call gets Anna's id.
      expect(dataBase.markAsMoving(from, boris.folders.Trash)).toBe(true);
      const content = await dataBase.getSourceMessage(id);
      if (steps > 0) await boris.session.appendMessageAsync('Trash', { content }, 1);
      if (steps > 1) await anna.session.deleteMessageAsync(from.path, from.UID);
      expect(await finishActionsOfAccount(server.sessions, anna.accountId)).toEqual([]);
      expect(await whereIs(id, anna, boris)).toEqual({ ...settled, onServer: [place] });
    },
  );

  it('a letter that is kept here from now on goes from the server, unless that has the only copy', async () => {
    const anna = await anAccount('kept@x');
    const [kept, lost] = [await receive(anna), await receive(anna)];
    // Marks both letters but does not delete them on the server, as if the action had been cut off
    // right after the mark.
    for (const id of [kept, lost]) dataBase.markAsKeptHere((await locateOnServer(server.sessions, id))!);
    // Takes the content away here, so the server has the only copy. Finishing must then drop the
    // plan to keep this letter here, since deleting it on the server would lose it.
    await dataBase.deleteMessages(lost);
    await finishActionsOfAccount(server.sessions, anna.accountId);
    expect(await whereIs(kept, anna)).toEqual({ onServer: [], localMessage: 1, isSettled: true });
    expect(await whereIs(lost, anna)).toEqual({ ...settled, onServer: ['INBOX, as stored'] });
  });

  it('a letter that was to be put back is on the server once, or here as before', async () => {
    const anna = await anAccount('back@x');
    const ids = [await receive(anna), await receive(anna)];
    for (const id of ids) dataBase.markAsKeptHere((await locateOnServer(server.sessions, id))!);
    // The first call completes the keeping, so that both letters exist only here before the way
    // back begins.
    await finishActionsOfAccount(server.sessions, anna.accountId);
    // UID 0 says that no server has the letter at this point.
    for (const id of ids)
      dataBase.markAsMoving({ id, folderId: anna.folders.INBOX, UID: 0 }, anna.folders.INBOX);
    // Only the first letter gets its copy on the server, as if cut off after the upload. The
    // second is cut off before it and has to stay a local letter.
    const content = await dataBase.getSourceMessage(ids[0]!);
    await anna.session.appendMessageAsync('INBOX', { content }, 1);
    await finishActionsOfAccount(server.sessions, anna.accountId);
    expect(await whereIs(ids[0]!, anna)).toEqual({ ...settled, onServer: ['INBOX, as stored'] });
    expect(await whereIs(ids[1]!, anna)).toEqual({ onServer: [], localMessage: 1, isSettled: true });
  });
});

describe('the place of a letter', () => {
  const { server, anAccount } = useMailServer();

  it('is where the letter itself is, whatever number is stored', async () => {
    const anna = await anAccount('anna@x');
    const draft = aLetter();
    // Begins with the whole of `draft`, so both have the same header and a search by header alone
    // cannot tell them apart.
    const other = Buffer.concat([draft, Buffer.from('и ещё\r\n')]);
    const nameless = Buffer.from('Subject: scan\r\n\r\n1\r\n');
    const ids = [await receive(anna, draft), await receive(anna, other), await receive(anna, nameless)];
    // Now the stored UIDs belong to other letters, as after a missed change.
    dataBase.run('UPDATE Preview SET UID = UID + 1 WHERE accountId = ?', anna.accountId);
    // The stored UIDs are now 2, 3 and 4: the first two belong to a neighbour, the last to no
    // letter. Each call has to find the real UID.
    const uids = [];
    for (const id of ids) uids.push((await locateOnServer(server.sessions, id))?.UID);
    expect(uids).toEqual([1, 2, 3]);
    // Some servers only estimate the size of a letter.
    const [shown] = await anna.session.identifyManyAsync('INBOX', [3]);
    // With a wrong size and a search that finds nothing, UID 3 has to be confirmed by the closer
    // comparison in `resolveUid`.
    vi.spyOn(anna.session, 'identifyManyAsync').mockResolvedValueOnce([{ ...shown!, size: 999 }]);
    vi.spyOn(anna.session, 'findMessagesAsync').mockResolvedValueOnce([]);
    expect(await locateOnServer(server.sessions, ids[2]!)).toMatchObject({ UID: 3 });
    vi.restoreAllMocks();
    // UID 2 still has the same header as the deleted letter and must not be taken for it.
    await anna.session.deleteMessageAsync('INBOX', 1);
    expect(await locateOnServer(server.sessions, ids[0]!)).toBeUndefined();
    // Setting `uid` to 0 below stands for a server that does not tell the new UID after a move.
    // Trash was empty, so the letter has to be found there as 1.
    const moved = await anna.session.moveMessagesAsync('INBOX', 2, 'Trash');
    const trash = serverFolder(anna.folders.Trash)!;
    expect(await uidOfArrival(anna.session, trash, { ...moved, uid: 0 }, ids[1]!)).toBe(1);
  });

  it('is found again after the server has numbered its letters anew; what it knows by itself comes again', async () => {
    const anna = await anAccount('new@x');
    const [kept, moving, mirror] = [await receive(anna), await receive(anna), await receive(anna)];
    dataBase.markAsKeptHere((await locateOnServer(server.sessions, kept))!);
    dataBase.markAsMoving((await locateOnServer(server.sessions, moving))!, anna.folders.Trash);
    // Ends the connection first, so that the next command opens the folder anew and meets the
    // changed numbering.
    await server.sessions.end();
    server.dovecot.renumber('new@x');
    expect(await finishActionsOfAccount(server.sessions, anna.accountId)).toEqual([]);
    const session = await server.sessions.of(anna.accountId);
    const shown = await session.fetchMessagesByUIDAsync('INBOX', 1, 9);
    // `kept` has gone from the server. `moving` had not left INBOX, so its move is given up and it
    // gets its new UID. `mirror` is still there too, but its row here is deleted.
    expect(shown).toHaveLength(2);
    expect(dataBase.getPreviewById(kept)).toMatchObject({ UID: 0, localMessage: 1 });
    expect(shown.map(({ uid }) => uid)).toContain(dataBase.getUidById(moving));
    expect(dataBase.getPreviewById(mirror)).toBeUndefined();
  });

  it('is found by one look through each folder after a move of many letters was cut off', async () => {
    const anna = await anAccount('large@x');
    // Two letters with identical content match the same UIDs, yet each must end up with one of its
    // own.
    const content = aLetter();
    const ids = [await receive(anna, content), await receive(anna, content)];
    for (let count = 0; count < 8; count++) ids.push(await receive(anna));
    for (const id of ids)
      dataBase.markAsMoving((await locateOnServer(server.sessions, id))!, anna.folders.Trash);
    // Moves three of the ten marked letters, as if the connection had broken within the batch.
    await anna.session.moveManyAsync('INBOX', [1, 2, 3], 'Trash');
    const look = vi.spyOn(IMAPSession.prototype, 'findManyAsync');
    expect(await finishActionsOfAccount(server.sessions, anna.accountId)).toEqual([]);
    // One search per folder, however many letters are unfinished: first the target, then the
    // source for those not found.
    expect(look.mock.calls.map(([path]) => path)).toEqual(['Trash', 'INBOX']);
    vi.restoreAllMocks();
    expect(ids.map((id) => dataBase.getPreviewById(id)!.UID)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
    expect(ids.map((id) => dataBase.getPreviewById(id)!.folderId === anna.folders.Trash)).toEqual(
      ids.map((_, index) => index < 3),
    );
  });

  it('is asked for by one action after another', async () => {
    const anna = await anAccount('turns@x');
    const id = await receive(anna);
    const seen: unknown[] = [];
    // Throws after the server has moved the letter but before the database learns of it, which
    // leaves an interrupted action.
    const failing = runLetterAction(server.sessions, id, async (place) => {
      dataBase.markAsMoving(place!, anna.folders.Trash);
      await anna.session.moveMessagesAsync(place!.path, place!.UID, 'Trash');
      throw new Error('cut off');
    });
    // Queued while the first is still under way. `inTurn` waits for the end of that one but does
    // not pass on its error, and the move is completed before this action gets its place.
    const next = runLetterAction(server.sessions, id, async (place) => void seen.push(place?.path));
    await expect(failing).rejects.toThrow('cut off');
    await next;
    expect(seen).toEqual(['Trash']);
  });

  it('is asked for by itself for what failed together, until all of a hundred have failed so too', async () => {
    const { accountId, folders } = await anAccount('many@x');
    // Local letters need no server, so each batch reaches the action as `elsewhere` in a single
    // call.
    const content = aLetter();
    const letters = Array.from({ length: 350 }, (_, number) => ({
      ...{ accountId, folderId: folders.Archive, localMessage: 1, messageId: `many${number}@x` },
      messageValue: { content },
    }));
    const saved = await dataBase.saveMessages(letters);
    const ids = saved.map((result) => (result as PromiseFulfilledResult<number>).value);
    const damaged = ids[42]!;
    const tried = async (refused: ReadonlySet<number>) => {
      let count = 0;
      const failures = await runBulkAction(server.sessions, ids, async (_, elsewhere) => {
        count++;
        if (elsewhere.some((id) => refused.has(id))) throw new MailError('refused', 'damaged');
      });
      return [count, failures.size];
    };
    // 350 letters make batches of 100, 100, 100 and 50, hence 4 calls. The damaged letter fails
    // the first batch, whose 100 letters then run alone, and 99 of them succeed.
    expect(await tried(new Set([damaged]))).toEqual([4 + 100, 1]);
    // Here all 100 single retries fail as well, so the other three batches count as failed after
    // one call each.
    expect(await tried(new Set(ids))).toEqual([4 + 100, 350]);
  });
});

describe('on a server that allows two connections, of which a phone has one', () => {
  const { server, anAccount } = useMailServer(
    undefined,
    'protocol imap {\n mail_max_userip_connections = 2\n}',
  );

  it('the user and synchronisations share the other', async () => {
    const anna = await anAccount('anna@x');
    const letters = [await receive(anna), await receive(anna)];
    const phone = new IMAPSession(server.dovecot.server('anna@x'));
    // Makes the phone log in now, so that its connection is taken before the others need one.
    await phone.noop();
    await anna.session.folderStatusAsync('Archive');
    for (const _ of letters)
      await withSessions(async (sessions) => (await sessions.of(anna.accountId)).noop());
    // Or else a sync over this connection would miss a new UIDVALIDITY.
    expect(anna.session.isFolderKnown('Archive')).toBe(true);
    const move = (id: number) =>
      movingMessagesToFolders({
        accountId: anna.accountId,
        messagesToMove: [{ id, folderId: anna.folders.INBOX, accountId: anna.accountId, messageId: null }],
        targetFolderId: anna.folders.Trash,
      });
    // The first move runs while `server.sessions` may still hold the free connection; the second
    // starts after that has been ended.
    for (const id of letters) {
      expect(await move(id)).toMatchObject({ suberrors: [] });
      expect(await whereIs(id, anna)).toMatchObject({ ...settled, onServer: ['Trash, as stored'] });
      // For the second letter, no sync is running.
      await server.sessions.end();
    }
    expect(await synchronizeAccount(dataBase.getMailAccount(anna.accountId), true)).toMatchObject({
      result: { status: true, suberrors: [] },
    });
    await phone.disconnectAsync();
  });

  it('whoever comes while the other is still logging in shares it, too, and nobody ends it for the others', async () => {
    const { accountId } = await anAccount('both@x');
    await server.sessions.end();
    const phone = new IMAPSession(server.dovecot.server('both@x'));
    await phone.noop();
    // Three independent users log in at the same moment with one connection left, so those refused
    // have to share the login that succeeds.
    const all = [new ServerSessions(), new ServerSessions(), new ServerSessions()];
    const noop = async (sessions: ServerSessions) => (await sessions.of(accountId)).noop();
    await Promise.all(all.map(noop));
    // Ends the users one by one. The connection has to outlive each of them until the last has
    // left, whoever opened it.
    while (all.length > 0) {
      await all.pop()!.end();
      await Promise.all(all.map(noop));
    }
    await phone.disconnectAsync();
  });
});

it('does what the user does next over another connection when the first one has died under a command', async () => {
  const script: Record<string, string> = {};
  const { server } = await serveScript('imap', script);
  const use = () => acquireSharedSession(-1, new IMAPSession(server));
  const [first, shared] = await Promise.all([use(), use()]);
  expect(shared.session).toBe(first.session);
  await first.session.noop();
  // From here on CREATE gets no answer, so the command below hangs.
  script.CREATE = 'SILENCE';
  // Not awaited, as no reply will come. The empty `catch` keeps its later failure from becoming an
  // unhandled rejection.
  first.session.createSpecialFolder('Archive', 0).catch(() => {});
  const next = await use();
  expect(next.session).not.toBe(first.session);
  await next.session.noop();
  closeScripted();
});

it('keeps the user out of a POP3 mailbox only for a while when the session before his says nothing', async () => {
  const leaveSilent = await lockPopMailbox(-1);
  // Not awaited yet: `lockPopMailbox` counts the caller as waiting before its first pause, so the
  // next line already sees it. After 10 ms it goes on although the first lock is still held.
  const entering = lockPopMailbox(-1, 10);
  expect(isMailboxWanted(-1)).toBe(true);
  const leave = await entering;
  expect(isMailboxWanted(-1)).toBe(false);
  leave();
  leaveSilent();
});

it('lets a synchronisation remove only mirrors that the server no longer shows', () => {
  const letter = (UID: number, isMirror = 1) =>
    ({
      id: UID,
      folderId: 1,
      UID,
      messageId: '',
      date: null,
      allFlags: 0,
      localMessage: 0,
      isMirror,
    }) as const;
  // UID 1 is still shown, 3 is no mirror, and 10 is not below `uidNext`, so it may have arrived
  // after the folder was opened. That leaves 2.
  const stored = [letter(1), letter(2), letter(3, 0), letter(10)];
  expect(removableLetters(stored, new Set([1]), 10)).toEqual([letter(2)]);
});
