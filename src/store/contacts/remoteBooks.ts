import { AddressBookType, LDAP_POSSIBLE_ATTRIBUTES, SyncOrder } from '../../constants/addressBooks';
import type { CardDavAccountForm, LdapProfile } from '../../types/contacts';
import { saveLdapConnectionProfile } from '../requests/contacts';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { fullRoute } from '../user/routes';
import { tellFailure } from '../user/tellFailure';
import { telling } from '../user/telling';
import { userActions } from '../user/userSlice';
import type { NamedBook } from './addressBooks';
import { CONTACTS_ROUTE } from './contactLists';
import {
  reloadCardDavAccounts,
  reloadCardDavContacts,
  reloadLdapBooks,
  reloadLdapContacts,
} from './loadContacts';

/** Opens the form for one more directory. */
export const addLdapBook = (): AppThunk => (dispatch, getState) => {
  const route = `/addLdapAdressBook/${getState().user.addLdapAdressBookIndex}`;
  dispatch(userActions.createNewTab({ route, label: 'Название книги', parentRoute: CONTACTS_ROUTE }));
  dispatch(userActions.setAddLdapAdressBookIndex());
};

/** Opens the form for one more account of a contacts server. */
export const addCardDavBook = (): AppThunk => (dispatch, getState) => {
  const route = `/addCardDavAdressBook/${getState().user.addCardDavAdressBookIndex}`;
  dispatch(userActions.createNewTab({ route, label: 'Подключение CardDav', parentRoute: CONTACTS_ROUTE }));
  dispatch(userActions.incrementAddCardDavAdressBookIndex());
};

export const editRemoteBook = ({ type, id, name }: NamedBook) => {
  const pattern =
    type === AddressBookType.LDAP ? '/editLdapAdressBook/:index' : '/editCardDavAdressBook/:index';
  return userActions.createNewTab({
    route: fullRoute(pattern, id),
    label: name,
    parentRoute: CONTACTS_ROUTE,
  });
};

/**
 * Stores what a form says and then asks the server for its contacts, which may take minutes: the form need not wait. False
 * when nothing could be stored.
 */
const savingBook =
  (
    store: () => Promise<number>,
    download: (id: number) => AppThunk<Promise<void>>,
  ): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    try {
      const id = await store();
      void dispatch(download(id));
      return true;
    } catch (error) {
      dispatch(tellFailure('global', error));
      return false;
    }
  };

/** Without an id it is a new account; a stored one is asked for its contacts when its time has come. */
export const saveCardDavBook = (account: CardDavAccountForm, known?: number): AppThunk<Promise<boolean>> =>
  savingBook(
    async () => {
      if (known === undefined) return invokeBackend('saveCardDavAccount', account);
      await invokeBackend('modifyCardDavAccount', { ...account, id: known });
      return known;
    },
    (id) => async (dispatch) => {
      await dispatch(reloadCardDavAccounts());
      if (known !== undefined || account.syncOrder === SyncOrder.upLoad) return;
      await dispatch(telling('global', () => invokeBackend('syncCardDavAccount', id)));
      await dispatch(reloadCardDavContacts());
    },
  );

export const saveLdapBook = (profile: Partial<LdapProfile>): AppThunk<Promise<boolean>> =>
  savingBook(
    () => saveLdapConnectionProfile({ ...profile, lastUpdate: String(Math.floor(Date.now() / 1000)) }),
    (id) => async (dispatch, getState) => {
      await dispatch(reloadLdapBooks());
      const stored = getState().contacts.ldapAdressBooks.find((book) => book.id === id);
      await dispatch(
        telling('global', async () => {
          if (stored)
            await invokeBackend('fetchLdap', { ...stored, possibleAttributes: LDAP_POSSIBLE_ATTRIBUTES });
        }),
      );
      await Promise.all([dispatch(reloadLdapBooks()), dispatch(reloadLdapContacts())]);
    },
  );
