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

/** Opens the form for a new LDAP directory. */
export const addLdapBook = (): AppThunk => (dispatch, getState) => {
  const route = `/addLdapAdressBook/${getState().user.addLdapAdressBookIndex}`;
  dispatch(userActions.createNewTab({ route, label: 'Название книги', parentRoute: CONTACTS_ROUTE }));
  dispatch(userActions.setAddLdapAdressBookIndex());
};

/** Opens the form for a new CardDAV account. */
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

/** Downloads the contacts of a CardDAV account. Errors are shown at `place`. */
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

/** Calls `read`, unless the same address book is already being reloaded. */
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

/** Reloads all address books and downloads their contacts from all servers. Accounts that are set to upload only are skipped. */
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

/** Stores an address book and returns whether that succeeded. Then runs `download` in the background. */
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

/** Whether contacts must be downloaded: there was no download, the last one failed, or it was from another server or user. */
async function lacksContacts(id: number, { serverUrl, username }: CardDavAccountForm): Promise<boolean> {
  const account = (await invokeBackend('getCardDavAccounts')).find((one) => one.id === id);
  const isSamePlace = account?.serverUrl === serverUrl && account.username === username;
  return Boolean(account?.syncFailed) || !account?.lastSyncTimestamp || !isSamePlace;
}

/**
 * Stores a new account, or changes the account with the id `known`. Contacts are downloaded at once only if they are missing,
 * otherwise by the next automatic sync.
 */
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
