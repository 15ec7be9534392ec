/*
 * Moves, keeps, restores, saves and deletes letters against a test mail server, mostly under
 * trouble: refused commands, lost connections, stale references and changes by other programs.
 * Each test receives letters into accounts that only it uses, may alter the database or a session
 * method, runs the operations, and compares their results with what `whereIs` finds on the servers
 * and in the store. The accounts' own sessions play the other program, as they change the server
 * without telling the database. Within a test the steps build on each other, so their order
 * counts.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { MailError } from '../../../../platform/mail/connection/MailError';
import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { POPSession } from '../../../../platform/mail/pop3/POPSession';
import { dataBase } from '../../singletons';
import { cutAt, refuse } from '../interceptions.fixture';
import { receive, useMailServer, whereIs, type StoredAccount } from '../mailServer.fixture';
import { finishActionsOfAccount } from '../server/runLetterAction';
import { withSessions } from '../server/ServerSessions';
import { deleteMessageFromBasket } from './deleteMessage';
import { appendMessagesToServer, removeMessagesFromServer } from './serverCopies';
import { moveMessagesToAnotherAccount, movingMessagesToFolders } from './moveMessages';
import { saveFlags } from './saveFlags';
import { saveMessageToFile } from './saveMessageToFile';

// The spies sit on prototypes that all sessions share, so one left behind by a failed test would
// disturb the tests after it.
afterEach(() => vi.restoreAllMocks());

/**
 * The expected list has a single entry. Pass both accounts to `whereIs` after a move between them,
 * or a copy left behind in the other one goes unnoticed.
 */
const onServer = (folder: string) => ({ onServer: [folder], localMessage: 0, isSettled: true });
const HERE = { onServer: [], localMessage: 1, isSettled: true };

/**
 * The source folder is always given as the inbox, even when the letter lies elsewhere, as when one
 * is moved back from `Archive` in the POP3 test.
 */
const moveTo = (source: StoredAccount, target: StoredAccount, ...previewIds: number[]) =>
  moveMessagesToAnotherAccount({
    previewIds,
    sourceAccountId: source.accountId,
    sourceFolderId: source.folders.INBOX,
    targetAccountId: target.accountId,
    targetFolderId: target.folders.Archive,
  });

// A server that announces just IMAP4rev1 offers neither MOVE nor UIDPLUS, so it has no single
// command for a move and does not tell the UID of an uploaded letter. The results must be the same
// on both kinds.
describe.each([
  ['with all extensions', undefined],
  ['of the oldest kind', 'IMAP4rev1'],
])('on a server %s', (_, capabilities) => {
  const { server, anAccount } = useMailServer(capabilities);

  it('moves letters to another account, or leaves them where they are', async () => {
    const [anna, boris] = [await anAccount('anna@x'), await anAccount('boris@x')];
    const [moved, , refused] = [await receive(anna), await receive(anna), await receive(anna)];
    // UIDs in the new inbox count from 1, so 3 belongs to `refused`. A deletion of 1 and 3 in one
    // command would be refused as a whole, yet `moved` must still succeed: one bad letter may not
    // hold up the others.
    refuse('deleteManyAsync', 3);
    const results = await moveTo(anna, boris, 99_999, moved, refused);
    const entry = { folderId: anna.folders.INBOX, recieved: [], changed: [], removed: [moved] };
    expect(results).toMatchObject([
      { status: false, messageId: '99999', suberrors: [{ text: /99999/ }] },
      { status: true, suberrors: [], profileChanges: { folderChanges: [entry, entry] } },
      {
        status: false,
        suberrors: [{ text: `Ошибка перемещения сообщения с id=${refused}: deleteMessageDraft: damaged` }],
      },
    ]);
    expect(await whereIs(moved, anna, boris)).toEqual(onServer('Archive, as stored'));
    expect(await whereIs(refused, anna, boris)).toEqual(onServer('INBOX, as stored'));
    // One letter with the flags 0 is all that `Archive` may hold. A second one would be a copy of
    // the refused letter, which is still in the inbox of `anna`.
    expect((await boris.session.fetchMessagesByUIDAsync('Archive', 1, 9)).map(({ flags }) => flags)).toEqual([
      0,
    ]);
  });

  it.each(['imap', 'pop'])(
    'moves a letter that a rule has taken to another account meanwhile: back to one of %s',
    async (protocol) => {
      const [anna, boris] = [await anAccount(`back-${protocol}@x`), await anAccount(`taken-${protocol}@x`)];
      const [id, other] = [await receive(anna), await receive(anna)];
      await moveTo(anna, boris, id);
      // The protocol changes only now, so the move before it still ran over IMAP on both sides.
      dataBase.run('UPDATE MailAccount SET incomeProtocol = ? WHERE id = ?', protocol, anna.accountId);
      if (protocol === 'pop') {
        dataBase.run('UPDATE Folder SET local = 1 WHERE accountId = ?', anna.accountId);
        await removeMessagesFromServer([other]);
      }
      const { accountId, folders } = anna;
      // Both references claim the inbox of `anna`, but `id` is already in `Archive` of `boris`.
      // The operation must go by where the store has the letter, not by the request.
      const messagesToMove = [id, other].map((one) => ({
        ...{ id: one, accountId, folderId: folders.INBOX, messageId: null },
      }));
      const request = { accountId, messagesToMove, targetFolderId: folders.Trash };
      expect(await movingMessagesToFolders(request)).toMatchObject({ status: true, suberrors: [] });
      // POP3 knows no folders on the server, so there the letter comes back as one stored only
      // here, and the copy on the server of `boris` must be gone, too.
      const place = protocol === 'imap' ? onServer('Trash, as stored') : HERE;
      expect(await whereIs(id, anna, boris)).toEqual(place);
      expect(dataBase.getPreviewById(id)).toMatchObject({ folderId: folders.Trash });
    },
  );

  it('touches no letter when the other account cannot be reached, or has no such folder', async () => {
    const [anna, boris] = [await anAccount('anna2@x'), await anAccount('boris2@x')];
    const id = await receive(anna);
    // An id without a folder in the store fails for the letter alone, as an entry in the results.
    // The unreachable server below rejects the whole call instead.
    const nowhere = { ...boris, folders: { ...boris.folders, Archive: 99_999 } };
    expect(await moveTo(anna, nowhere, id)).toMatchObject([{ status: false, suberrors: [{}] }]);
    expect(await whereIs(id, anna)).toEqual(onServer('INBOX, as stored'));
    dataBase.run('UPDATE MailAccount SET imapPort = 1 WHERE id = ?', boris.accountId);
    await expect(moveTo(anna, boris, id)).rejects.toMatchObject({
      text: 'Не удалось переместить: Ошибка соединения. Code: 1',
    });
    // Port 1 is still set, so this move can succeed only without a connection to `boris`: with
    // `eraseMailFromServer`, the letter is kept here and not uploaded.
    dataBase.run('UPDATE MailAccount SET eraseMailFromServer = 1 WHERE id = ?', boris.accountId);
    expect(await moveTo(anna, boris, id)).toMatchObject([{ status: true, suberrors: [] }]);
    expect(await whereIs(id, anna, boris)).toEqual(HERE);
  });

  it('leaves no copy in a folder that the other server does not open', async () => {
    const [anna, boris] = [await anAccount('anna3@x'), await anAccount('boris3@x')];
    const id = await receive(anna);
    // Take the original before the spy replaces it. Looked up inside the mock, the method would be
    // the mock itself and call itself without end.
    const { folderStatusAsync } = IMAPSession.prototype;
    vi.spyOn(IMAPSession.prototype, 'folderStatusAsync').mockImplementation(function (
      this: IMAPSession,
      path,
    ) {
      if (path === 'Archive') return Promise.reject(new MailError('refused', 'try later'));
      return folderStatusAsync.call(this, path);
    });
    expect(await moveTo(anna, boris, id)).toMatchObject([{ status: false, suberrors: [{}] }]);
    // Lift the refusal before looking for a copy, so that the check meets the real server.
    vi.restoreAllMocks();
    expect(await whereIs(id, anna, boris)).toEqual(onServer('INBOX, as stored'));
  });

  it('keeps letters here alone and puts them back, with their flags', async () => {
    const anna = await anAccount('kept@x');
    const ids = [await receive(anna), await receive(anna)];
    const [kept, refused] = ids as [number, number];
    dataBase.threadMessage(kept);
    refuse('deleteManyAsync', 2);
    expect(await removeMessagesFromServer(ids)).toMatchObject([
      { status: true, messagesChanged: 1, folderChanges: { changed: [kept] } },
      { status: false, messagesChanged: 0, suberrors: [{ text: 'damaged' }] },
    ]);
    vi.restoreAllMocks();
    expect(await whereIs(kept, anna)).toEqual(HERE);
    expect(await whereIs(refused, anna)).toEqual(onServer('INBOX, as stored'));
    // Keeping a letter here twice is no error; the second call just counts no change.
    expect(await removeMessagesFromServer([kept])).toMatchObject([{ status: true, messagesChanged: 0 }]);
    dataBase.run('UPDATE Preview SET allFlags = 5 WHERE id = ?', kept);
    // The user marks the letter as unread during the upload.
    const append = IMAPSession.prototype.appendMessageAsync;
    // Holds the unfinished `saveFlags` until the upload is over. The mock waits only for the
    // change in the store, from 5 to 4: if `saveFlags` has to wait for the running upload,
    // awaiting it there would never end.
    let marked: unknown;
    vi.spyOn(IMAPSession.prototype, 'appendMessageAsync').mockImplementationOnce(async function (
      this: IMAPSession,
      ...letter
    ) {
      const { accountId, folders } = anna;
      marked = saveFlags([{ previewId: kept, accountId, folderId: folders.INBOX, isViewed: false }]);
      await vi.waitFor(() => expect(dataBase.getPreviewFlags(kept)).toBe(4));
      // These arguments were read before the user's change, so the upload still carries the flags
      // 5. The flags 4 expected at the end show that the change reaches the server all the same.
      return append.apply(this, letter);
    });
    expect(await appendMessagesToServer(ids)).toMatchObject([{ messagesChanged: 1 }, { messagesChanged: 0 }]);
    await marked;
    expect(await whereIs(kept, anna)).toEqual(onServer('INBOX, as stored'));
    // The upload gets UID 3 because 1 and 2 were given out before, and a server does not reuse the
    // UID of a deleted letter.
    expect(await anna.session.fetchMessagesByUIDAsync('INBOX', 3, 3)).toEqual([{ uid: 3, flags: 4 }]);
  });

  it('keeps here what another program has deleted, and leaves alone what it has moved', async () => {
    const anna = await anAccount('stale@x');
    const [deleted, moved, other] = [await receive(anna), await receive(anna), await receive(anna)];
    // Only the server changes here. The store still has all three letters in the inbox, under the
    // UIDs 1 to 3.
    await anna.session.moveManyAsync('INBOX', [2, 3], 'Archive');
    await anna.session.deleteMessageAsync('INBOX', 1);
    expect(await removeMessagesFromServer([deleted, moved])).toMatchObject([
      { status: true, messagesChanged: 1 },
      { status: false, suberrors: [{ text: /переместила другая программа/ }] },
    ]);
    expect(await whereIs(deleted, anna)).toEqual(HERE);
    const { accountId, folders } = anna;
    dataBase.run('UPDATE Folder SET local = 1 WHERE id = ?', folders.Drafts);
    const messagesToMove = [{ id: other, accountId, folderId: folders.INBOX, messageId: null }];
    // A move to a local folder also takes a letter off the server, so it has to notice as well
    // that `other` is now in `Archive`.
    await movingMessagesToFolders({ accountId, messagesToMove, targetFolderId: folders.Drafts });
    for (const id of [moved, other]) expect(dataBase.getPreviewById(id)).toMatchObject({ localMessage: 0 });
  });

  it('saves a letter as it came, also one that has to be fetched again', async () => {
    const anna = await anAccount('saved@x');
    const id = await receive(anna);
    // Read the source before `deleteMessages` below. The file is then written from what the server
    // sends and must match this byte for byte.
    const content = Buffer.from(await dataBase.getSourceMessage(id));
    const savePath = join(mkdtempSync(join(tmpdir(), 'saved-')), 'Договор.eml');
    await dataBase.deleteMessages(id);
    expect(await saveMessageToFile({ msgId: id, savePath })).toEqual({ status: true, suberrors: [] });
    expect(readFileSync(savePath)).toEqual(content);
    await expect(saveMessageToFile({ msgId: 99_999, savePath })).rejects.toMatchObject({
      title: 'Не удалось получить содержимое сообщения',
    });
  });

  it('deletes letters of a POP3 account on its server when they leave the inbox', async () => {
    const anna = await anAccount('pop@x');
    const boris = await anAccount('imap@x');
    const ids: number[] = [];
    for (let count = 0; count < 5; count++) ids.push(await receive(anna));
    // Each call opens a new session, since a POP3 session shows the mailbox as it was at login. It
    // also disconnects at once, because a server may lock the mailbox for as long as a session
    // lasts.
    const listed = async () => {
      const session = new POPSession(server.dovecot.server('pop@x', 'pop3'));
      await session.connect();
      await session.login();
      const letters = await session.fetchMessages();
      await session.disconnect();
      return letters.map(({ UID }) => UID);
    };
    const uids = await listed();
    const { port } = server.dovecot.server('pop@x', 'pop3');
    dataBase.run(
      `UPDATE MailAccount SET incomeProtocol = 'pop', imapPort = ? WHERE id = ?`,
      port,
      anna.accountId,
    );
    // Pairs letters and POP3 identifiers by position, which relies on the server listing them in
    // order of arrival.
    ids.forEach((id, index) =>
      dataBase.run('UPDATE Preview SET popUID = ?, UID = 0 WHERE id = ?', uids[index], id),
    );
    const [moved, gone, deleted, other, cutOff] = ids as [number, number, number, number, number];
    // IMAP UID 2 is `gone`, the second letter received. It vanishes from the server while the
    // store still lists it.
    await anna.session.deleteMessageAsync('INBOX', 2);
    const refs = (...some: number[]) =>
      some.map((id) => ({ id, accountId: anna.accountId, folderId: anna.folders.INBOX, messageId: null }));
    const target = { accountId: anna.accountId, targetFolderId: anna.folders.Trash };
    expect(await movingMessagesToFolders({ ...target, messagesToMove: refs(moved, gone) })).toMatchObject({
      status: true,
      suberrors: [{ text: new RegExp(`Сообщение не найдено на сервере. UID = ${uids[1]}`) }],
      // The letters were moved in the store all the same.
      profileChanges: { folderChanges: [{ folderId: anna.folders.INBOX, removed: [moved, gone] }, {}] },
    });
    for (const id of [moved, gone])
      expect(dataBase.getPreviewById(id)).toMatchObject({ folderId: anna.folders.Trash, localMessage: 1 });
    // Two are missing now: `moved`, deleted by the move, and `gone`, deleted before it. Each later
    // step takes one more from the front of the list.
    expect(await listed()).toEqual(uids.slice(2));
    const request = { accountId: anna.accountId, folderId: anna.folders.Trash };
    // `moved` has already left the server, and its reference still names the inbox. That must not
    // stop the deletion of `deleted`.
    await deleteMessageFromBasket({ ...request, messagesToRemove: refs(moved, deleted) });
    expect(await listed()).toEqual(uids.slice(3));
    expect(await moveTo(anna, boris, other)).toMatchObject([{ status: true, suberrors: [] }]);
    expect(await listed()).toEqual(uids.slice(4));
    expect(await whereIs(other, boris)).toEqual(onServer('Archive, as stored'));
    // With `anna` on POP3, the first IMAP change is the upload to `boris`. The letter arrives
    // there, but the connection breaks before its UID can be stored.
    cutAt(0, true);
    expect(await moveTo(anna, boris, cutOff)).toMatchObject([{ status: false }]);
    vi.restoreAllMocks();
    // The next sync of the other account finds the copy there.
    await withSessions((sessions) => finishActionsOfAccount(sessions, boris.accountId));
    expect(await whereIs(cutOff, boris)).toEqual(onServer('Archive, as stored'));
    // Back to the first account: nothing may be uploaded there.
    await moveTo(boris, anna, other);
    expect(await whereIs(other, boris)).toEqual(HERE);
  });
});
