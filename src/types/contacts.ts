import type { AddressBookType, SyncOrder } from '../constants/addressBooks';
import type { ErrorMsg } from './errors';
import type { Moment } from './fileInfo';
import type { PkiItem } from './pkiItem';

/** One of several e-mail addresses or telephone numbers of a contact. */
export interface ContactValue {
  readonly value: string;
}

/** A contact as service and interface hold it, whatever kind of address book it comes from. */
export interface LocalContact {
  /** The number of the stored row, which the interface writes as text with a word behind it: "12.local". */
  readonly id?: number | string;
  /** A UUID without any prefix. */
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
  readonly birthday?: Moment | null;
  readonly note?: string | null;
  readonly photo?: string | null;
  readonly certificates?: readonly PkiItem[] | null;
  readonly x509?: string | null;
  /** Removed by the user, who can still bring it back. */
  readonly isInTheBasket?: boolean | number | null;
  readonly type?: AddressBookType;
  readonly adressBookId?: string;
}

type Lists = 'emailArr' | 'mobileNumber' | 'certificates';

/** A local contact as its row holds it: lists are JSON texts. */
export type StoredLocalContact = Omit<LocalContact, 'id' | 'isInTheBasket' | Lists> & {
  readonly id: number;
  readonly isInTheBasket: number | null;
} & { readonly [List in Lists]: string | null };

/** A row of the table `Group`: an address book, or a group of contacts in one. */
export interface ContactGroup {
  readonly id: number;
  readonly name: string;
  readonly UID: string;
}

/** A contact among those that have one e-mail address. */
export interface DuplicateContact {
  readonly id: number;
  readonly name: string | null;
  readonly surname: string | null;
  readonly middleName: string | null;
  /** The address that all of them share. */
  readonly email: string;
}
export type DuplicateContactsGroup = readonly DuplicateContact[];

/** The contacts of a group are to become one of them. */
export interface MergeOrder {
  readonly groupContacts: DuplicateContactsGroup;
  readonly mainId: number;
}

/** What has become of each order; nothing where no two contacts share the address any more, or the merge has failed. */
export type MergedContacts = readonly (LocalContact | null)[];

export interface VCardImportResult {
  readonly numberImportContactSuccess: number;
  readonly numberImportContactTotal: number;
  /** Imported contacts with the others that have the same address. */
  readonly arrMatchedMails: readonly DuplicateContactsGroup[];
}

/** Access to a directory server; its fields are texts, as the form has them. */
export interface LdapProfile {
  /** Also the address book id of every row that came from this directory. */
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
  /** Minutes between two updates; "0" for none. */
  readonly catalogAutoUpdate: string | null;
  /** Start of the last update in seconds since the epoch. */
  readonly lastUpdate: string | null;
  readonly syncFailed: number | null;
}

/** A person of a directory as lists show him. */
export interface LdapContact {
  readonly id: number;
  readonly adressBookId: number | null;
  /** Name in the directory, which is also his full name. */
  readonly name: string | null;
  /** The path of the unit that he stands in. */
  readonly parent: string | null;
  /** When the directory has last changed the entry, in its own writing: "20260105100000Z". */
  readonly modifyTimeStamp: string | null;
  /** The first of his addresses. */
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

/** One entry of a directory on its way into the store. */
export interface LdapEntry {
  /** The whole distinguished name; it tells two people of one name apart. */
  readonly dn: string;
  readonly cn: string;
  /** The entry's place from the root down: "dc=ru/dc=office/ou=Sales". */
  readonly path: string;
  readonly attributes: readonly LdapAttribute[];
}

export interface LdapAttribute {
  readonly type: string;
  /** Bytes for pictures and certificates. */
  readonly vals: readonly (string | Uint8Array)[];
}

/** An account on a CardDAV server. */
export interface CardDavAccount {
  readonly id: number;
  readonly name: string | null;
  readonly serverUrl: string | null;
  readonly username: string | null;
  readonly password: string | null;
  readonly lastUpdate: number | null;
  readonly syncFailed: number | null;
  readonly syncOrder: SyncOrder | null;
  /** Least milliseconds between two automatic downloads. */
  readonly syncPeriod: number | null;
  readonly copyHereNewLocalContacts: number | null;
  /** End of the last download, in milliseconds since the epoch; 0 before the first. */
  readonly lastSyncTimestamp: number | null;
}

/** What the user says of an account. */
export type CardDavAccountForm = Omit<CardDavAccount, 'id' | 'lastSyncTimestamp'>;

/** What a download has changed. */
export interface CardDavSyncResult {
  readonly status: boolean;
  /** The account's id when any of its stored contacts is new, changed or gone. */
  readonly changedAddressBooks: readonly number[];
  /** Why an account that worked until now does not any more. */
  readonly error?: ErrorMsg;
}

/** What became of the directories in one run; a list is absent when it would be empty. */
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

/** One card as its server holds it. */
export interface CardDavCardInfo {
  readonly cdAccountId: number;
  /** The card's address on the server; empty for a card that only this computer has. */
  readonly url: string;
  readonly eTag: string;
  readonly vCard: string;
}

/** A card with the contact that was read from it, as the store keeps it. */
export interface CardDavContact extends CardDavCardInfo {
  readonly UID: string | null;
  readonly name: string | null;
  readonly surname: string | null;
  readonly middleName: string | null;
  readonly email: string | null;
  /** JSON text of the list. */
  readonly emailArr: string | null;
  /** JSON text of the list. */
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
  /** Left out, the stored ones stay. */
  readonly certificates?: readonly PkiItem[] | null;
  /** Not all of it could be had: the next download reads the card again, though it has not changed. */
  readonly isUnfinished?: boolean;
  /** Left out, a stored card stays where it is. */
  readonly isInTheBasket?: boolean | number;
}
