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
  /** Tells its source too: "12.local", "5.cardDav", of a directory "7". */
  readonly id: string;
  readonly type: AddressBookType;
  /** The directory or account that it came from; a local contact has a group in its place. */
  readonly adressBookId?: string;
  /** The path of the directory's unit that the person stands in. */
  readonly parent?: string | null;
  /** Only of people of a directory: when their entry was changed last. */
  readonly modifyTimeStamp?: string | null;
  /** Surname first, or what else tells who it is: the text that lists show and sort by. */
  readonly fullName: string;
}

export type ContactSet = Readonly<Record<string, ContactEntry>>;

export interface AddressBook {
  readonly type: AddressBookType;
  readonly id: number;
}

/** What the list shows; all but the first two lie in the chosen address book. */
export type ContactsPlace =
  | { readonly kind: 'all' | 'basket' | 'book' }
  | { readonly kind: 'group'; readonly id: number }
  | { readonly kind: 'folder'; readonly path: string };

/** A group inside a local address book; its parent is the book or another group. */
export interface NestedGroup extends ContactGroup {
  readonly parentId: number;
}

/** A contact that is being written; kept under the key of its tab. */
export interface ContactDraft {
  /** What the form began with, or has typed. */
  readonly contact: Partial<LocalContact>;
  readonly certificates: readonly PkiItem[];
  /** The local address book or group that it will lie in. */
  readonly groupId: number;
  /** Where a stored contact lay when the form was opened. */
  readonly begunGroupId?: number;
  /** The account that takes a new contact; a local one when left out. */
  readonly accountId?: number;
  /** Made for the form of a new contact, which gets it as its identifier: saved once more, it is still the same one. */
  readonly formId?: string;
}

/** Local contacts that share an e-mail address. */
export interface Duplicates {
  readonly email: string;
  readonly contacts: DuplicateContactsGroup;
  /** The others go into this one. */
  readonly mainId: number;
  /** The contact that they have become. */
  readonly mergedId?: string;
  /** The user has passed them over. */
  readonly isSkipped?: boolean;
}

/** A file of contacts that is to be imported. */
export interface VCardFile {
  /** The user chooses one when it is left out. */
  readonly path?: string;
}

export interface ContactsState {
  contacts: Readonly<Record<AddressBookType, ContactSet>>;
  isContactsLoading: boolean;
  /** Address books that are being read anew: a server that is silent keeps only its own one busy. */
  refreshing: readonly string[];
  /** Where local contacts lie, by their id; those without an entry lie in the built-in book. */
  groupByContact: Readonly<Record<string, number>>;
  /** The built-in book with the id 0 comes first. */
  localAddressBooks: readonly Pick<ContactGroup, 'id' | 'name'>[];
  nestedGroups: Readonly<Record<number, NestedGroup>>;
  ldapAdressBooks: readonly LdapProfile[];
  ldapFolders: readonly LdapFolder[];
  cardDavAdressBooks: readonly CardDavAccount[];

  choosedAdressBook: AddressBook;
  place: ContactsPlace;
  /** An empty text when none is selected. */
  selectedContactId: string;
  /** The selected one was deleted: nobody takes its place, or a second click would delete him, too. */
  hasLetGo: boolean;
  checkedContactsIds: readonly string[];

  drafts: Record<string, ContactDraft>;
  duplicatesGroup: readonly Duplicates[];
  /** Everybody was searched, not only those whom an import has brought. */
  hasAllDuplicates: boolean;
  /** Names the run that merges all of them, while it goes on. */
  mergeRun?: string;
  /** The dialog for an import is open while there is something. */
  importedFile?: VCardFile;
  /** The panel that gives a certificate to a contact is open while there is one. */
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
