import { AddressBookType } from '../constants/addressBooks';
import type { LocalContact, StoredLocalContact } from '../types/contacts';
import { contactId } from './contactIds';

/** The list of a JSON text; undefined for none, and for a text that is damaged. */
export function readStoredList<Item>(text: string | null | undefined): readonly Item[] | undefined {
  try {
    const list: unknown = text ? JSON.parse(text) : undefined;
    return Array.isArray(list) ? list : undefined;
  } catch {
    return undefined;
  }
}

/** The contact as the window knows it. A damaged list is no list: saving the contact then leaves it as it is. */
export const toLocalContact = (row: StoredLocalContact): LocalContact => ({
  ...row,
  id: contactId(AddressBookType.local, row.id),
  emailArr: readStoredList(row.emailArr),
  mobileNumber: readStoredList(row.mobileNumber),
  certificates: readStoredList(row.certificates),
  isInTheBasket: row.isInTheBasket === 1,
  type: AddressBookType.local,
});
