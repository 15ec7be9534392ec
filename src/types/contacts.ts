import type { AddressBookType, SyncOrder } from '../constants/addressBooks';
import type { ErrorMsg } from './errors';
import type { DateOrIso } from './fileInfo';
import type { PkiItem } from './pkiItem';

/** An e-mail address or telephone number of a contact. */
export interface ContactValue {
  readonly value: string;
}

/** A contact from any kind of address book: local, LDAP or CardDAV. */
export interface LocalContact {
  /** Id of the database row. The window uses text that also names the source, such as "12.local": see `contactId`. */
  readonly id?: number | string;
  /** UID of the vCard, without a prefix such as "urn:uuid:". Other programs also use texts that are no UUID. */
  readonly UID?: string | null;
  readonly surname?: string | null;
  readonly name?: string | null;
  readonly middleName?: string | null;
  readonly email?: string | null;
  readonly emailArr?: readonly ContactValue[] | null;
  readonly mobileNumber?: readonly ContactValue[] | null;
  readonly cityNumber?: string | null;
  readonly extension?: string | null;
  readonly number?: string | null;
  readonly organization?: string | null;
  readonly organizationUnit?: string | null;
  readonly title?: string | null;
  readonly address?: string | null;
  readonly city?: string | null;
  readonly region?: string | null;
  readonly postIndex?: string | null;
  readonly birthday?: DateOrIso | null;
  readonly note?: string | null;
  readonly photo?: string | null;
  readonly certificates?: readonly PkiItem[] | null;
  readonly x509?: string | null;
  /** The user has deleted the contact, but can still restore it. */
  readonly isInTheBasket?: boolean | number | null;
  readonly type?: AddressBookType;
  readonly adressBookId?: string;
}

type Lists = 'emailArr' | 'mobileNumber' | 'certificates';

/** A row of the table of local contacts. Lists are stored as JSON. */
export type StoredLocalContact = Omit<LocalContact, 'id' | 'isInTheBasket' | Lists> & {
  readonly id: number;
  readonly isInTheBasket: number | null;
} & { readonly [List in Lists]: string | null };

/** A row of the table `Group`: a local address book, or a group of contacts in it. */
export interface ContactGroup {
  readonly id: number;
  readonly name: string;
  readonly UID: string;
}

/** One of several contacts with the same e-mail address. */
export interface DuplicateContact {
  readonly id: number;
  readonly name: string | null;
  readonly surname: string | null;
  readonly middleName: string | null;
  readonly email: string;
}
export type DuplicateContactsGroup = readonly DuplicateContact[];

/** Request to merge duplicate contacts into the contact `mainId`. */
export interface MergeContactsRequest {
  readonly groupContacts: DuplicateContactsGroup;
  readonly mainId: number;
}

/** The merged contact for each request; null if merging failed, or the contacts no longer share the address. */
export type MergedContacts = readonly (LocalContact | null)[];

export interface VCardImportResult {
  readonly numberImportContactSuccess: number;
  readonly numberImportContactTotal: number;
  /** Groups of duplicates: imported contacts, and existing ones with the same address. */
  readonly arrMatchedMails: readonly DuplicateContactsGroup[];
}

/** Connection settings of an LDAP server. Numbers are stored as text, as in the form. */
export interface LdapProfile {
  /** All contacts from this directory have this id as `adressBookId`. */
  readonly id: number;
  readonly name: string | null;
  readonly serverUrl: string | null;
  readonly port: string | null;
  readonly username: string | null;
  readonly password: string | null;
  readonly searchBase: string | null;
  /** Time limit of a search in seconds. */
  readonly waitingTime: string | null;
  readonly resultsCount: string | null;
  readonly searchFilter: string | null;
  /** Minutes between automatic updates; "0" for no automatic updates. */
  readonly catalogAutoUpdate: string | null;
  /** Start of the last update in seconds since the epoch. */
  readonly lastUpdate: string | null;
  readonly syncFailed: number | null;
}

/** A contact from an LDAP directory, as shown in lists. */
export interface LdapContact {
  readonly id: number;
  readonly adressBookId: number | null;
  /** Full name of the person. */
  readonly name: string | null;
  /** Path of the LDAP unit that contains the entry: "dc=ru/dc=office/ou=Sales". */
  readonly parent: string | null;
  /** Time of the last change in the directory, in LDAP format: "20260105100000Z". */
  readonly modifyTimeStamp: string | null;
  /** The first address in `emailArr`. */
  readonly email: string | null;
  readonly emailArr: readonly ContactValue[];
  readonly mobileNumber: readonly ContactValue[];
  readonly cityNumber?: string;
  readonly organization: string | null;
  readonly organizationUnit: string | null;
  readonly title: string | null;
  readonly birthday: string | null;
  readonly isInTheBasket: number | null;
  readonly type: AddressBookType;
}

/** An entry from an LDAP directory, to be stored in the database. */
export interface LdapEntry {
  /** Distinguished name. Unlike `cn`, it is unique. */
  readonly dn: string;
  readonly cn: string;
  /** Path of the parent from the root down: "dc=ru/dc=office/ou=Sales". */
  readonly path: string;
  readonly attributes: readonly LdapAttribute[];
}

export interface LdapAttribute {
  readonly type: string;
  /** Binary values, such as photos and certificates, are bytes, everything else is text. */
  readonly vals: readonly (string | Uint8Array)[];
}

export interface CardDavAccount {
  readonly id: number;
  readonly name: string | null;
  readonly serverUrl: string | null;
  readonly username: string | null;
  readonly password: string | null;
  readonly lastUpdate: number | null;
  readonly syncFailed: number | null;
  readonly syncOrder: SyncOrder | null;
  /** Minimum time between automatic downloads, in milliseconds. */
  readonly syncPeriod: number | null;
  readonly copyHereNewLocalContacts: number | null;
  /**
   * End of the last successful automatic download, in milliseconds since the epoch; 0 if there was none. Downloads that the user
   * starts do not change it.
   */
  readonly lastSyncTimestamp: number | null;
}

/** The columns of an account that the form writes: its settings and, to reset them, `lastUpdate` and `syncFailed`. */
export type CardDavAccountForm = Omit<CardDavAccount, 'id' | 'lastSyncTimestamp'>;

/** Result of downloading the contacts of one account. */
export interface CardDavSyncResult {
  readonly status: boolean;
  /** Contains the id of the account if contacts were added, changed or deleted. */
  readonly changedAddressBooks: readonly number[];
  /** Only set for the first of several failures in a row, so that the user sees a lasting failure only once. */
  readonly error?: ErrorMsg;
}

/** Ids of the directories whose update succeeded or failed. Empty lists are undefined. */
export interface LdapSyncRunResult {
  readonly status: boolean;
  readonly accountSyncFails?: readonly number[];
  readonly accountSyncSuccess?: readonly number[];
}

export interface CardDavAddressBook {
  readonly id: number;
  readonly cdAccountId: number;
  readonly url: string;
}

/** A vCard on a CardDAV server. */
export interface CardDavCardInfo {
  readonly cdAccountId: number;
  /** URL of the card; empty if the card exists only on this computer. */
  readonly url: string;
  readonly eTag: string;
  readonly vCard: string;
}

/** A vCard and the contact data parsed from it, as stored in the database. */
export interface CardDavContact extends CardDavCardInfo {
  readonly UID: string | null;
  readonly name: string | null;
  readonly surname: string | null;
  readonly middleName: string | null;
  readonly email: string | null;
  /** List of `ContactValue` as JSON. */
  readonly emailArr: string | null;
  /** List of `ContactValue` as JSON. */
  readonly mobileNumber: string | null;
  readonly cityNumber: string | null;
  readonly extension: string | null;
  readonly number: string | null;
  readonly organization: string | null;
  readonly organizationUnit: string | null;
  readonly title: string | null;
  readonly x509: string | null;
  readonly region: string | null;
  readonly city: string | null;
  readonly address: string | null;
  readonly postIndex: string | null;
  readonly birthday: string | null;
  readonly note: string | null;
  /** If undefined, the stored certificates are kept. */
  readonly certificates?: readonly PkiItem[] | null;
  /** Some data of the card could not be loaded, so the next download reads the card again even if it has not changed. */
  readonly isUnfinished?: boolean;
  /** If undefined, the stored value is kept. */
  readonly isInTheBasket?: boolean | number;
}
