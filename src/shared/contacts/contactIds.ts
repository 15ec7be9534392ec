import { AddressBookType } from '../../constants/addressBooks';

/** The id of a contact is its row number and an ending for its source: "12.local", "5.cardDav", or just "7" for LDAP. */
const ENDINGS = {
  [AddressBookType.local]: '.local',
  [AddressBookType.LDAP]: '',
  [AddressBookType.cardDav]: '.cardDav',
} as const;

/** Returns the id of a contact in the window, which is unique among the contacts of all sources. */
export const contactId = (type: AddressBookType, row: number | string): string =>
  `${contactRowId(row)}${ENDINGS[type]}`;

/** Returns the row number of a contact in the table of its source; NaN or 0 if it has none. */
export const contactRowId = (id: number | string): number => Number.parseInt(String(id), 10);

export function contactType(id: number | string): AddressBookType {
  if (String(id).endsWith(ENDINGS[AddressBookType.local])) return AddressBookType.local;
  return String(id).endsWith(ENDINGS[AddressBookType.cardDav])
    ? AddressBookType.cardDav
    : AddressBookType.LDAP;
}
