import type { ContactGroup } from '../contacts';
import type { ServiceResult } from '../errors';

/** The local address books and their groups. 0 is the built-in book, which is always there. */
export interface ContactRequests {
  getLocalAddressBooks(): Pick<ContactGroup, 'id' | 'name'>[];
  /** The groups directly inside an address book or group. */
  getAddressBookChildGroups(id: number): ContactGroup[];
  /** The contact then lies in this group alone. */
  putContactIntoGroup(request: { readonly contactId: number; readonly parentGroupId: number }): void;
}

export interface ContactWorkerFunctions {
  /** Which columns the table of contacts shows, and how. */
  saveContactsColumnsSettings(columns: readonly unknown[]): ServiceResult<void>;
}
