import { AddressBookType, LDAP_POSSIBLE_ATTRIBUTES, SyncOrder } from '../../constants/addressBooks';
import type { CardDavAccountForm, LdapProfile } from '../../types/contacts';
import { saveLdapConnectionProfile } from '../requests/contacts';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import type { NoticePlace } from '../user/errors';
import { fullRoute } from '../user/routes';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { userActions } from '../user/userSlice';
import type { NamedBook } from './addressBooks';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import {
  loadAllAddressBooks,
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

/** Copies the contacts of an account, and tells of a failure at `place`. */
const downloadAccount =
  (place: NoticePlace, id: number): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(withFailureNotice(place, () => invokeBackend('syncCardDavAccount', id)));
    await Promise.all([dispatch(reloadCardDavAccounts()), dispatch(reloadCardDavContacts())]);
  };

const downloadDirectory =
  (place: NoticePlace, id: number): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const profile = getState().contacts.ldapAdressBooks.find((book) => book.id === id);
    if (!profile) return;
    const asked = { ...profile, possibleAttributes: LDAP_POSSIBLE_ATTRIBUTES };
    await dispatch(withFailureNotice(place, () => invokeBackend('fetchLdap', asked)));
    await Promise.all([dispatch(reloadLdapBooks()), dispatch(reloadLdapContacts())]);
  };

/** Does nothing while the same address book is still being read. */
const refreshing =
  (book: string, read: () => AppThunk<Promise<void>>): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const busy = () => getState().contacts.refreshing;
    if (busy().includes(book)) return;
    dispatch(contactsActions.setRefreshing([...busy(), book]));
    try {
      await dispatch(read());
    } finally {
      dispatch(contactsActions.setRefreshing(busy().filter((one) => one !== book)));
    }
  };

/** Reads all address books anew and asks all servers for theirs. Accounts that only send have nothing to give. */
export const refreshAddressBooks = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  await dispatch(refreshing('all', loadAllAddressBooks));
  const { ldapAdressBooks, cardDavAdressBooks } = getState().contacts;
  await Promise.all([
    ...ldapAdressBooks.map(({ id }) =>
      dispatch(refreshing(`LDAP/${id}`, () => downloadDirectory(CONTACTS_ROUTE, id))),
    ),
    ...cardDavAdressBooks
      .filter(({ syncOrder }) => syncOrder !== SyncOrder.upLoad)
      .map(({ id }) => dispatch(refreshing(`cardDav/${id}`, () => downloadAccount(CONTACTS_ROUTE, id)))),
  ]);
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
      dispatch(notifyFailure('global', error));
      return false;
    }
  };

/** Whether the contacts of an account are still to come: its last download has failed, was from elsewhere, or there was none. */
async function lacksContacts(id: number, { serverUrl, username }: CardDavAccountForm): Promise<boolean> {
  const account = (await invokeBackend('getCardDavAccounts')).find((one) => one.id === id);
  const isSamePlace = account?.serverUrl === serverUrl && account.username === username;
  return Boolean(account?.syncFailed) || !account?.lastSyncTimestamp || !isSamePlace;
}

/** Without an id it is a new account. One that works is asked for its contacts when its time has come. */
export const saveCardDavBook = (account: CardDavAccountForm, known?: number): AppThunk<Promise<boolean>> => {
  let isWaiting = true;
  return savingBook(
    async () => {
      if (known === undefined) return invokeBackend('saveCardDavAccount', account);
      isWaiting = await lacksContacts(known, account);
      await invokeBackend('modifyCardDavAccount', { ...account, id: known });
      return known;
    },
    (id) => async (dispatch) => {
      await dispatch(reloadCardDavAccounts());
      if (isWaiting && account.syncOrder !== SyncOrder.upLoad) await dispatch(downloadAccount('global', id));
    },
  );
};

export const saveLdapBook = (profile: Partial<LdapProfile>): AppThunk<Promise<boolean>> =>
  savingBook(
    () => saveLdapConnectionProfile({ ...profile, lastUpdate: String(Math.floor(Date.now() / 1000)) }),
    (id) => async (dispatch) => {
      await dispatch(reloadLdapBooks());
      await dispatch(downloadDirectory('global', id));
    },
  );
