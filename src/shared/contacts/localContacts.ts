import { AddressBookType } from '../../constants/addressBooks';
import type { ContactValue, LocalContact, StoredLocalContact } from '../../types/contacts';
import { contactId } from './contactIds';
import { getObjectKeys } from '../objects';

/** The list of a JSON text; undefined for none, and for a text that is damaged. Earlier versions have left empty places in some. */
export function readStoredList<Item>(text: string | null | undefined): readonly Item[] | undefined {
  try {
    const list: unknown = text ? JSON.parse(text) : undefined;
    return Array.isArray(list) ? list.filter((item) => item !== null) : undefined;
  } catch {
    return undefined;
  }
}

/** Addresses or numbers; earlier versions have stored some as JSON numbers. */
export const readStoredValues = (text: string | null): readonly ContactValue[] | undefined =>
  readStoredList<ContactValue>(text)?.map((entry) =>
    typeof entry.value === 'number' ? { ...entry, value: String(entry.value) } : entry,
  );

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
  emailArr: readStoredValues(row.emailArr),
  mobileNumber: readStoredValues(row.mobileNumber),
  certificates: readStoredList(row.certificates),
  isInTheBasket: row.isInTheBasket === 1,
  type: AddressBookType.local,
});
