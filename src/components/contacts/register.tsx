/*
 * Registers contacts with the shell as one Area object, which bundles the store slice, screens,
 * menu entry, panels, dialogs, push handlers and placeholders. Most components are given through
 * lazyPart, by name. Tab titles are either fixed or computed from the state and the key of the
 * tab, with a fixed text to fall back on when a contact has no name. The start thunk restores and
 * loads the address books, and checks the restored one last.
 */
import { BookUser, IdCard, MousePointerClick, Users } from 'lucide-react';
import { resetMissingAddressBook, restoreAddressBook } from '../../store/contacts/addressBooks';
import { CONTACTS_ROUTE, selectContact, selectShownGroup } from '../../store/contacts/contactLists';
import { contactsActions, contactsSlice } from '../../store/contacts/contactsSlice';
import { openNewContactTab } from '../../store/contacts/contactTabs';
import { showDuplicates, stopMerging } from '../../store/contacts/duplicates';
import { loadAllAddressBooks } from '../../store/contacts/loadContacts';
import { handleCardDavSyncResults, handleLdapSyncResults } from '../../store/contacts/syncListeners';
import { loadTableLayout } from '../../store/contacts/tableLayout';
import type { AppThunk } from '../../store/state';
import { selectTabLabel } from '../../store/user/selectors';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';
import { VCardImportDialog } from './books/VCardImportDialog';
import { certificateActions } from './certificateActions';
import { certificateOwners } from './certificateOwners';

/**
 * The table layout is not waited for, so the address books do not depend on it. Restoring and
 * loading run side by side, but the reset must follow both: run earlier, it could judge the
 * restored book before the list of books is there. If either of the two rejects, the reset is
 * skipped and the returned promise rejects.
 */
const start = (): AppThunk<Promise<void>> => async (dispatch) => {
  void dispatch(loadTableLayout());
  await Promise.all([dispatch(restoreAddressBook()), dispatch(loadAllAddressBooks())]);
  dispatch(resetMissingAddressBook());
};

/**
 * Skips missing and empty parts, so no double spaces appear: 'A', null, 'B' gives 'A B'. With no
 * parts left the result is an empty string, which is falsy and lets the callers fall back to a
 * fixed title.
 */
const inOneLine = (...names: readonly (string | null | undefined)[]): string =>
  names.filter(Boolean).join(' ');

/**
 * These two paths are constants because each serves both as the path of a screen and as the
 * argument of selectTabLabel in its title. The two uses have to stay equal.
 */
const EDIT_LDAP = '/editLdapAdressBook/:index';
const EDIT_CARD_DAV = '/editCardDavAdressBook/:index';

/**
 * Creating and editing share a component in each case: ContactEditorScreen for contacts,
 * LdapAddressBookEditor for LDAP books and CardDavBookForm for CardDav books. A change to one of
 * them affects both routes.
 */
const contacts: Area = {
  slices: [contactsSlice],
  screens: [
    {
      path: CONTACTS_ROUTE,
      title: 'Контакты',
      Component: lazyPart('ContactsScreen'),
      isSection: true,
      hasDrawer: true,
      search: {},
    },
    {
      path: '/viewContact/:index',
      // The contact may not be found for this key. The empty object then makes all three names
      // undefined, and the fixed title is used.
      title: (state, key) => {
        const { name, surname, middleName } = selectContact(state, key) ?? {};
        return inOneLine(name, surname, middleName) || 'Просмотр контакта';
      },
      Component: lazyPart('ContactViewScreen'),
    },
    { path: '/newContact/:index', title: 'Новый контакт', Component: lazyPart('ContactEditorScreen') },
    {
      path: '/editContact/:index',
      // Reads the name from the draft of this tab, not from the stored contact, so the title
      // follows what the draft holds. Without a draft the fixed title appears.
      title: ({ contacts: { drafts } }, key) => {
        const { name, middleName, surname } = drafts[key]?.contact ?? {};
        return inOneLine(name, middleName, surname) || 'Редактирование контакта';
      },
      Component: lazyPart('ContactEditorScreen'),
    },
    {
      path: '/addLdapAdressBook/:index',
      title: 'Адресная книга LDAP',
      Component: lazyPart('LdapAddressBookEditor'),
    },
    {
      path: EDIT_LDAP,
      title: (state, key) => `Настройки ${selectTabLabel(state, EDIT_LDAP, key)}`,
      Component: lazyPart('LdapAddressBookEditor'),
    },
    {
      path: '/addCardDavAdressBook/:index',
      title: 'Адресная книга CardDav',
      Component: lazyPart('CardDavBookForm'),
    },
    {
      path: EDIT_CARD_DAV,
      title: (state, key) => `Настройки ${selectTabLabel(state, EDIT_CARD_DAV, key)}`,
      Component: lazyPart('CardDavBookForm'),
    },
    { path: '/searchDuplicates', title: 'Поиск дубликатов', Component: lazyPart('DuplicateContactsScreen') },
  ],
  menu: [{ label: 'Контакты', route: CONTACTS_ROUTE, icon: BookUser, order: 30 }],
  panels: [
    {
      routes: ['contacts', 'viewContact', 'searchDuplicates'],
      order: 30,
      Component: lazyPart('AddressBookSwitcher'),
    },
    { routes: ['settings'], order: 30, Component: lazyPart('BindCertificatePanel') },
  ],
  dialogs: [VCardImportDialog],
  pushes: { autoSyncCardDav: handleCardDavSyncResults, autoSyncLdap: handleLdapSyncResults },
  // Only the tab of duplicates has something to stop when it closes. For other routes the result
  // is undefined, so there is no action to dispatch.
  onTabClosed: ({ route }) => (route === 'searchDuplicates' ? stopMerging() : undefined),
  noticeLinks: [
    {
      phrase: 'со схожими данными.',
      isQuestion: true,
      links: [
        { label: 'Объединить', run: showDuplicates },
        { label: 'Пропустить', run: () => contactsActions.setDuplicatesGroup([]) },
      ],
    },
  ],
  placeholders: {
    contacts: {
      icon: Users,
      text: 'Здесь пока нет контактов',
      action: {
        label: 'Новый контакт',
        route: '/newContact/0',
        // The group is read when the action runs, not when the area is registered, so the new
        // contact goes to the group shown at that moment.
        run: (dispatch, getState) => dispatch(openNewContactTab({ groupId: selectShownGroup(getState()) })),
      },
    },
    contactsBasket: { icon: Users, text: 'Корзина пуста' },
    contactInfo: { icon: MousePointerClick, text: 'Выберите контакт, чтобы увидеть его данные' },
    contactCertificates: { icon: IdCard, text: 'У контакта нет сертификатов', needsProvider: true },
    chooseRecipients: { icon: Users, text: 'В локальных адресных книгах нет контактов с сертификатами' },
    chooseContacts: { icon: Users, text: 'Контакты с сертификатами не найдены' },
    duplicates: { icon: Users, text: 'Контактов с одинаковой почтой нет' },
  },
  service: {
    name: 'Контакты',
    routes: [
      'contacts',
      'newContact',
      'editContact',
      'viewContact',
      'searchDuplicates',
      'addLdapAdressBook',
      'addCardDavAdressBook',
      'editLdapAdressBook',
      'editCardDavAdressBook',
    ],
  },
  certificateOwners,
  certificateActions,
  ContactChoice: lazyPart('EncryptionCertificatePicker'),
  start,
};

export default contacts;
