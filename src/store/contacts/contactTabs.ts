import { AddressBookType } from '../../constants/addressBooks';
import { contactType } from '../../shared/contacts/contactIds';
import { uuidv4 } from '../../shared/uuidv4';
import { splitFullName } from '../../shared/contacts/splitFullName';
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { fullRoute } from '../user/routes';
import { selectErrorRoute } from '../user/selectors';
import { userActions } from '../user/userSlice';
import { groupOfContact, selectContact, selectWritableAccount } from './contactLists';
import { contactsActions } from './contactsSlice';

/** To open the tab of a contact, always use the functions of this file: they create the draft that the form in the tab needs. */

export const openContact =
  (id: string): AppThunk =>
  (dispatch, getState) => {
    const route = fullRoute('/viewContact/:index', id);
    const parentRoute = selectErrorRoute(getState());
    dispatch(userActions.createNewTab({ route, label: 'Контакты', parentRoute }));
  };

/** Opens the form for a contact. If it is already open, shows that tab with the user's changes. */
export const editContact =
  (id: string): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const contact = selectContact(state, id);
    if (!contact || contactType(id) === AddressBookType.LDAP) return;
    const { name, certificates } = contact;
    const route = fullRoute('/editContact/:index', id);
    // Check for the tab, not for its draft: the draft of a closed tab exists a little longer and may be outdated.
    if (!state.user.userTabs.some((tab) => tab.route === route)) {
      const groupId = groupOfContact(state.contacts, id);
      dispatch(
        contactsActions.changeContactDraft({
          index: id,
          contact,
          certificates: certificates ?? [],
          groupId,
          begunGroupId: groupId,
        }),
      );
    }
    const label = name || 'Редактирование контакта';
    dispatch(userActions.createNewTab({ route, label, parentRoute: selectErrorRoute(state) }));
  };

export interface NewContact {
  /** Initial values of the form. */
  readonly contact?: Partial<LocalContact>;
  readonly certificates?: readonly PkiItem[];
  /** Local address book or group that is chosen at first. */
  readonly groupId?: number;
  /** Tab to show after this one is closed; by default the current one. */
  readonly parentRoute?: string;
}

export const openNewContactTab =
  ({ contact = {}, certificates = [], groupId = 0, parentRoute }: NewContact = {}): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const { type, id } = state.contacts.choosedAdressBook;
    const account = type === AddressBookType.cardDav ? selectWritableAccount(state, id) : undefined;
    const index = String(state.user.newContactIndex);
    dispatch(
      contactsActions.changeContactDraft({
        index,
        contact: splitFullName(contact),
        certificates,
        groupId,
        accountId: account?.id,
        formId: uuidv4(),
      }),
    );
    dispatch(
      userActions.createNewTab({
        route: `/newContact/${index}`,
        label: 'Новый контакт',
        parentRoute: parentRoute ?? selectErrorRoute(state),
      }),
    );
    dispatch(userActions.setNewContactIndex());
  };
