import { AddressBookType } from '../../constants/addressBooks';
import { SECTION } from '../../constants/sections';
import { contactRowId } from '../../shared/contacts/contactIds';
import type { ContactGroup } from '../../types/contacts';
import { changeDatabase, queryDatabase } from './database';

const service = SECTION.contacts;
const READING = { service, operation: 'Получение из базы данных' };
const SAVING = { service, operation: 'Сохранение в базу данных' };

/** All groups of all local address books, each with the book or group that holds it. */
export const loadContactGroups = (): Promise<(ContactGroup & { readonly parentId: number })[]> =>
  queryDatabase(
    `SELECT "Group".id, name, UID, parentGroupId AS parentId
     FROM GroupByGroup JOIN "Group" ON "Group".id = subGroupId`,
    [],
    READING,
  );

/** Returns the group or address book of each local contact. */
export const loadGroupsOfContacts = (): Promise<{ readonly id: number; readonly groupId: number }[]> =>
  queryDatabase('SELECT contactId AS id, parentGroupId AS groupId FROM GroupByContact', [], READING);

/** Returns a statement that adds contacts to groups. Contacts that are already in a group stay there. */
const linkNew = (groups: Readonly<Record<string, number>>) => ({
  query: `INSERT INTO GroupByContact (contactId, parentGroupId)
    SELECT value ->> 0, value ->> 1 FROM json_each(?)
    WHERE value ->> 0 NOT IN (SELECT contactId FROM GroupByContact)`,
  values: [JSON.stringify(Object.entries(groups).map(([id, group]) => [contactRowId(id), group]))],
});

const rowsOf = (ids: readonly string[]): string => JSON.stringify(ids.map(contactRowId));

/** Puts local contacts into an address book or group, all or none. */
export async function putContactsIntoGroup(ids: readonly string[], groupId: number): Promise<void> {
  const move = {
    query: `UPDATE GroupByContact SET parentGroupId = ?
      WHERE contactId IN (SELECT value FROM json_each(?))`,
    values: [groupId, rowsOf(ids)],
  };
  await changeDatabase([move, linkNew(Object.fromEntries(ids.map((id) => [id, groupId])))], SAVING);
}

const TABLES = { [AddressBookType.local]: 'local_contacts', [AddressBookType.LDAP]: 'tblLdapUser' } as const;

/**
 * Moves contacts of one source to the basket for deleted contacts, or restores them. `groups` is only for restoring: it maps the
 * id of a contact to the id of the group or address book to which the contact is added if it is in none.
 */
export async function changeBasketStateInDb(
  type: keyof typeof TABLES,
  ids: readonly string[],
  isInTheBasket: boolean,
  groups: Readonly<Record<string, number>> = {},
): Promise<void> {
  const change = {
    query: `UPDATE ${TABLES[type]} SET isInTheBasket = ? WHERE id IN (SELECT value FROM json_each(?))`,
    values: [isInTheBasket, rowsOf(ids)],
  };
  await changeDatabase([change, linkNew(groups)], SAVING);
}
