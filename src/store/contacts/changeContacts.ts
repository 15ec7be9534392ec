import { AddressBookType } from '../../constants/addressBooks';
import { contactType } from '../../shared/contacts/contactIds';
import { changeBasketStateInDb, putContactsIntoGroup } from '../requests/contactGroups';
import { deleteLdapContactsFromDb, deleteLocalContactsFromDb } from '../requests/contacts';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { notifySuccess } from '../user/notifySuccess';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import { reloadCardDavContacts } from './loadContacts';

const { local, LDAP, cardDav } = AddressBookType;

/** Calls `work` for the contacts of each source in turn. If one fails, shows the error, skips the others and returns false. */
const inEachSource =
  (
    ids: readonly string[],
    work: (type: AddressBookType, ids: readonly string[]) => Promise<void>,
  ): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    try {
      for (const type of [local, LDAP, cardDav]) {
        const own = ids.filter((id) => contactType(id) === type);
        if (own.length > 0) await work(type, own);
      }
      return true;
    } catch (error) {
      dispatch(notifyFailure(CONTACTS_ROUTE, error));
      return false;
    }
  };

/** Marks contacts as deleted (`isInTheBasket`), or restores them. A notice in the tab `route` shows how many. */
export const changeContactsBasketState =
  (route: string, ids: readonly string[], isInTheBasket: boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { groupByContact } = getState().contacts;
    const isDone = await dispatch(
      inEachSource(ids, async (type, own) => {
        if (type === cardDav) {
          const contacts = own.map((id) => ({ id, isInTheBasket }));
          await invokeBackend('cardDavContactsChangeBasketState', contacts);
        } else {
          const known = own.flatMap((id) =>
            id in groupByContact ? [[id, groupByContact[id]!] as const] : [],
          );
          await changeBasketStateInDb(
            type,
            own,
            isInTheBasket,
            isInTheBasket ? {} : Object.fromEntries(known),
          );
        }
        dispatch(contactsActions.changeInTheBasketStatus({ ids: own, isInTheBasket }));
      }),
    );
    if (!isDone) return;
    const title = isInTheBasket ? 'Перемещено в корзину контактов: ' : 'Восстановлено контактов: ';
    dispatch(notifySuccess(route, { title: `${title}${ids.length}`, operation: 'Корзина контактов' }));
  };

/**
 * Deletes CardDAV contacts, also on their server. If that fails, the server may have deleted some of them, so all are reloaded.
 */
const deleteFromAccounts =
  (ids: readonly string[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      await invokeBackend('deletecardDavContact', ids);
    } catch (error) {
      await dispatch(reloadCardDavContacts());
      throw error;
    }
  };

/**
 * Deletes contacts: those of an account also on its server, those of a directory only here. If the directory sends them again,
 * they come back.
 */
export const deleteContacts =
  (ids: readonly string[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(
      inEachSource(ids, async (type, own) => {
        if (type === local) await deleteLocalContactsFromDb(own);
        else if (type === LDAP) await deleteLdapContactsFromDb(own);
        else await dispatch(deleteFromAccounts(own));
        dispatch(contactsActions.deleteContacts(own));
      }),
    );
  };

/**
 * Moves contacts to a group. Only local contacts can be in groups: if `ids` has others, a notice in the tab `route` shows how
 * many were moved.
 */
export const moveContactsToGroup = (
  route: string,
  ids: readonly string[],
  groupId: number,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    const own = ids.filter((id) => contactType(id) === local);
    await putContactsIntoGroup(own, groupId);
    dispatch(contactsActions.moveInGroupContacts({ ids: own, groupId }));
    dispatch(contactsActions.setCheckedContactsIds([]));
    if (own.length === ids.length) return;
    const title = `Перемещено в группу: ${own.length} из ${ids.length}. Контакты других адресных книг остались на месте`;
    dispatch(notifySuccess(route, { title, operation: 'Перемещение в группу' }));
  });
