/*
 * Runs the address book methods of `DataBase` against a real database file: moving, removing,
 * repairing and saving groups and contacts, and the column settings. Each test gets its own file,
 * so ids start from 1 and nothing carries over. Contacts are written through the statement
 * builders of `contactStatements`, as `save` does, while groups go through methods. Parent id 0
 * stands for the top level, which exists without being created.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { LocalContact } from '../../../types/contacts';
import { DataBase } from '..';
import {
  deleteLocalContactQuery,
  getEmailArrayInTableQuery,
  getTableSchemaQuery,
  saveLocalContactQuery,
} from './contactStatements';

let file: string;
/**
 * Not constant, because the repair test closes the database and opens the same file anew.
 * `afterEach` closes whichever instance is current.
 */
let dataBase: DataBase;
beforeEach(() => {
  file = join(mkdtempSync(join(tmpdir(), 'db-')), 'a.db');
  dataBase = new DataBase({ file });
});
afterEach(() => {
  dataBase.close();
  vi.restoreAllMocks();
});

function save(...contacts: LocalContact[]): void {
  // The builder gets the real columns of the table, so a key without a column, such as `photo`
  // below, does not break the statement.
  const columns = dataBase.executeQuery<{ name: string }>(getTableSchemaQuery('local_contacts'), true);
  dataBase.executeCommand([saveLocalContactQuery(contacts, columns)].flat(), true);
}
const contacts = () => dataBase.executeQuery('SELECT * FROM local_contacts ORDER BY id', true);
const names = (rows: readonly { readonly name?: string | null }[]) => rows.map(({ name }) => name);

it('moves a contact or a group whole, and never a group into itself', () => {
  const book = dataBase.createAddressBook('Работа');
  const group = dataBase.createGroup('Отдел', '', book);
  const inner = dataBase.createGroup('Бюро', 'uid', group);
  save({ id: 1, name: 'Анна' }, { id: 2, name: 'Пётр' });
  // Each call moves the contact on, so only the last parent, `inner`, still lists it.
  for (const parent of [0, group, inner]) dataBase.putContactIntoGroup(1, parent);
  expect([0, group, inner].map((id) => names(dataBase.getChildContacts(id)))).toEqual([[], [], ['Анна']]);
  expect(dataBase.getChildGroups(group)).toEqual([{ id: inner, name: 'Бюро', UID: 'uid' }]);

  expect(dataBase.editContactsGroup('Отдел 1', group, 0)).toBe(true);
  expect([book, 0].map((id) => names(dataBase.getChildGroups(id)))).toEqual([[], ['Отдел 1']]);
  // `inner` lies in `group`, so this move would close a circle that cannot be reached from the
  // top.
  expect(() => dataBase.editContactsGroup('Отдел 2', group, inner)).toThrow('нельзя поместить');
  expect(() => dataBase.putContactIntoGroup(2, 99)).toThrow('id=99 не найдена');
  // The name is still the earlier one: the refused move has not renamed the group either.
  expect(names(dataBase.getChildGroups(0))).toEqual(['Отдел 1']);
  expect(names(dataBase.getLocalAddressBooks())).toEqual(['Контакты', 'Работа']);
  expect(dataBase.getLocalAddressBookById(book)).toMatchObject({ name: 'Работа' });
  expect(() => dataBase.getLocalAddressBookById(group)).toThrow(`Адресная книга с id=${group} не найдена`);
});

it('puts the contacts of a removed group or book into the basket, from where they come back above it', () => {
  const book = dataBase.createAddressBook('Работа');
  const group = dataBase.createGroup('Отдел', '', book);
  const inner = dataBase.createGroup('Бюро', '', group);
  save({ name: 'а' }, { name: 'б' }, { name: 'в' }, { name: 'г' });
  // Relies on the ids 1 to 4 that the new file gives out in order: "а" goes into the book, "б"
  // into the group, "в" into the inner group and "г" to the top level.
  [book, group, inner, 0].forEach((parent, index) => dataBase.putContactIntoGroup(index + 1, parent));
  dataBase.removeGroup(group);
  const places = () => [book, 0].map((id) => names(dataBase.getChildContacts(id)));
  // Contacts of the inner group move up as well, past both removed levels, to the book that held
  // `group`.
  expect(places()).toEqual([['а', 'б', 'в'], ['г']]);
  dataBase.removeAddressBook(book);
  expect(places()).toEqual([[], ['а', 'б', 'в', 'г']]);
  // "г" was in nothing that got removed, so its mark stays null.
  expect(contacts().map(({ isInTheBasket }) => isInTheBasket)).toEqual([1, 1, 1, null]);
  // Counts raw rows, because a leftover group or link with no parent would not show up in the
  // lists above.
  const rest = ['Group', 'GroupByGroup'].map(
    (table) => dataBase.executeQuery(`SELECT * FROM "${table}"`, true).length,
  );
  expect(rest).toEqual([0, 0]);
});

it('has each group and contact in one place, where earlier versions have left two or none', () => {
  const book = dataBase.createAddressBook('Работа');
  const [outer, inner, copied] = ['Отдел', 'Бюро', 'Филиал'].map((name) => dataBase.createGroup(name, '', 0));
  const link = 'INSERT INTO GroupByGroup (parentGroupId, subGroupId) VALUES (?, ?)';
  // These two updates make the groups each other's parent, so neither can be reached from the top
  // level.
  dataBase.run('UPDATE GroupByGroup SET parentGroupId = ? WHERE subGroupId = ?', outer!, inner!);
  dataBase.run('UPDATE GroupByGroup SET parentGroupId = ? WHERE subGroupId = ?', inner!, outer!);
  dataBase.run(link, book, copied!);
  // No group has this id, so links to it lead nowhere.
  const gone = 999;
  dataBase.run(link, gone, copied!);
  save({ name: 'Анна' }, { name: 'Пётр' }, { name: 'Вера' });
  // Pairs of parent and contact id. Contact 1 is in a group and at the top level, 2 is in two
  // groups, and 3 is in the book twice and in the missing group.
  const places = [
    [outer, 1],
    [0, 1],
    [inner, 2],
    [copied, 2],
    [book, 3],
    [book, 3],
    [gone, 3],
  ];
  // Written directly, because `putContactIntoGroup` moves a contact and so could not leave it in
  // two places.
  for (const place of places)
    dataBase.run('INSERT INTO GroupByContact (parentGroupId, contactId) VALUES (?, ?)', ...place.map(Number));
  const openAgain = () => {
    // Opens the file like that of an earlier version, so that `repairEarlierData` runs again.
    dataBase.run(`DELETE FROM user_params WHERE name = 'earlierDataMended'`);
    dataBase.close();
    dataBase = new DataBase({ file });
    const tables = ['GroupByGroup', 'GroupByContact'];
    return tables.map((table) => dataBase.rows(`SELECT * FROM ${table}`));
  };
  const settled = openAgain();
  expect([0, outer!, book].map((id) => names(dataBase.getChildGroups(id)))).toEqual([
    ['Отдел'],
    ['Бюро'],
    ['Филиал'],
  ]);
  const members = [0, outer!, inner!, copied!, book].map((id) => names(dataBase.getChildContacts(id)));
  expect(members).toEqual([[], ['Анна'], [], ['Пётр'], ['Вера']]);
  // One link for each contact: the duplicate and the link to the missing group are gone from the
  // table, not merely hidden.
  expect(settled[1]).toHaveLength(3);
  // A second repair must change nothing in data that is already in order.
  expect(openAgain()).toEqual(settled);
});

it('changes what a record of a contact names, and leaves the rest', () => {
  save({
    id: '7.local',
    name: 'Анна',
    email: 'a@x',
    emailArr: [{ value: 'a@x' }],
    note: 'старая',
    isInTheBasket: false,
    photo: 'no column',
  });
  dataBase.putContactIntoGroup(7, 0);
  // The number 7 means the same row as '7.local'. Null empties `note`, whereas the undefined
  // `email` and the absent keys keep their stored values. The apostrophe checks that names are
  // escaped.
  save({ id: 7, name: "О'Хара", note: null, email: undefined });
  expect(contacts()).toMatchObject([
    { id: 7, name: "О'Хара", email: 'a@x', emailArr: '[{"value":"a@x"}]', note: null, isInTheBasket: 0 },
  ]);
  expect(dataBase.executeQuery(getEmailArrayInTableQuery('local_contacts'), true)).toHaveLength(1);
  expect(names(dataBase.getChildContacts(0))).toEqual(["О'Хара"]);
  dataBase.executeCommand(deleteLocalContactQuery(['7.local']), true);
  expect([contacts(), dataBase.getChildContacts(0)]).toEqual([[], []]);
});

it('keeps the columns of the contacts table', () => {
  // 0 is the answer as long as nothing has been saved; afterwards it is the JSON text, not a
  // parsed list.
  expect(dataBase.getContactsColumnsSettings()).toBe(0);
  dataBase.setContactsColumnsSettings([{ id: 'name' }]);
  expect(dataBase.getContactsColumnsSettings()).toBe('[{"id":"name"}]');
  // Makes the next write fail. `afterEach` closes the database once more, so `close` has to bear a
  // second call.
  dataBase.close();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => dataBase.setContactsColumnsSettings([])).toThrow(
    expect.objectContaining({ title: 'Не удалось сохранить настройки таблицы' }),
  );
});
