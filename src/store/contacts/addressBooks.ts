import { createSelector } from '@reduxjs/toolkit';
import { AddressBookType, SyncFailed } from '../../constants/addressBooks';
import type { CardDavAccount, LdapProfile } from '../../types/contacts';
import { loadUserParam, saveUserParam } from '../requests/userParams';
import type { AppThunk, RootState } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import { type AddressBook, BUILT_IN_BOOK } from './contactsState';

/** Holds the chosen address book of whatever kind. */
const PARAM = 'ldapAddressBook';

export const isSameBook = (a: AddressBook, b: AddressBook): boolean => a.type === b.type && a.id === b.id;

export interface NamedBook extends AddressBook {
  readonly name: string;
  /** Of a directory or account. */
  readonly serverUrl?: string;
  /** The last update has failed. */
  readonly hasFailed?: boolean;
}

/** All address books: local ones, directories, accounts. */
export const selectAddressBooks = createSelector(
  [
    ({ contacts }: RootState) => contacts.localAddressBooks,
    ({ contacts }: RootState) => contacts.ldapAdressBooks,
    ({ contacts }: RootState) => contacts.cardDavAdressBooks,
  ],
  (localBooks, directories, accounts): readonly NamedBook[] => {
    const remote = (type: AddressBookType) => (book: LdapProfile | CardDavAccount) => ({
      type,
      id: book.id,
      name: book.name ?? '',
      serverUrl: book.serverUrl ?? '',
      hasFailed: book.syncFailed === SyncFailed.yes,
    });
    return [
      ...localBooks.map((book) => ({ ...book, type: AddressBookType.local })),
      ...directories.map(remote(AddressBookType.LDAP)),
      ...accounts.map(remote(AddressBookType.cardDav)),
    ];
  },
);

/** Of the chosen address book; that of the built-in one when it has gone. */
export const selectBookName = (state: RootState): string =>
  selectAddressBooks(state).find((book) => isSameBook(book, state.contacts.choosedAdressBook))?.name ||
  'Контакты';

export const chooseAddressBook =
  (book: AddressBook): AppThunk<Promise<void>> =>
  async (dispatch) => {
    dispatch(contactsActions.changeAdressBook(book));
    await dispatch(withFailureNotice(CONTACTS_ROUTE, () => saveUserParam(PARAM, JSON.stringify(book))));
  };

function readBook(text: string | undefined): AddressBook | undefined {
  try {
    const { type, id } = JSON.parse(text ?? '') as Partial<AddressBook>;
    return type && id ? { type, id } : undefined;
  } catch {
    return undefined;
  }
}

/** What was chosen before the program was closed. */
export const restoreAddressBook = (): AppThunk<Promise<void>> => async (dispatch) => {
  // A failure has been journalled: the built-in book is there always.
  const book = readBook(await loadUserParam(PARAM).catch(() => undefined));
  if (book) dispatch(contactsActions.changeAdressBook(book));
};

/** Shows the built-in book in the place of one that has gone. */
export const leaveMissingBook = (): AppThunk => (dispatch, getState) => {
  const { choosedAdressBook } = getState().contacts;
  const isThere = selectAddressBooks(getState()).some((book) => isSameBook(book, choosedAdressBook));
  if (!isThere) dispatch(contactsActions.changeAdressBook(BUILT_IN_BOOK));
};
