import { uuidv4 } from '../../../shared/uuidv4';
import type { ContactGroup } from '../../../types/contacts';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';

/**
 * Address books and their groups are rows of "Group", but the built-in address book has no row: its groups and contacts have the
 * parent id 0. Each group and contact has one parent.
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

/** Returns the groups of an address book or group, without their subgroups. */
export const getChildGroups = (store: Store, parentId: number): ContactGroup[] =>
  store.rows(
    `SELECT id, name, UID FROM "Group"
     WHERE id IN (SELECT subGroupId FROM GroupByGroup WHERE parentGroupId = ?) ORDER BY id`,
    parentId,
  );

/** Returns the ids of the groups of all address books, by UID. */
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

/** Without `parentId`, the group is not in any address book yet. */
export function createGroup(store: Store, name: string, UID?: string, parentId?: number): number {
  return store.transaction(() => {
    const id = insertRow(store, 'Group', { name, UID: UID || uuidv4(), isAddressBook: 0 });
    if (!id) throw new Error('Ошибка создания группы контактов');
    if (parentId !== undefined) groupByGroup(store, id, parentId);
    return id;
  });
}

/** Moves the group to another parent. */
export function groupByGroup(store: Store, groupId: number, parentId: number): void {
  store.transaction(() => {
    ensureParentExists(store, parentId);
    // A group inside itself would not be shown anywhere, and neither would its contacts.
    if (groupsBelow(store, groupId).includes(parentId))
      throw new Error('Группу контактов нельзя поместить в неё саму или в её подгруппу');
    store.run('DELETE FROM GroupByGroup WHERE subGroupId = ?', groupId);
    insertRow(store, 'GroupByGroup', { parentGroupId: parentId, subGroupId: groupId });
  });
}

/** Throws if the parent does not exist, because its groups and contacts would not be shown anywhere. */
export function ensureParentExists(store: Store, parentId: number): void {
  if (parentId === BUILT_IN.id) return;
  if (!hasRow(store, 'SELECT 1 FROM "Group" WHERE id = ?', parentId))
    throw new Error(`Адресная книга или группа с id=${parentId} не найдена`);
}

/** Returns the ids of the group and all its subgroups, at any depth. */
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

/** Returns false if the name cannot be stored. */
export const editAddressBook = (store: Store, name: string, id: number): boolean => rename(store, name, id);

/** Renames the group and, if `parentId` is set, moves it. Returns false if the name cannot be stored. */
export function editContactsGroup(store: Store, name: string, id: number, parentId?: number): boolean {
  return store.transaction(() => {
    if (!rename(store, name, id)) return false;
    if (parentId !== undefined) groupByGroup(store, id, parentId);
    return true;
  });
}

/**
 * Returns the id of the group's address book. For an address book itself, returns the id of the built-in one, which takes over
 * its contacts when it is deleted.
 */
const bookAbove = (store: Store, groupId: number): number =>
  store.row<{ id: number }>(
    `WITH RECURSIVE path (id) AS (
       SELECT parentGroupId FROM GroupByGroup WHERE subGroupId = @groupId
       UNION SELECT parentGroupId FROM GroupByGroup JOIN path ON subGroupId = path.id
     )
     SELECT id FROM "Group" WHERE isAddressBook = 1 AND id IN path`,
    { groupId },
  )?.id ?? BUILT_IN.id;

/**
 * Deletes the group and its subgroups. Their contacts are marked as deleted (`isInTheBasket`) and moved to the address book above
 * (`bookAbove`), so that the user can restore them.
 */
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
