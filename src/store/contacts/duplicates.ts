import { AddressBookType } from '../../constants/addressBooks';
import { contactId } from '../../shared/contactIds';
import { loadDuplicates, requestMergeContacts } from '../requests/addressBooks';
import type { AppThunk } from '../state';
import { telling } from '../user/telling';
import { userActions } from '../user/userSlice';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import { reloadLocalContacts } from './loadContacts';

const ROUTE = '/searchDuplicates';

/** Shows the groups of duplicates that are known. */
export const showDuplicates = () =>
  userActions.createNewTab({ route: ROUTE, label: 'Поиск дубликатов', parentRoute: CONTACTS_ROUTE });

/** Looks for local contacts that share an e-mail address. */
export const openDuplicates = (): AppThunk<Promise<void>> =>
  telling(CONTACTS_ROUTE, async (dispatch) => {
    dispatch(contactsActions.setDuplicatesGroup(await loadDuplicates()));
    dispatch(showDuplicates());
  });

/** Joins the contacts that share these addresses. Groups are named by their address: others may go meanwhile. */
export const mergeDuplicates =
  (emails: readonly string[]): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const groups = getState().contacts.duplicates.filter(
      ({ email, mergedId }) => emails.includes(email) && !mergedId,
    );
    for (const { email, contacts, mainId } of groups) {
      await dispatch(
        telling(CONTACTS_ROUTE, async () => {
          const { id } = await requestMergeContacts(contacts, mainId);
          const mergedId = contactId(AddressBookType.local, id!);
          dispatch(contactsActions.changeDuplicatesGroup({ email, mergedId }));
        }),
      );
    }
    await dispatch(reloadLocalContacts());
  };
