import { AddressBookType } from '../../constants/addressBooks';
import type { ContactValue, LocalContact, StoredLocalContact } from '../../types/contacts';
import { contactId } from './contactIds';
import { getObjectKeys } from '../objects';

/**
 * Parses a stored JSON list. Returns undefined if it is missing or damaged. Removes null entries, which earlier versions have
 * stored.
 */
export function readStoredList<Item>(text: string | null | undefined): readonly Item[] | undefined {
  try {
    const list: unknown = text ? JSON.parse(text) : undefined;
    return Array.isArray(list) ? list.filter((item) => item !== null) : undefined;
  } catch {
    return undefined;
  }
}

/** Parses a stored list of e-mail addresses or telephone numbers. Earlier versions have stored some values as JSON numbers. */
export const readStoredValues = (text: string | null): readonly ContactValue[] | undefined =>
  readStoredList<ContactValue>(text)?.map((entry) =>
    typeof entry.value === 'number' ? { ...entry, value: String(entry.value) } : entry,
  );

/** Columns that are read for lists of contacts. Photos are large, so each is read only when it is needed. */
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

/**
 * Converts a row to a contact for the window. A damaged list becomes undefined, so that saving the contact does not overwrite it.
 */
export const toLocalContact = (row: StoredLocalContact): LocalContact => ({
  ...row,
  id: contactId(AddressBookType.local, row.id),
  emailArr: readStoredValues(row.emailArr),
  mobileNumber: readStoredValues(row.mobileNumber),
  certificates: readStoredList(row.certificates),
  isInTheBasket: row.isInTheBasket === 1,
  type: AddressBookType.local,
});
