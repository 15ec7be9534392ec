import { AddressBookType } from '../../constants/addressBooks';
import { requestDeleteContactsGroup, requestDeleteLocalAddressBook } from '../requests/addressBooks';
import { deleteLdapConnectionProfile } from '../requests/contacts';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { chooseAddressBook, isSameBook } from './addressBooks';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import { type AddressBook, BUILT_IN_BOOK } from './contactsState';

const { local, LDAP } = AddressBookType;

function remove({ type, id }: AddressBook): Promise<unknown> {
  if (type === local) return requestDeleteLocalAddressBook(id);
  return type === LDAP ? deleteLdapConnectionProfile(id) : invokeBackend('deleteCardDavAccount', id);
}

/**
 * Removes an address book. Its contacts are marked as deleted (`isInTheBasket`) if it is a local one. Those of a directory or
 * account stay on the server.
 */
export const removeAddressBook =
  (book: AddressBook): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    try {
      await remove(book);
    } catch (error) {
      dispatch(notifyFailure(CONTACTS_ROUTE, error));
      return;
    }
    if (isSameBook(book, getState().contacts.choosedAdressBook))
      void dispatch(chooseAddressBook(BUILT_IN_BOOK));
    dispatch(
      book.type === local
        ? contactsActions.removeAddressBookAndContactsGroup(book.id)
        : contactsActions.removeRemoteBook(book),
    );
  };

/** Removes a group with its subgroups, and marks their contacts as deleted (`isInTheBasket`). */
export const removeGroup = (id: number): AppThunk<Promise<void>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch) => {
    await requestDeleteContactsGroup(id);
    dispatch(contactsActions.removeAddressBookAndContactsGroup(id));
  });
