import { AddressBookType } from '../../constants/addressBooks';

/** What tells the source of a contact behind the number of its row: "12.local", "5.cardDav", of a directory "7". */
const ENDINGS = {
  [AddressBookType.local]: '.local',
  [AddressBookType.LDAP]: '',
  [AddressBookType.cardDav]: '.cardDav',
} as const;

/** The contact's name in the window, where contacts of all sources lie in one list. */
export const contactId = (type: AddressBookType, row: number | string): string =>
  `${contactRowId(row)}${ENDINGS[type]}`;

/** The number of the contact's row in the table of its source; NaN or 0 when it has none. */
export const contactRowId = (id: number | string): number => Number.parseInt(String(id), 10);

/** Which source the contact comes from. Whatever is done to it is done there. */
export function contactType(id: number | string): AddressBookType {
  if (String(id).endsWith(ENDINGS[AddressBookType.local])) return AddressBookType.local;
  return String(id).endsWith(ENDINGS[AddressBookType.cardDav])
    ? AddressBookType.cardDav
    : AddressBookType.LDAP;
}
