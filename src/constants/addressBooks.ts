export const AddressBookType = { local: 1, LDAP: 2, cardDav: 3 } as const;
export type AddressBookType = (typeof AddressBookType)[keyof typeof AddressBookType];

/** Which way a CardDAV account is synchronised. */
export const SyncOrder = { bothWays: 0, downLoad: 1, upLoad: 2 } as const;
export type SyncOrder = (typeof SyncOrder)[keyof typeof SyncOrder];

/** In `syncFailed`: the last download has succeeded or failed, or it has begun and never came to its end. */
export const SyncFailed = { no: 0, yes: 1, unfinished: 2 } as const;

/** What the window's field for a telephone number holds as long as nothing was typed: no number at all. */
export const EMPTY_PHONE = '+7 (___) ___-__-__';

/** Finds people in a directory, whichever of the two usual kinds it keeps them as. */
export const LDAP_DEFAULT_FILTER = '(|(objectClass=person)(objectClass=user))';

/** What a directory is asked for about a person when the user updates its address book. */
export const LDAP_POSSIBLE_ATTRIBUTES: readonly string[] = `
  modifyTimeStamp accountExpires attributeCertificateAttribute audio businessCategory carLicense cn
  departmentNumber displayName employeeNumber employeeType givenName homePhone homePostalAddress
  initials jpegPhoto labeledURI mail manager mobile msDRM-IdentityCertificate msDS-Site-Affinity
  msDS-SupportedEncryptionTypes msExchConferenceMailboxBL notes o operatorCount pager photo
  preferredLanguage preferredOU roomNumber secretary seeAlso serialNumber servicePrincipalName sn
  telephoneNumber userCertificate userPrincipalName userSharedFolder userSharedFolderOther
  userSMIMECertificate x500uniqueIdentifier distinguishedName company title department description
  streetAddress
`
  .trim()
  .split(/\s+/);
