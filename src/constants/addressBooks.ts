export const AddressBookType = { local: 1, LDAP: 2, cardDav: 3 } as const;
export type AddressBookType = (typeof AddressBookType)[keyof typeof AddressBookType];

/** Direction in which a CardDAV account is synchronised. */
export const SyncOrder = { bothWays: 0, downLoad: 1, upLoad: 2 } as const;
export type SyncOrder = (typeof SyncOrder)[keyof typeof SyncOrder];

/**
 * Values of the column `syncFailed` of LDAP directories and CardDAV accounts. `unfinished`, for LDAP only, means that the last
 * download is still running or was interrupted.
 */
export const SyncFailed = { no: 0, yes: 1, unfinished: 2 } as const;

/** Value of an empty phone number field: its input mask. It must be treated as no number. */
export const EMPTY_PHONE = '+7 (___) ___-__-__';

/** Finds people in LDAP directories, which store them either as "person" or as "user". */
export const LDAP_DEFAULT_FILTER = '(|(objectClass=person)(objectClass=user))';

/**
 * LDAP attributes to request when the user saves or updates an LDAP address book. Automatic updates request all attributes.
 */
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
