import { AddressBookType } from '../../constants/addressBooks';
import type {
  CardDavAccount,
  ContactGroup,
  DuplicateContactsGroup,
  LdapProfile,
  LocalContact,
} from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import type { LdapFolder } from '../requests/contacts';
import { type ContactColumn, DEFAULT_COLUMNS } from './columns';

/** A contact of any source, as lists show it. */
export interface ContactEntry extends LocalContact {
  /** Row id with an ending for the source: "12.local", "5.cardDav", or just "7" for LDAP. */
  readonly id: string;
  readonly type: AddressBookType;
  /** Id of the LDAP directory or CardDAV account. Empty for local contacts: see `groupByContact`. */
  readonly adressBookId?: string;
  /** LDAP only: path of the folder that contains the person. */
  readonly parent?: string | null;
  /** LDAP only: when the entry was last changed in the directory. */
  readonly modifyTimeStamp?: string | null;
  /** The name with the surname first, or else the organization or e-mail address. Lists show it and sort by it. */
  readonly fullName: string;
}

export type ContactSet = Readonly<Record<string, ContactEntry>>;

export interface AddressBook {
  readonly type: AddressBookType;
  readonly id: number;
}

/** The place whose contacts are listed. `book`, `group` and `folder` refer to the chosen address book. */
export type ContactsPlace =
  | { readonly kind: 'all' | 'basket' | 'book' }
  | { readonly kind: 'group'; readonly id: number }
  | { readonly kind: 'folder'; readonly path: string };

/** A group inside a local address book; its parent is the book or another group. */
export interface NestedGroup extends ContactGroup {
  readonly parentId: number;
}

/** Data of the form for a new or edited contact, stored by the key of its tab. */
export interface ContactDraft {
  /** The stored contact, or the initial values for a new one. The user's input is only in the form itself. */
  readonly contact: Partial<LocalContact>;
  readonly certificates: readonly PkiItem[];
  /** Local address book or group where the contact will be saved. */
  readonly groupId: number;
  /** The `groupId` of a stored contact when the form was opened. Saving moves the contact only if `groupId` differs from it. */
  readonly begunGroupId?: number;
  /** CardDAV account where a new contact will be saved. Undefined for a local contact. */
  readonly accountId?: number;
  /** UID for a new contact, created with the form. If saving fails half-way, a second attempt does not create a duplicate. */
  readonly formId?: string;
}

/** Local contacts that share an e-mail address. */
export interface Duplicates {
  readonly email: string;
  readonly contacts: DuplicateContactsGroup;
  /** Id of the contact into which the others are merged. */
  readonly mainId: number;
  /** Id of the merged contact. Undefined before the merge. */
  readonly mergedId?: string;
  /** The user has chosen not to merge this group. */
  readonly isSkipped?: boolean;
}

/** A vCard file to import. */
export interface VCardFile {
  /** If undefined, the user chooses a file. */
  readonly path?: string;
}

export interface ContactsState {
  contacts: Readonly<Record<AddressBookType, ContactSet>>;
  isContactsLoading: boolean;
  /**
   * Address books that are being reloaded, such as "LDAP/1", and "all" while those stored here are read again. Each has its own
   * entry, so that a server that does not respond only blocks its own address book.
   */
  refreshing: readonly string[];
  /** Group or address book of each local contact, by its id. Contacts without an entry are in the built-in address book. */
  groupByContact: Readonly<Record<string, number>>;
  /** The built-in book with the id 0 comes first. */
  localAddressBooks: readonly Pick<ContactGroup, 'id' | 'name'>[];
  nestedGroups: Readonly<Record<number, NestedGroup>>;
  ldapAdressBooks: readonly LdapProfile[];
  ldapFolders: readonly LdapFolder[];
  cardDavAdressBooks: readonly CardDavAccount[];

  choosedAdressBook: AddressBook;
  place: ContactsPlace;
  /** Empty if no contact is selected. */
  selectedContactId: string;
  /** The selected contact was deleted. No other is selected instead, or else a second click on "delete" would delete that one. */
  hasLetGo: boolean;
  checkedContactsIds: readonly string[];

  drafts: Record<string, ContactDraft>;
  duplicatesGroup: readonly Duplicates[];
  /** `duplicatesGroup` covers all local contacts, not only those of an import. */
  hasAllDuplicates: boolean;
  /** Id of the running `mergeAllDuplicates`. Undefined if it is not running. */
  mergeRun?: string;
  /** The import dialog is open while this is set. */
  importedFile?: VCardFile;
  /** The certificate to add to a contact. The panel for that is open while this is set. */
  boundCertificate?: PkiItem;
  columnsSettings: readonly ContactColumn[];
  showRightPanel: boolean;
  widthRightPanel: number;
}

declare module '../state' {
  interface RootState {
    readonly contacts: ContactsState;
  }
}

export const BUILT_IN_BOOK: AddressBook = { type: AddressBookType.local, id: 0 };

export const initialContactsState: ContactsState = {
  contacts: { [AddressBookType.local]: {}, [AddressBookType.LDAP]: {}, [AddressBookType.cardDav]: {} },
  isContactsLoading: false,
  refreshing: [],
  groupByContact: {},
  localAddressBooks: [{ id: 0, name: 'Контакты' }],
  nestedGroups: {},
  ldapAdressBooks: [],
  ldapFolders: [],
  cardDavAdressBooks: [],
  choosedAdressBook: BUILT_IN_BOOK,
  place: { kind: 'book' },
  selectedContactId: '',
  hasLetGo: false,
  checkedContactsIds: [],
  drafts: {},
  duplicatesGroup: [],
  hasAllDuplicates: false,
  columnsSettings: DEFAULT_COLUMNS,
  showRightPanel: false,
  widthRightPanel: 490,
};
