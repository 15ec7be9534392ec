import { AddressBookType } from '../../../constants/addressBooks';
import { LISTED_COLUMNS } from '../../../shared/contacts/localContacts';
import type { StoredLocalContact } from '../../../types/contacts';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { ensureParentExists, groupsBelow } from './groupTree';

/**
 * Returns the contacts of an address book or group without those of its subgroups. Includes deleted contacts (`isInTheBasket`).
 * Photos are left out.
 */
export const getChildContacts = (store: Store, parentId: number): StoredLocalContact[] =>
  store
    .rows<StoredLocalContact>(
      `SELECT ${LISTED_COLUMNS} FROM local_contacts
       WHERE id IN (SELECT contactId FROM GroupByContact WHERE parentGroupId = ?) ORDER BY id`,
      parentId,
    )
    .map((contact) => ({ ...contact, type: AddressBookType.local }));

/**
 * Returns contacts that are in no address book: earlier versions left contacts without a group, or in a deleted one. The window
 * shows them in the built-in address book. Photos are left out.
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

/** Moves contacts to an address book or group. */
export function putContactsIntoGroup(store: Store, contactIds: readonly number[], parentId: number): void {
  const listed = JSON.stringify(contactIds);
  store.transaction(() => {
    ensureParentExists(store, parentId);
    store.run(`DELETE FROM GroupByContact WHERE contactId ${IN_JSON_LIST}`, listed);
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
 * If a duplicate (`others`) is in a subgroup of the contact's own group or address book, moves the contact there, so that letters
 * to the subgroup still reach it. Call this before the duplicates are deleted.
 */
export function moveToGroupOfDuplicates(store: Store, contactId: number, others: readonly number[]): void {
  const groupsOf = (ids: readonly number[]): number[] =>
    store
      .rows<{ id: number }>(
        `SELECT parentGroupId AS id FROM GroupByContact WHERE contactId ${IN_JSON_LIST} ORDER BY contactId`,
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
