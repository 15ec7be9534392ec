/*
 * These tests send the window's move, delete and flag requests through the mail server and
 * accounts that `useMailServer` sets up. They check the outcome from three sides: the result for
 * the window, the rows in the store, and the letters in the server's folders. `receive` puts a
 * letter in both the store and the inbox. `anna.session` then changes the server behind the
 * store's back, as another mail program would, and `refuse` makes a single server call fail. The
 * tests name letters by UID on the server but by preview id in the store, so the order in which
 * letters arrive matters.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { MessageRef } from '../../../types/mailRequests';
import { dataBase } from '../../singletons';
import { fetchNew, receive, useMailServer, whereIs, type StoredAccount } from '../mailServer.fixture';
import { refuse } from '../interceptions.fixture';
import { deleteMessageFromBasket } from './deleteMessage';
import { movingMessagesToFolders } from './moveMessages';
import { saveFlags } from './saveFlags';

/**
 * These are bits of one number: a letter with both flags has 1 | 4 = 5.
 */
const [SEEN, FLAGGED] = [1, 4];

/** The letters as the window knows them: all in the inbox, even if that is no longer so. */
const refsTo = ({ accountId, folders }: StoredAccount, ids: readonly number[]): MessageRef[] =>
  ids.map((id) => ({ id, accountId, folderId: folders.INBOX, messageId: null }));

/**
 * The references name the inbox even for a letter that has left it, so a move succeeds only if the
 * code looks up the present folder in the store.
 */
const move = (account: StoredAccount, ids: readonly number[], folder: 'INBOX' | 'Archive' | 'Trash') =>
  movingMessagesToFolders({
    accountId: account.accountId,
    messagesToMove: refsTo(account, ids),
    targetFolderId: account.folders[folder],
  });

// This also runs after a test that failed halfway, so its spies cannot reach the next test.
afterEach(() => vi.restoreAllMocks());

// Each test in this block runs once per row, and the expected results are the same whatever the
// server can do.
describe.each([
  ['with all extensions', undefined],
  ['of the oldest kind', 'IMAP4rev1'],
])('on a server %s', (_, capabilities) => {
  const { anAccount } = useMailServer(capabilities);
  // Expected state of a letter that has its copy on the server and no action pending.
  const settled = { localMessage: 0, isSettled: true };

  // Letters arrive one at a time, so in a new account the nth id belongs to UID n of the inbox.
  // The tests rely on this when they delete or refuse a letter by UID.
  const receiveSome = async (account: StoredAccount, count: number) => {
    const ids: number[] = [];
    for (let number = 0; number < count; number++) ids.push(await receive(account));
    return ids;
  };

  it('moves letters together, and says nothing of those that another program has deleted before the user', async () => {
    const anna = await anAccount('moved@x');
    const ids = await receiveSome(anna, 4);
    const [first, gone, third, fourth] = ids as [number, number, number, number];
    await move(anna, [fourth], 'Archive');
    // UID 2 is `gone`. The store still has its row, so the next move learns of the loss only from
    // the server.
    await anna.session.deleteMessageAsync('INBOX', 2);
    const result = await move(anna, ids, 'Trash');
    const { INBOX, Archive, Trash } = anna.folders;
    // `removed` lists preview ids, but `recieved` lists UIDs in the target folder, here 1 to 3
    // because the trash was empty. The lost letter gets an entry of its own at the end, as it left
    // the inbox without reaching the trash.
    expect(result).toMatchObject({
      status: true,
      suberrors: [],
      profileChanges: {
        accountId: anna.accountId,
        folderChanges: [
          { folderId: INBOX, removed: [first, third] },
          { folderId: Archive, removed: [fourth] },
          { folderId: Trash, recieved: [1, 2, 3] },
          { folderId: INBOX, removed: [gone] },
        ],
      },
    });
    for (const id of [first, third, fourth])
      expect(await whereIs(id, anna)).toEqual({ ...settled, onServer: ['Trash, as stored'] });
    // The letter is already in the target folder, so it is dropped from the sources and nothing is
    // moved.
    expect(await move(anna, [first], 'Trash')).toMatchObject({ status: true, suberrors: [] });
    // The row of `gone` is deleted by now. For the trash that is what the user wanted; for any
    // other target, as below, it is an error.
    expect(await move(anna, [gone], 'Trash')).toMatchObject({ suberrors: [] });
    const text = expect.stringContaining('удалила или переместила другая программа') as string;
    expect(await move(anna, [gone], 'Archive')).toMatchObject({ suberrors: [{ text }] });
  });

  it('moves a letter elsewhere that was to go to a folder which another program has deleted', async () => {
    const anna = await anAccount('folderless@x');
    const id = await receive(anna);
    await anna.session.deleteFolder('Archive');
    expect((await move(anna, [id], 'Archive'))!.suberrors).toHaveLength(1);
    // This works only if the failed move has left no mark that sends later actions to look in the
    // missing folder.
    expect(await move(anna, [id], 'Trash')).toMatchObject({ suberrors: [] });
    expect(await anna.session.fetchMessagesByUIDAsync('Trash', 1, 1)).toHaveLength(1);
  });

  it('keeps letters here alone that go to a folder of this computer, unless their server refuses', async () => {
    const anna = await anAccount('local@x');
    dataBase.run('UPDATE Folder SET local = 1 WHERE id = ?', anna.folders.Archive);
    const [kept, refused, late] = (await receiveSome(anna, 3)) as [number, number, number];
    // UID 2 is `refused`. The three letters are deleted in one call, so the refusal must not keep
    // the other two from being moved.
    refuse('deleteManyAsync', 2);
    expect((await move(anna, [kept, refused, late], 'Archive'))!.suberrors).toHaveLength(1);
    vi.restoreAllMocks();
    for (const id of [kept, late]) {
      expect(await whereIs(id, anna)).toEqual({ onServer: [], localMessage: 1, isSettled: true });
      expect(dataBase.getPreviewById(id)).toMatchObject({ folderId: anna.folders.Archive, UID: 0 });
    }
    expect(await whereIs(refused, anna)).toEqual({ ...settled, onServer: ['INBOX, as stored'] });
    // Once letters are only on this device, moving them needs no server.
    expect(await move(anna, [kept], 'Trash')).toMatchObject({ suberrors: [] });
    // The trash is a folder on the server, yet the letter is not uploaded: it changes folder in
    // the store and stays local.
    expect(await whereIs(kept, anna)).toEqual({ onServer: [], localMessage: 1, isSettled: true });
    // As before a folder is deleted: letters that have already left the folder stay where they are.
    const messagesToMove = refsTo(anna, [kept, late]).map((letter) => ({
      ...letter,
      folderId: anna.folders.Archive,
    }));
    // The target 0 is never looked up, because `isFolderNotExist` is handled before the check that
    // the target exists.
    const request = { accountId: anna.accountId, targetFolderId: 0, isFolderNotExist: true };
    expect(await movingMessagesToFolders({ ...request, messagesToMove })).toBeUndefined();
    // `kept` went to the trash earlier, so its reference to the archive is outdated and it is left
    // alone. Only `late` loses its folder.
    expect([kept, late].map((id) => dataBase.getPreviewById(id)!.folderId)).toEqual([anna.folders.Trash, 0]);
    expect(dataBase.getLocalMessages().map(({ id }) => id)).toContain(late);
  });

  it('spares a letter that is on its way back from the trash, but no other', async () => {
    const anna = await anAccount('restored@x');
    const [restored, doomed] = (await receiveSome(anna, 2)) as [number, number];
    await move(anna, [restored, doomed], 'Trash');
    const { accountId, folders } = anna;
    const messagesToRemove = refsTo(anna, [restored, doomed]).map((ref) => ({
      ...ref,
      folderId: folders.Trash,
    }));
    // Deliberately not awaited: the deletion must start while the move is still under way. Its
    // request still names both letters as being in the trash.
    const moving = move(anna, [restored], 'INBOX');
    const result = await deleteMessageFromBasket({ accountId, folderId: folders.Trash, messagesToRemove });
    await moving;
    expect(result).toMatchObject({
      suberrors: [],
      profileChanges: { folderChanges: [{ removed: [doomed] }] },
    });
    expect(await whereIs(restored, anna)).toEqual({ ...settled, onServer: ['INBOX, as stored'] });
    expect(dataBase.getPreviewById(doomed)).toBeUndefined();
  });

  it('deletes letters for ever, one failure touching no other', async () => {
    const anna = await anAccount('deleted@x');
    const ids = await receiveSome(anna, 4);
    const [first, refused, third, other] = ids as [number, number, number, number];
    await move(anna, [third], 'Trash');
    // UID 1 is `first`. A letter that the server no longer has counts as deleted, not as a
    // failure.
    await anna.session.deleteMessageAsync('INBOX', 1);
    refuse('deleteManyAsync', 2);
    const result = await deleteMessageFromBasket({
      accountId: anna.accountId,
      folderId: anna.folders.Trash,
      messagesToRemove: refsTo(anna, [first, refused, third]),
    });
    expect(result).toMatchObject({
      status: true,
      suberrors: [{ title: 'Не удалось удалить черновик', text: 'deleteMessageDraft: damaged' }],
      profileChanges: { folderChanges: [{ folderId: anna.folders.Trash, removed: [first, third] }] },
    });
    expect(ids.map((id) => dataBase.getPreviewById(id)?.id)).toEqual([undefined, refused, undefined, other]);
    // What remains is `refused` and `other`, which was not in the request.
    expect(await anna.session.fetchMessagesByUIDAsync('INBOX', 1, 9)).toHaveLength(2);
    expect(await anna.session.fetchMessagesByUIDAsync('Trash', 1, 9)).toEqual([]);
  });

  it('says so when nothing was done, for the server had numbered its letters anew', async () => {
    const anna = await anAccount('anew@x');
    const ids = await receiveSome(anna, 3);
    const { accountId, folders } = anna;
    // Changes the stored `uidValidity`, so that it no longer matches the server's and the stored
    // UIDs cannot be relied on.
    const forget = () =>
      dataBase.run('UPDATE SyncMessage SET uidValidity = 1 WHERE folderId = ?', folders.INBOX);
    const remove = (some: readonly number[]) =>
      deleteMessageFromBasket({ accountId, folderId: folders.INBOX, messagesToRemove: refsTo(anna, some) });
    forget();
    expect(await remove(ids.slice(1))).toMatchObject({
      suberrors: [{ title: 'Сервер пронумеровал письма заново. Удалите письмо ещё раз' }],
      profileChanges: { folderChanges: [{ removed: ids.slice(1) }] },
    });
    const fetched = async () => (await fetchNew(anna)).map(({ previewId }) => previewId!);
    const [first] = await fetched();
    forget();
    expect(await move(anna, [first!], 'Trash')).toMatchObject({ suberrors: [{}] });
    // Fetching first gives the letters new rows with current UIDs, so this time the deletion
    // reaches the server and the next fetch brings nothing back.
    expect(await remove(await fetched())).toMatchObject({ suberrors: [] });
    expect(await fetched()).toEqual([]);
    // A letter with Bcc recipients, which only the store knows: it is kept and found again when the server numbers its folder
    // anew.
    const known = await receiveSome(anna, 1);
    dataBase.run(`UPDATE Preview SET bcc = 'boris@x' WHERE id = ?`, known[0]);
    forget();
    expect(await remove(known)).toMatchObject({ suberrors: [] });
    expect(await fetched()).toEqual([]);
  });

  it('changes the flags that the window names and no others, wherever the letter is', async () => {
    const anna = await anAccount('flags@x');
    const [moved, refused] = (await receiveSome(anna, 2)) as [number, number];
    const change = (previewId: number, isViewed: boolean) => ({
      accountId: anna.accountId,
      folderId: anna.folders.INBOX,
      previewId,
      isViewed,
    });
    await move(anna, [moved], 'Archive');
    // Only the server learns of this flag. If `saveFlags` wrote the store's whole set of flags
    // instead of the one change, it would be lost.
    await anna.session.storeFlagsByUIDAsync('Archive', 1, 'StoreFlagsKindAdd', FLAGGED);
    const seen = async () => [
      dataBase.getPreviewFlags(moved),
      (await anna.session.fetchMessagesByUIDAsync('Archive', 1, 1))[0]!.flags,
    ];
    expect(await saveFlags([change(moved, true)])).toEqual({ status: true, errorMsgs: [] });
    expect(await seen()).toEqual([SEEN, SEEN | FLAGGED]);
    refuse('storeFlagsOfManyAsync', 2);
    // Three changes give two errors: one refused by the server, and one for an id that the store
    // lacks. The change between them still takes effect.
    const { status, errorMsgs } = await saveFlags([
      change(refused, true),
      change(moved, false),
      change(99_999, true),
    ]);
    expect([status, errorMsgs.length]).toEqual([false, 2]);
    expect(await seen()).toEqual([0, FLAGGED]);
    // The store keeps the user's change even though the server refused it.
    expect(dataBase.getPreviewFlags(refused)).toBe(SEEN);
  });
});

describe('in a mailbox that is full, on a server that only copies letters', () => {
  // The quota allows one message. Without a move command, the letter must be copied before the
  // original is deleted, which would need room for two.
  const { anAccount } = useMailServer(
    'IMAP4rev1',
    'mail_plugins = quota\nplugin {\n quota = maildir:User\n quota_rule = *:messages=1\n}',
  );

  it('leaves a letter where it is, and says how to make room', async () => {
    const anna = await anAccount('full@x');
    const id = await receive(anna);
    const { suberrors } = (await move(anna, [id], 'Trash'))!;
    expect(suberrors).toMatchObject([{ title: /Почтовый ящик переполнен: .* переместите письма/ }]);
    // `isSettled` is not compared here, only that the letter is still in the inbox and not marked
    // as local.
    expect(await whereIs(id, anna)).toMatchObject({ onServer: ['INBOX, as stored'], localMessage: 0 });
  });
});
