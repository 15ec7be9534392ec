export const AddressBookType = { local: 1, LDAP: 2, cardDav: 3 } as const;
export type AddressBookType = (typeof AddressBookType)[keyof typeof AddressBookType];

/** Which way a CardDAV account is synchronised. */
export const SyncOrder = { bothWays: 0, downLoad: 1, upLoad: 2 } as const;
export type SyncOrder = (typeof SyncOrder)[keyof typeof SyncOrder];

/** What the window's field for a telephone number holds as long as nothing was typed: no number at all. */
export const EMPTY_PHONE = '+7 (___) ___-__-__';

/** Finds people in a directory, whichever of the two usual kinds it keeps them as. */
export const LDAP_DEFAULT_FILTER = '(|(objectClass=person)(objectClass=user))';
