import {
  requestCreateNewAddressBook,
  requestExportAddressBookTovCard,
  requestExportvCard,
  requestImportFromvCard,
} from '../requests/addressBooks';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { tellFailure } from '../user/tellFailure';
import { userActions } from '../user/userSlice';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import type { VCardFile } from './contactsState';
import { reloadLocalContacts } from './loadContacts';

/** The user chooses the file, or changes his mind. */
export const exportContacts =
  (ids: readonly string[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      await requestExportvCard(ids);
    } catch (error) {
      dispatch(tellFailure(CONTACTS_ROUTE, error));
    }
  };

export const exportAddressBook =
  ({ id, name }: { readonly id: number; readonly name: string }): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      await requestExportAddressBookTovCard(id, name);
    } catch (error) {
      dispatch(tellFailure(CONTACTS_ROUTE, error));
    }
  };

interface VCardOrder extends VCardFile {
  readonly path: string;
  /** The address book or group that takes the contacts. */
  readonly groupId: number;
}

/** Nothing when the user cancels. */
export const chooseVCardFile =
  (route: string): AppThunk<Promise<string | undefined>> =>
  async (dispatch) => {
    try {
      return await requestMain('getFilePath', {
        filterParams: { name: 'Выберите VCard', extensions: ['vcf'] },
        pointer: { service: 'Контакты', operation: 'Получение пути к файлу' },
      });
    } catch (error) {
      dispatch(tellFailure(route, error));
      return undefined;
    }
  };

/** Imports a file of contacts; `route` is that of the tab that tells how many there were. */
export const importVCardFile =
  (route: string, { path, groupId, isAttachFile }: VCardOrder): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      const order = { path, id: groupId, isAttachFile, fullRoute: route };
      const { data, errorMsgs } = await requestImportFromvCard(order);
      if (data.arrMatchedMails.length > 0) dispatch(contactsActions.setDuplicatesGroup(data.arrMatchedMails));
      const isDone = data.numberImportContactSuccess > 0;
      const notices = errorMsgs.map((notice) => ({ ...notice, isDone }));
      dispatch(userActions.saveErrorMsg({ routeName: route, errorMsgs: notices }));
    } catch (error) {
      dispatch(tellFailure(route, error));
    }
    await dispatch(reloadLocalContacts());
  };

/** Gives the id of a new address book; nothing when it could not be made. */
export const createAddressBook =
  (route: string, name: string): AppThunk<Promise<number | undefined>> =>
  async (dispatch) => {
    try {
      return await requestCreateNewAddressBook(name);
    } catch (error) {
      dispatch(tellFailure(route, error));
      return undefined;
    }
  };
