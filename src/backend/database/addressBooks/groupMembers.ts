import { AddressBookType } from '../../../constants/addressBooks';
import { LISTED_COLUMNS } from '../../../shared/contacts/localContacts';
import type { StoredLocalContact } from '../../../types/contacts';
import { LISTED } from '../statements';
import type { Store } from '../Store';
import { expectParent, groupsBelow } from './groupTree';

/** The contacts directly in an address book or group, those in the basket too; without their photos. */
export const getChildContacts = (store: Store, parentId: number): StoredLocalContact[] =>
  store
    .rows<StoredLocalContact>(
      `SELECT ${LISTED_COLUMNS} FROM local_contacts
       WHERE id IN (SELECT contactId FROM GroupByContact WHERE parentGroupId = ?) ORDER BY id`,
      parentId,
    )
    .map((contact) => ({ ...contact, type: AddressBookType.local }));

/**
 * Contacts that lie in no group, or in one that has gone: earlier versions have left such. The window shows them in the built-in
 * address book. Without their photos.
 */
export const getStrayContacts = (store: Store): StoredLocalContact[] =>
  store.rows(
    `SELECT ${LISTED_COLUMNS} FROM local_contacts
     WHERE id NOT IN (
       SELECT contactId FROM GroupByContact WHERE parentGroupId = 0 OR parentGroupId IN (
         SELECT id FROM "Group" WHERE isAddressBook = 1 OR id IN (SELECT subGroupId FROM GroupByGroup)
       )
     ) ORDER BY id`,
  );

/** Puts contacts into an address book or group, out of those that they are in. */
export function putContactsIntoGroup(store: Store, contactIds: readonly number[], parentId: number): void {
  const listed = JSON.stringify(contactIds);
  store.transaction(() => {
    expectParent(store, parentId);
    store.run(`DELETE FROM GroupByContact WHERE contactId ${LISTED}`, listed);
    store.run(
      'INSERT INTO GroupByContact (parentGroupId, contactId) SELECT ?, value FROM json_each(?)',
      parentId,
      listed,
    );
  });
}

export const putContactIntoGroup = (store: Store, contactId: number, parentId: number): void =>
  putContactsIntoGroup(store, [contactId], parentId);

/**
 * For a contact that stays in the place of others: where one of them lies in a group of his address book, or of his own group, he
 * comes into that one. Whoever writes to it still reaches him.
 */
export function joinGroupOf(store: Store, contactId: number, others: readonly number[]): void {
  const groupsOf = (ids: readonly number[]): number[] =>
    store
      .rows<{ id: number }>(
        `SELECT parentGroupId AS id FROM GroupByContact WHERE contactId ${LISTED} ORDER BY contactId`,
        JSON.stringify(ids),
      )
      .map(({ id }) => id);
  const [own = 0] = groupsOf([contactId]);
  const elsewhere = groupsOf(others).filter((id) => id !== own);
  if (elsewhere.length === 0) return;
  const below = new Set(groupsBelow(store, own));
  const group = elsewhere.find((id) => below.has(id));
  if (group !== undefined) putContactIntoGroup(store, contactId, group);
}

export function removeContactFromGroup(store: Store, contactId: number, parentId: number): void {
  store.run('DELETE FROM GroupByContact WHERE contactId = ? AND parentGroupId = ?', contactId, parentId);
}
