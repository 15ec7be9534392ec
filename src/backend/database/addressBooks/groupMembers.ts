import { AddressBookType } from '../../../constants/addressBooks';
import type { StoredLocalContact } from '../../../types/contacts';
import type { Row } from '../schema';
import { insertRow } from '../statements';
import type { Store } from '../Store';
import { expectParent } from './groupTree';

/** The contacts directly in an address book or group, those in the basket too. */
export const getChildContacts = (store: Store, parentId: number): StoredLocalContact[] =>
  store
    .rows<Row<'local_contacts'>>(
      `SELECT * FROM local_contacts
       WHERE id IN (SELECT contactId FROM GroupByContact WHERE parentGroupId = ?) ORDER BY id`,
      parentId,
    )
    .map((contact) => ({ ...contact, type: AddressBookType.local }));

/** Puts the contact into an address book or group, out of the one that it is in. */
export function putContactIntoGroup(store: Store, contactId: number, parentId: number): void {
  store.transaction(() => {
    expectParent(store, parentId);
    store.run('DELETE FROM GroupByContact WHERE contactId = ?', contactId);
    insertRow(store, 'GroupByContact', { parentGroupId: parentId, contactId });
  });
}

export function removeContactFromGroup(store: Store, contactId: number, parentId: number): void {
  store.run('DELETE FROM GroupByContact WHERE contactId = ? AND parentGroupId = ?', contactId, parentId);
}
