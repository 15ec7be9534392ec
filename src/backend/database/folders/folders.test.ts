/*
 * Tests finding, removing and synchronising folders through the methods of `DataBase`, against
 * real SQL rather than mocks. Each test gets its own store, but within a test the steps build on
 * each other, so their order matters.
 */
import { expect, it } from 'vitest';
import { eachMailStore } from '../eachMailStore.fixture';
import { addAccount } from '../mailStore.fixture';

/**
 * Still empty here and filled before each test, so its members can only be read inside a test.
 */
const store = eachMailStore();

it('finds folders by kind, of one account or of all', () => {
  const { dataBase, accountId, folders } = store;
  const other = addAccount(dataBase, 'other@x');
  const apart = { Trash: true, Drafts: true, Inbox: false };
  // `Inbox: false` adds no bit to the mask. The ids come back in ascending order.
  expect(dataBase.getFolderIdsByType(apart, accountId)).toEqual([folders.Drafts, folders.Trash]);
  // Two kinds in each of two accounts make 4.
  expect(dataBase.getFolderIdsByType(apart)).toHaveLength(4);
  expect(dataBase.getFolderIdsByAccIdAndType(other.accountId, { Inbox: true })).toEqual([
    other.folders.INBOX,
  ]);
  // The decoded name serves only for the title of an error and is not stored. Archive is now
  // local, which leaves 3 folders of the server.
  dataBase.setMailFolders({ path: 'Archive' }, accountId, 'Архив', 1);
  expect(dataBase.getFolderById(folders.Archive)).toEqual({ name: 'Archive', local: 1 });
  expect(dataBase.getMessagesFolders(accountId)).toHaveLength(3);
  expect(dataBase.getAccountIdForFolderId(folders.Archive)).toBeUndefined();
  expect(dataBase.getAccountIdForAnyFolderId(folders.Archive)).toBe(accountId);
  expect([dataBase.getFolderById(99), dataBase.getFolderFlags(99)]).toEqual([{}, 0]);
  // No account has the id 99, so the foreign key rejects the row. The failure is returned, not
  // thrown.
  expect(dataBase.saveMailFolder({ path: 'a', flags: 0 }, 99, 'Папка', 0)).toMatchObject({
    title: 'Не удалось сохранить папку Папка',
    text: 'syncFolders: FOREIGN KEY constraint failed',
  });
});

it('removes a folder with its letters, but never one that holds the only copy of a letter', async () => {
  const { dataBase, accountId, folders, save } = store;
  const letters = () => dataBase.executeQuery<{ id: number }>('SELECT id FROM Preview').map(({ id }) => id);
  const remove = (name: string, isLocal = false) =>
    dataBase.removeMailFolder({ name }, accountId, name, isLocal);
  const kept = await save({ localMessage: 1 });
  await save();
  await save({ folderId: folders.Archive });
  // Archive is still a folder of the server, so a removal of local folders does not match it and
  // all 3 letters stay.
  await remove('Archive', true);
  expect(letters()).toHaveLength(3);
  // Archive goes with its letter. INBOX loses one letter but still holds `kept`, so it becomes
  // local instead of being deleted.
  expect([await remove('Archive'), await remove('INBOX')]).toEqual([undefined, undefined]);
  expect(letters()).toEqual([kept]);
  expect(dataBase.getFolder(folders.Archive, accountId)).toBeUndefined();
  expect(dataBase.getFolder(folders.INBOX, accountId)).toMatchObject({ local: 1 });
  await remove('INBOX', true);
  expect(letters()).toEqual([kept]);
});

it('keeps how far a folder is synchronised, numbers of 63 bits included', () => {
  const { dataBase, accountId, folders } = store;
  const folder = [accountId, folders.INBOX] as const;
  const state = () => [
    dataBase.messageGetUidValidity(...folder),
    dataBase.messageGetModSeq(...folder),
    dataBase.messageGetLastUpdatedMessageId(...folder),
  ];
  expect(state()).toEqual([0, 0n, 0]);
  // A number has only 53 bits of precision and would lose the final 1, so this fails if the value
  // is ever read as a number.
  dataBase.messageSetModSeq(...folder, 2n ** 62n + 1n);
  expect(state()).toEqual([0, 2n ** 62n + 1n, 0]);
  dataBase.messageSetUidValidity(...folder, 4_000_000_000);
  // SQLite ranks text above numbers, so without the CAST in the update, max() could keep '17 '
  // even against 18.
  dataBase.executeCommand(`UPDATE SyncMessage SET lastUid = '17 '`, true);
  // 0 means that the server has not reported the UID of a new letter.
  dataBase.messageSetLastUpdatedMessageId(...folder, 0);
  expect(state()).toEqual([4_000_000_000, 2n ** 62n + 1n, 17]);
  dataBase.messageSetLastUpdatedMessageId(...folder, 18);
  expect(state().at(-1)).toBe(18);
});
