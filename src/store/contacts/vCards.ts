import { SECTION } from '../../constants/sections';
import {
  requestCreateNewAddressBook,
  requestExportAddressBookTovCard,
  requestExportvCard,
  requestImportFromvCard,
} from '../requests/addressBooks';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';
import { userActions } from '../user/userSlice';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import type { VCardFile } from './contactsState';
import { reloadLocalContacts } from './loadContacts';

export const exportContactsToVCard = (ids: readonly string[]) =>
  withFailureNotice(CONTACTS_ROUTE, () => requestExportvCard(ids));

export const exportAddressBook = ({ id, name }: { readonly id: number; readonly name: string }) =>
  withFailureNotice(CONTACTS_ROUTE, () => requestExportAddressBookTovCard(id, name));

interface VCardOrder extends VCardFile {
  readonly path: string;
  /** Address book or group for the imported contacts. */
  readonly groupId: number;
}

/** Lets the user choose a vCard file. Returns its path, or undefined if the user cancels. */
export const chooseVCardFile = (route: string): AppThunk<Promise<string | undefined>> =>
  withFailureNotice(route, () =>
    requestMain('getFilePath', {
      filterParams: { name: 'Выберите VCard', extensions: ['vcf'] },
      pointer: { service: SECTION.contacts, operation: 'Получение пути к файлу' },
    }),
  );

/** Imports a vCard file. A notice in the tab `route` shows how many contacts were imported. */
export const importVCardFile =
  (route: string, { path, groupId }: VCardOrder): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(
      withFailureNotice(route, async () => {
        const order = { path, id: groupId, fullRoute: route };
        const { data, errorMsgs } = await requestImportFromvCard(order);
        if (data.arrMatchedMails.length > 0)
          dispatch(contactsActions.setDuplicatesGroup(data.arrMatchedMails));
        const isDone = data.numberImportContactSuccess > 0;
        const notices = errorMsgs.map((notice) => ({ ...notice, isDone }));
        dispatch(userActions.saveErrorMsg({ routeName: route, errorMsgs: notices }));
      }),
    );
    await dispatch(reloadLocalContacts());
  };

/** Creates a local address book and returns its id, or undefined if that fails. */
export const createAddressBook = (route: string, name: string): AppThunk<Promise<number | undefined>> =>
  withFailureNotice(route, () => requestCreateNewAddressBook(name));
