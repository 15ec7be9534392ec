/*
 * Tests the request functions of the store together with `databaseHandlers` on a working database
 * in the data folder. A stubbed `window.quorvex` takes the place of the process boundary:
 * `sendToMain` runs the handler and passes the reply to the listener registered under the reply
 * name. All tests share one `dataBase`, and only contacts and user parameters are emptied between
 * them, so a test that fills or renames other tables has to restore them itself.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { openDataFolder } from '../../src/backend/dataFolder';
import { logger } from '../../src/backend/journal';
import { dataBase } from '../../src/backend/singletons';
import { SECTION } from '../../src/constants/sections';
import {
  deleteLdapConnectionProfile,
  deleteLocalContactsFromDb,
  loadLdapContactPhones,
  loadLocalContacts,
  saveLdapConnectionProfile,
  saveLdapContactsToDb,
  saveLocalContactsToDb,
} from '../../src/store/requests/contacts';
import { changeDatabase, queryDatabase } from '../../src/store/requests/database';
import { isAgreed, saveAgreements } from '../../src/store/requests/agreements';
import { loadUserParam, saveHomeTabToDb, saveUserParam } from '../../src/store/requests/userParams';
import type { WindowBridge } from '../../src/types/bridge';
import type { DbQueryRequest } from '../../src/types/dbQuery';
import { type PageRequest, replyName } from '../../src/types/messages';
import { databaseHandlers } from './database';

/** Connects the requests of the page to the handler. Messages are copied, as between processes. */
beforeAll(async () => {
  await openDataFolder();
  // Holds one listener for each reply name. The name includes the request id, so replies to
  // requests that run at the same time do not mix.
  const listeners = new Map<string, (data: unknown) => void>();
  const quorvex: Partial<WindowBridge> = {
    getFromMain: (name, listener) => void listeners.set(name, listener),
    removeAllListeners: (name) => void listeners.delete(name),
    sendToMain: async (name, data) => {
      // The JSON round trip drops fields that are `undefined` but keeps `null`. The contact tests
      // depend on this difference between an omitted and a cleared field.
      const { id, params } = JSON.parse(JSON.stringify(data)) as PageRequest;
      // Starting inside `then` turns a synchronous throw of the handler into a rejection as well.
      // Either outcome becomes a reply, and a single error is sent as a list of one, which is why
      // the tests below expect arrays.
      const reply = await Promise.resolve()
        .then(() => databaseHandlers().dbQuery(params as DbQueryRequest))
        .then(
          (result) => ({ result }),
          (error: unknown) => ({ errorMsgs: [error] }),
        );
      listeners.get(replyName(name, id))?.(JSON.parse(JSON.stringify(reply)));
    },
  };
  vi.stubGlobal('window', { quorvex });
  // Several tests provoke failures on purpose, so their console output is suppressed.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
// Lets a test count contacts from zero, as the one that expects a single remaining contact does.
afterEach(() => void dataBase.executeCommand(['DELETE FROM local_contacts', 'DELETE FROM user_params']));

describe('a request of the window', () => {
  it('that fails is answered with its section and stands in the journal', async () => {
    const journalled = vi.spyOn(logger, 'error');
    const pointer = { service: SECTION.contacts, operation: 'Получение из базы данных' };
    const record = { title: 'Не удалось обработать запрос', text: 'no such table: nowhere', ...pointer };
    await expect(queryDatabase('SELECT * FROM nowhere', [], pointer)).rejects.toMatchObject([record]);
    // The nested list demands exactly one journal call, so a failure that is journalled twice
    // breaks the test.
    expect(journalled.mock.calls).toMatchObject([[record]]);
  });

  // The first query has the word UPDATE in its file name, so a check that merely searches for that
  // word would let it pass. The last one is an empty command.
  it.each([
    "ATTACH DATABASE '/tmp/UPDATE.db' AS other",
    'DROP TABLE local_contacts',
    'PRAGMA journal_mode = off',
    '',
  ])('cannot reach beyond the data: %s', (query) =>
    expect(queryDatabase(query)).rejects.toMatchObject([{ title: 'Не удалось обработать запрос' }]),
  );

  // The second insert repeats the name `a` and fails. The first would have succeeded by itself, so
  // finding no value for `a` afterwards shows that it was undone.
  it('with several commands takes effect as a whole or not at all', async () => {
    const insert = 'INSERT INTO user_params (name, value) VALUES (?, ?)';
    const commands = [
      { query: insert, values: ['a', '1'] },
      { query: insert, values: ['a', '2'] },
    ];
    await expect(changeDatabase(commands)).rejects.toHaveLength(1);
    expect(await loadUserParam('a')).toBeUndefined();
  });
});

it("keeps the user's choices, each under its name, whatever they hold", async () => {
  // The three saves start without waiting for each other, and the later value of `sign` must win.
  // The apostrophe would break a query put together from text, and `never` was not saved, so it
  // loads as `undefined`.
  await Promise.all([
    saveUserParam('sign', '1'),
    saveUserParam('mail', "O'Hara"),
    saveUserParam('sign', '2'),
  ]);
  expect(await Promise.all(['sign', 'mail', 'never'].map(loadUserParam))).toEqual(['2', "O'Hara", undefined]);
  // Without its table the save is bound to fail, yet `saveHomeTabToDb` must still resolve. The
  // table gets its name back because the cleanup after the test deletes from it.
  dataBase.executeCommand('ALTER TABLE user_params RENAME TO gone');
  await expect(saveHomeTabToDb('{}')).resolves.toBeUndefined();
  dataBase.executeCommand('ALTER TABLE gone RENAME TO user_params');
});

it('remembers what the user agreed to until a part of it changes', async () => {
  const agreement = ['certificate', 'Глеб "Г" Жуков', 'ab12', 'Истёк'] as const;
  expect(await isAgreed(agreement)).toBe(false);
  await saveAgreements([agreement, ['file', 'a']]);
  // Saving the same agreement again must do no harm.
  await saveAgreements([agreement]);
  // The first differs from the saved agreement only in its last part, the second was saved, and
  // the third is just the beginning of a saved one. Only the second counts as agreed, along with
  // the original.
  const others = [['certificate', 'Глеб "Г" Жуков', 'ab12', ''], ['file', 'a'], ['file']] as const;
  expect(await Promise.all([agreement, ...others].map(isAgreed))).toEqual([true, false, true, false]);
});

describe('contacts', () => {
  it('are stored without what only the interface needs, and read back', async () => {
    const emailArr = [{ value: 'ann@example.org' }];
    const contact = { name: "Д'Артаньян", emailArr, isInTheBasket: true, note: 'коллега', shownName: 'x' };
    const { lastInsertRowid } = await saveLocalContactsToDb([contact]);
    // Outside the database a contact's id is its row number with a suffix: row 7 becomes
    // "7.local".
    const id = `${lastInsertRowid}.local`;
    expect(await loadLocalContacts()).toMatchObject([
      { id, name: "Д'Артаньян", emailArr, isInTheBasket: true },
    ]);

    // Omitted fields keep their values, null clears a field, and a damaged list does not affect other fields.
    await saveLocalContactsToDb([{ name: 'Пётр' }]);
    const changed = await saveLocalContactsToDb([{ id, name: 'Анна', note: null, isInTheBasket: false }]);
    // The reported row is that of the changed contact, although "Пётр" was inserted in between.
    expect(changed).toEqual({ changes: 1, lastInsertRowid });
    // Changing a deleted contact does not create it again.
    expect(await saveLocalContactsToDb([{ id: '99.local', note: 'x' }])).toMatchObject({ changes: 0 });
    dataBase.executeCommand("UPDATE local_contacts SET emailArr = '[' WHERE name = 'Пётр'");
    const [ann, peter] = await loadLocalContacts();
    expect(ann).toMatchObject({ id, name: 'Анна', emailArr, note: null, isInTheBasket: false });
    expect(peter!.emailArr).toBeUndefined();

    // Puts the contact into a group, so that the deletion below has a membership to remove along
    // with it.
    dataBase.executeCommand('INSERT INTO GroupByContact VALUES (5, ?)', true, [lastInsertRowid]);
    await deleteLocalContactsFromDb([id]);
    expect(await loadLocalContacts()).toHaveLength(1);
    expect(await queryDatabase('SELECT * FROM GroupByContact')).toEqual([]);
  });

  it('of a directory keep all but what is changed, and go with their address book', async () => {
    const book = await saveLdapConnectionProfile({ name: 'Офис', serverUrl: 'dc.ru', password: 'тайна' });
    const person = { adressBookId: book, dn: 'cn=Ann', name: 'Анна' };
    const { lastInsertRowid: id } = await saveLdapContactsToDb([person]);
    const insert = 'INSERT INTO tblLdapTelephone (adressBookId, contactId, type, number) VALUES (?, ?, ?, ?)';
    dataBase.run(insert, book, id, 'work', '+7');
    // Only the id and one flag are sent. The checks that follow show that the name, the `dn` and
    // the phone number are still there.
    expect(await saveLdapContactsToDb([{ id, isInTheBasket: true }])).toMatchObject({ changes: 1 });
    expect(await queryDatabase('SELECT * FROM tblLdapUser')).toMatchObject([{ ...person, isInTheBasket: 1 }]);
    expect(await loadLdapContactPhones(id!)).toEqual([{ type: 'work', number: '+7' }]);

    // Only a change of settings that decide which entries the directory returns makes the next sync a full one.
    dataBase.run(
      `INSERT INTO tblLdapFolders (adressBookId, path, name, parent) VALUES (?, 'dc', 'dc', 'dc')`,
      book,
    );
    dataBase.ldapSetModifyDate('dc', '2024', book);
    // Saves a change to the same address book and returns the sync mark of its folder, which was
    // set to "2024" above. A new name with the old server address and an empty port leaves the
    // mark alone, while a new search filter empties it.
    const markAfter = async (change: object) => {
      expect(await saveLdapConnectionProfile({ id: book, ...change })).toBe(book);
      return dataBase.ldapGetModifyDate('dc', book);
    };
    expect(await markAfter({ name: 'Каталог', serverUrl: 'dc.ru', port: '' })).toBe('2024');
    expect(await markAfter({ searchFilter: '(mail=*)' })).toBe('');
    // None of the changes mentioned the password, so the stored one must have been kept.
    expect(dataBase.getAllLdapProfiles()).toMatchObject([{ name: 'Каталог', password: 'тайна' }]);

    // Deleting the address book must also remove its people and their phone numbers.
    await deleteLdapConnectionProfile(book);
    expect(await loadLdapContactPhones(id!)).toEqual([]);
    expect(await queryDatabase('SELECT * FROM tblLdapUser')).toEqual([]);
  });
});
