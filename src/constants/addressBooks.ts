export const AddressBookType = { local: 1, LDAP: 2, cardDav: 3 } as const;
export type AddressBookType = (typeof AddressBookType)[keyof typeof AddressBookType];

/** Which way a CardDAV account is synchronised. */
export const SyncOrder = { bothWays: 0, downLoad: 1, upLoad: 2 } as const;
export type SyncOrder = (typeof SyncOrder)[keyof typeof SyncOrder];
