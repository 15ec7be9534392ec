import { uuidv4 } from '../../../shared/uuidv4';
import type { ContactGroup } from '../../../types/contacts';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';

/**
 * Address books and the groups within them. The built-in book has no row: it is there in every store, and its groups
 * and contacts name 0 as their parent. A group and a contact have one parent each.
 */
const BUILT_IN: ContactGroup = {
  id: 0,
  name: 'Контакты',
  UID: '43ef0e8e-3b73-4a81-9719-46af34d8aa60',
};

export function getLocalAddressBooks(store: Store): Pick<ContactGroup, 'id' | 'name'>[] {
  const books = store.executeQuery<Pick<ContactGroup, 'id' | 'name'>>(
    'SELECT id, name FROM "Group" WHERE isAddressBook = 1 ORDER BY id',
  );
  return [{ id: BUILT_IN.id, name: BUILT_IN.name }, ...books];
}

export function getLocalAddressBookById(store: Store, id: number): ContactGroup {
  if (id === BUILT_IN.id) return BUILT_IN;
  const query = 'SELECT id, name, UID FROM "Group" WHERE id = ? AND isAddressBook = 1';
  const book = store.row<ContactGroup>(query, id);
  if (!book) throw new Error(`Адресная книга с id=${id} не найдена`);
  return book;
}

/** The groups directly under an address book or another group. */
export const getChildGroups = (store: Store, parentId: number): ContactGroup[] =>
  store.rows(
    `SELECT id, name, UID FROM "Group"
     WHERE id IN (SELECT subGroupId FROM GroupByGroup WHERE parentGroupId = ?) ORDER BY id`,
    parentId,
  );

/** All groups of all address books, by their identifiers. */
export const getGroupUids = (store: Store): Map<string, number> =>
  new Map(
    store
      .rows<Pick<ContactGroup, 'id' | 'UID'>>(
        'SELECT id, UID FROM "Group" WHERE isAddressBook = 0 ORDER BY id',
      )
      .map(({ id, UID }) => [UID, id]),
  );

export const createAddressBook = (store: Store, name: string): number =>
  insertRow(store, 'Group', { name, UID: uuidv4(), isAddressBook: 1 });

/** Without a parent the group is in no book yet. */
export function createGroup(store: Store, name: string, UID?: string, parentId?: number): number {
  return store.transaction(() => {
    const id = insertRow(store, 'Group', { name, UID: UID || uuidv4(), isAddressBook: 0 });
    if (!id) throw new Error('Ошибка создания группы контактов');
    if (parentId !== undefined) groupByGroup(store, id, parentId);
    return id;
  });
}

/** Puts the group under a parent, out of the one that it has. */
export function groupByGroup(store: Store, groupId: number, parentId: number): void {
  store.transaction(() => {
    expectParent(store, parentId);
    // Such a group would hang on itself and could not be reached any more, nor could its contacts.
    if (groupsBelow(store, groupId).includes(parentId))
      throw new Error('Группу контактов нельзя поместить в неё саму или в её подгруппу');
    store.run('DELETE FROM GroupByGroup WHERE subGroupId = ?', groupId);
    insertRow(store, 'GroupByGroup', { parentGroupId: parentId, subGroupId: groupId });
  });
}

/** What is put under a parent that has gone would be in the store, yet nowhere to be seen. */
export function expectParent(store: Store, parentId: number): void {
  if (parentId === BUILT_IN.id) return;
  if (!hasRow(store, 'SELECT 1 FROM "Group" WHERE id = ?', parentId))
    throw new Error(`Адресная книга или группа с id=${parentId} не найдена`);
}

/** The group itself and all under it, at any depth. */
export const groupsBelow = (store: Store, groupId: number): number[] =>
  store
    .rows<{ id: number }>(
      `WITH RECURSIVE tree (id) AS (
         VALUES (@groupId)
         UNION SELECT subGroupId FROM GroupByGroup JOIN tree ON parentGroupId = tree.id
       )
       SELECT id FROM tree`,
      { groupId },
    )
    .map(({ id }) => id);

function rename(store: Store, name: string, id: number): boolean {
  try {
    store.run('UPDATE "Group" SET name = ? WHERE id = ?', name, id);
    return true;
  } catch {
    return false;
  }
}

/** False when the name could not be written. */
export const editAddressBook = (store: Store, name: string, id: number): boolean => rename(store, name, id);

/** Renames the group and moves it, when a parent is named. False when the name could not be written. */
export function editContactsGroup(store: Store, name: string, id: number, parentId?: number): boolean {
  return store.transaction(() => {
    if (!rename(store, name, id)) return false;
    if (parentId !== undefined) groupByGroup(store, id, parentId);
    return true;
  });
}

/** The address book that holds the group; the built-in one when the group is a book itself. */
const bookAbove = (store: Store, groupId: number): number =>
  store.row<{ id: number }>(
    `WITH RECURSIVE path (id) AS (
       SELECT parentGroupId FROM GroupByGroup WHERE subGroupId = @groupId
       UNION SELECT parentGroupId FROM GroupByGroup JOIN path ON subGroupId = path.id
     )
     SELECT id FROM "Group" WHERE isAddressBook = 1 AND id IN path`,
    { groupId },
  )?.id ?? BUILT_IN.id;

/** Removes the group with all groups under it. Their contacts stay, in the basket of the address book above. */
export function removeGroup(store: Store, groupId: number): void {
  store.transaction(() => {
    const groups = `(SELECT value FROM json_each(@groups))`;
    const values = { groups: JSON.stringify(groupsBelow(store, groupId)), book: bookAbove(store, groupId) };
    const commands = [
      `UPDATE local_contacts SET isInTheBasket = 1
       WHERE id IN (SELECT contactId FROM GroupByContact WHERE parentGroupId IN ${groups})`,
      `UPDATE GroupByContact SET parentGroupId = @book WHERE parentGroupId IN ${groups}`,
      `DELETE FROM GroupByGroup WHERE subGroupId IN ${groups}`,
      `DELETE FROM "Group" WHERE id IN ${groups}`,
    ];
    store.run(commands.map((text) => ({ text, values })));
  });
}
