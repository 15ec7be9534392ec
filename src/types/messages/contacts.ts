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
  MergeOrder,
  StoredLocalContact,
  VCardImportResult,
} from '../contacts';
import type { ServiceResult } from '../errors';

/** The local address books and their groups. 0 is the built-in book, which is always there. */
export interface ContactRequests {
  getLocalAddressBooks(): Pick<ContactGroup, 'id' | 'name'>[];
  /** Gives the new book's id. */
  createNewAddressBook(name: string): number;
  /** False when the name could not be written. */
  editAddressBook(book: { readonly id: number; readonly name: string }): boolean;
  /** Its groups go with it; the contacts go to the basket. */
  deleteLocalAddressBook(id: number): void;
  /** The groups directly inside an address book. */
  getAddressBookChildGroups(id: number): ContactGroup[];

  /** Gives the id of the new group; `id` is the address book or group that holds it. */
  createNewContactsGroup(group: { readonly id: number; readonly name: string }): number;
  /** Renames the group and moves it, when a parent is named. False when the name could not be written. */
  editContactsGroup(group: {
    readonly id: number;
    readonly name: string;
    readonly parentGroupId?: number;
  }): boolean;
  /** The groups in it go with it; the contacts go to the basket. */
  deleteContactsGroup(id: number): void;
  /** The groups directly inside a group. */
  getChildGroups(id: number): ContactGroup[];
  /** The contacts directly in an address book or group, those in the basket too. */
  getChildContacts(parentId: number): StoredLocalContact[];
  /** The contact then lies in this group alone. */
  putContactIntoGroup(request: { readonly contactId: number; readonly parentGroupId: number }): void;

  /** With whom a mail account has written lately, at most four people. */
  getRecentContacts(accountId: number): { readonly contactEmail: string }[];
}

/** Files of contacts, and contacts that stand in the store twice. */
export interface VCardRequests {
  /** Imports a file, or a stored attachment of a letter; `errorMsgs` holds the notice of how many there were. */
  importFromvCard(request: VCardImportRequest): Required<ServiceResult<VCardImportResult>>;
  /**
   * Writes the cards of contacts of any source to a file that the user chooses, or to a temporary one for a letter.
   * Gives its path, or nothing when the user cancels.
   */
  exportvCard(request: {
    readonly ids?: readonly (number | string)[];
    /** Those that are not stored. */
    readonly contacts?: readonly LocalContact[];
    readonly createTmpFile?: boolean;
  }): string | undefined;
  /** The same with an address book and all its groups. */
  exportAddressBookTovCard(book: {
    readonly idAddressBook: number;
    readonly nameAddressBook: string;
  }): string | undefined;
  /** Groups of local contacts that share an e-mail address. */
  mergeContactsInGroup(): DuplicateContactsGroup[];
  /** Folds the contacts of each group into one of them and deletes the others; `errorMsgs` tells of groups that failed. */
  mergeContacts(orders: readonly MergeOrder[]): Required<ServiceResult<MergedContacts>>;
}

export interface VCardImportRequest {
  readonly path: string;
  /** The address book, or a group in one. */
  readonly id: number;
  /** Of the tab that asks. */
  readonly fullRoute: string;
}

/** Contacts on their way to a file. */
export interface VCardExport {
  readonly path: string;
  /** An address book with all its groups. */
  readonly bookId?: number;
  /** Stored contacts of any source. */
  readonly ids?: readonly (number | string)[];
  /** Those that are not stored. */
  readonly contacts?: readonly LocalContact[];
  /** The file is for nobody else on this computer. */
  readonly isOwn?: boolean;
}

export interface ContactWorkerFunctions {
  /** What the main process answers to `importFromvCard`: thousands of contacts would hold it up. */
  readVCardFile(request: VCardImportRequest): Required<ServiceResult<VCardImportResult>>;
  /** Gives how many there are. */
  writeVCardFile(order: VCardExport): number;

  /** Its address, mostly a "data:" one, or null for a contact without a photo. Lists of contacts hold none. */
  getContactPhoto(id: number | string): string | null;

  /** Which columns the table of contacts shows, and how. */
  saveContactsColumnsSettings(columns: readonly unknown[]): ServiceResult<void>;

  /** Copies the people of a directory now, or those who have changed since; gives how many came. */
  fetchLdap(profile: LdapProfile & { readonly possibleAttributes?: readonly string[] }): number;

  getCardDavAccounts(): CardDavAccount[];
  /** Gives the new account's id. */
  saveCardDavAccount(account: CardDavAccountForm): number;
  /** What the record does not name stays as it is. */
  modifyCardDavAccount(account: Partial<CardDavAccountForm> & Pick<CardDavAccount, 'id'>): true;
  /** Its contacts go with it on this computer; on the server they stay. */
  deleteCardDavAccount(id: number): true;

  /** All contacts of all accounts; their ids are bare numbers of rows. */
  getCardDavContacts(): LocalContact[];
  /** Downloads the contacts of an account now; fails for one that only sends them. */
  syncCardDavAccount(id: number): true;
  /**
   * Saves a contact on its server and here; gives the number of its row, 0 when it has gone meanwhile. `addrBookId` is the account that gets a new
   * contact. In an edited one, what the record does not name stays as it is, and null empties.
   */
  saveCardDavContact(request: {
    readonly contact: LocalContact;
    readonly addrBookId: number;
    readonly editMode: boolean;
    /** Its identifier was made for the form: a card of that name on the server is its own, and is replaced. */
    readonly isOwnId?: boolean;
  }): number;
  /** Deletes contacts on their servers and here; those that fail stay, and each has its record. */
  deletecardDavContact(ids: readonly (number | string)[]): true;
  /** Gives the length of the list. */
  cardDavContactsChangeBasketState(contacts: readonly Pick<LocalContact, 'id' | 'isInTheBasket'>[]): number;
}

/** What the periodic downloads tell. */
export interface ContactPushes {
  autoSyncCardDav: readonly CardDavSyncResult[];
  autoSyncLdap: LdapSyncRunResult;
}
