import type {
  CardDavAccount,
  CardDavAccountForm,
  CardDavSyncResult,
  ContactGroup,
  DuplicateContactsGroup,
  LdapProfile,
  LdapSyncRunResult,
  LocalContact,
  MergedContacts,
  MergeContactsRequest,
  StoredLocalContact,
  VCardImportResult,
} from '../contacts';
import type { ServiceResult } from '../errors';

/** Requests about local address books and their groups. Id 0 is the built-in address book, which always exists. */
export interface ContactRequests {
  getLocalAddressBooks(): Pick<ContactGroup, 'id' | 'name'>[];
  /** Returns the id of the new address book. */
  createNewAddressBook(name: string): number;
  /** Returns false if the name could not be saved. */
  editAddressBook(book: { readonly id: number; readonly name: string }): boolean;
  /** Deletes the address book with its groups, and marks the contacts as deleted (`isInTheBasket`). */
  deleteLocalAddressBook(id: number): void;
  /** Returns the groups directly in an address book. */
  getAddressBookChildGroups(id: number): ContactGroup[];

  /** Returns the id of the new group. `id` is the address book or group that contains it. */
  createNewContactsGroup(group: { readonly id: number; readonly name: string }): number;
  /** Renames the group, and moves it if `parentGroupId` is given. Returns false if the name could not be saved. */
  editContactsGroup(group: {
    readonly id: number;
    readonly name: string;
    readonly parentGroupId?: number;
  }): boolean;
  /** Deletes the group with its subgroups, and marks the contacts as deleted (`isInTheBasket`). */
  deleteContactsGroup(id: number): void;
  /** Returns the groups directly in a group. */
  getChildGroups(id: number): ContactGroup[];
  /** Returns the contacts directly in an address book or group, including deleted ones (`isInTheBasket`). */
  getChildContacts(parentId: number): StoredLocalContact[];
  /** Moves the contact to this group. A contact is in one group at most. */
  putContactIntoGroup(request: { readonly contactId: number; readonly parentGroupId: number }): void;

  /** Returns the latest correspondents of a mail account, four at most. */
  getRecentContacts(accountId: number): { readonly contactEmail: string }[];
}

/** Requests about vCard files and duplicate contacts. */
export interface VCardRequests {
  /**
   * Imports a vCard file, or a stored attachment. `errorMsgs` contains the notice with the number of contacts, even on success.
   */
  importFromvCard(request: VCardImportRequest): Required<ServiceResult<VCardImportResult>>;
  /**
   * Writes contacts to a vCard file that the user chooses or, with `createTmpFile`, to a temporary file for a letter. Returns the
   * path, or undefined if the user cancels.
   */
  exportvCard(request: {
    readonly ids?: readonly (number | string)[];
    /** Contacts that are not stored in the database. */
    readonly contacts?: readonly LocalContact[];
    readonly createTmpFile?: boolean;
  }): string | undefined;
  /** Writes an address book with all its groups to a vCard file that the user chooses. */
  exportAddressBookTovCard(book: {
    readonly idAddressBook: number;
    readonly nameAddressBook: string;
  }): string | undefined;
  /** Returns groups of local contacts that share an e-mail address. Merges nothing. */
  mergeContactsInGroup(): DuplicateContactsGroup[];
  /** Merges the contacts of each group into one, and deletes the others. `errorMsgs` lists the groups that failed. */
  mergeContacts(orders: readonly MergeContactsRequest[]): Required<ServiceResult<MergedContacts>>;
}

export interface VCardImportRequest {
  readonly path: string;
  /** Id of the address book or group to import into. */
  readonly id: number;
  /**
   * Route of the tab that sends the request. It decides whether the notice about the import names the section of contacts or of
   * mail.
   */
  readonly fullRoute: string;
}

/** Request to write contacts to a vCard file. */
export interface VCardExport {
  readonly path: string;
  /** Id of an address book to export with all its groups. */
  readonly bookId?: number;
  /** Ids of stored contacts from any kind of address book. */
  readonly ids?: readonly (number | string)[];
  /** Contacts that are not stored in the database. */
  readonly contacts?: readonly LocalContact[];
  /** Makes the file unreadable for other users of this computer. */
  readonly isOwn?: boolean;
}

export interface ContactWorkerFunctions {
  /** Does the work of `importFromvCard`, because thousands of contacts would block the main process. */
  readVCardFile(request: VCardImportRequest): Required<ServiceResult<VCardImportResult>>;
  /** Returns the number of exported contacts. */
  writeVCardFile(order: VCardExport): number;

  /** Returns the URL of the photo, usually a "data:" URL, or null if there is none. Lists of contacts do not include photos. */
  getContactPhoto(id: number | string): string | null;

  saveContactsColumnsSettings(columns: readonly unknown[]): ServiceResult<void>;

  /** Downloads the contacts of an LDAP directory, or only those changed since the last download. Returns their number. */
  fetchLdap(profile: LdapProfile & { readonly possibleAttributes?: readonly string[] }): number;

  getCardDavAccounts(): CardDavAccount[];
  /** Returns the id of the new account. */
  saveCardDavAccount(account: CardDavAccountForm): number;
  /** Missing properties keep their values. */
  modifyCardDavAccount(account: Partial<CardDavAccountForm> & Pick<CardDavAccount, 'id'>): true;
  /** Deletes the account and its contacts on this computer, but not on the server. */
  deleteCardDavAccount(id: number): true;

  /** Returns the contacts of all accounts. Their ids are plain row ids, without the ending ".cardDav". */
  getCardDavContacts(): LocalContact[];
  /** Downloads the contacts of an account. Rejects if the account is set to upload only. */
  syncCardDavAccount(id: number): true;
  /**
   * Saves a contact on its server and in the database. Returns the row id, or 0 if an edited contact no longer exists.
   * A new contact is added to the account `addrBookId`. In an edited contact, missing properties keep their values, and null
   * clears them.
   */
  saveCardDavContact(request: {
    readonly contact: LocalContact;
    readonly addrBookId: number;
    readonly editMode: boolean;
    /**
     * The contact form has generated the `UID`. If the server already has a card with this `UID`, an earlier attempt to save the
     * contact succeeded there, so the card is replaced instead of added again.
     */
    readonly isOwnId?: boolean;
  }): number;
  /**
   * Deletes contacts on their servers and on this computer. If some cannot be deleted, rejects with their errors, but deletes the
   * others all the same.
   */
  deletecardDavContact(ids: readonly (number | string)[]): true;
  /** Marks contacts as deleted, or restores them. Returns the number of contacts. */
  cardDavContactsChangeBasketState(contacts: readonly Pick<LocalContact, 'id' | 'isInTheBasket'>[]): number;
}

/** Results of the automatic downloads of contacts. */
export interface ContactPushes {
  autoSyncCardDav: readonly CardDavSyncResult[];
  autoSyncLdap: LdapSyncRunResult;
}
