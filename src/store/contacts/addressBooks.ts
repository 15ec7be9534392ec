import { createSelector } from '@reduxjs/toolkit';
import { AddressBookType, SyncFailed } from '../../constants/addressBooks';
import type { CardDavAccount, LdapProfile } from '../../types/contacts';
import { loadUserParam, saveUserParam } from '../requests/userParams';
import type { AppThunk, RootState } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import { type AddressBook, BUILT_IN_BOOK } from './contactsState';

/** Name of the setting that stores the chosen address book, which may be of any type, not only LDAP. */
const PARAM = 'ldapAddressBook';

export const isSameBook = (a: AddressBook, b: AddressBook): boolean => a.type === b.type && a.id === b.id;

export interface NamedBook extends AddressBook {
  readonly name: string;
  /** Only for LDAP directories and CardDAV accounts. */
  readonly serverUrl?: string;
  /** The last update has failed. */
  readonly hasFailed?: boolean;
}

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

/** Name of the chosen address book, or of the built-in one if the chosen one is deleted. */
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

/** Chooses the address book that was chosen when the program was closed. */
export const restoreAddressBook = (): AppThunk<Promise<void>> => async (dispatch) => {
  // Loading errors are already in the journal, so they are ignored here: the built-in address book stays chosen.
  const book = readBook(await loadUserParam(PARAM).catch(() => undefined));
  if (book) dispatch(contactsActions.changeAdressBook(book));
};

/** Chooses the built-in address book if the chosen one no longer exists. */
export const resetMissingAddressBook = (): AppThunk => (dispatch, getState) => {
  const { choosedAdressBook } = getState().contacts;
  const isThere = selectAddressBooks(getState()).some((book) => isSameBook(book, choosedAdressBook));
  if (!isThere) dispatch(contactsActions.changeAdressBook(BUILT_IN_BOOK));
};
