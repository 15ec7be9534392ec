import { AddressBookType } from '../constants/addressBooks';
import type { LocalContact, StoredLocalContact } from '../types/contacts';
import { contactId } from './contactIds';
import { getObjectKeys } from './objects';

/** The list of a JSON text; undefined for none, and for a text that is damaged. */
export function readStoredList<Item>(text: string | null | undefined): readonly Item[] | undefined {
  try {
    const list: unknown = text ? JSON.parse(text) : undefined;
    return Array.isArray(list) ? list : undefined;
  } catch {
    return undefined;
  }
}

/** What is read of many contacts at once. Photos are large: each is read when it is needed. */
export const LISTED_COLUMNS = getObjectKeys({
  id: true,
  UID: true,
  surname: true,
  name: true,
  middleName: true,
  email: true,
  emailArr: true,
  mobileNumber: true,
  cityNumber: true,
  extension: true,
  number: true,
  organization: true,
  organizationUnit: true,
  title: true,
  address: true,
  city: true,
  region: true,
  postIndex: true,
  birthday: true,
  note: true,
  certificates: true,
  x509: true,
  isInTheBasket: true,
} satisfies Record<Exclude<keyof StoredLocalContact, 'photo' | 'type' | 'adressBookId'>, true>).join(', ');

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
