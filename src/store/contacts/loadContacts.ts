import { AddressBookType } from '../../constants/addressBooks';
import { isoDay } from '../../shared/contacts/birthday';
import { contactId, contactRowId, contactType } from '../../shared/contacts/contactIds';
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import type { LdapContact, LocalContact } from '../../types/contacts';
import { loadLocalAddressBooks } from '../requests/addressBooks';
import { loadContactGroups, loadGroupsOfContacts } from '../requests/contactGroups';
import {
  loadCardDavContacts,
  loadLdapContactCertificates,
  loadLdapContactEmails,
  loadLdapContactPhones,
  loadLdapContacts,
  loadLdapFolders,
  loadLdapProfiles,
  loadLocalContacts,
  sortPhones,
} from '../requests/contacts';
import { reloadUntilStable } from '../reloadUntilStable';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppDispatch, AppThunk } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';
import { CONTACTS_ROUTE, selectContact } from './contactLists';
import { contactsActions } from './contactsSlice';
import type { ContactEntry, ContactsState } from './contactsState';
import { refreshOpenContactForms } from './contactFormRefresh';

const { local, LDAP, cardDav } = AddressBookType;

export const toEntry = (type: AddressBookType, contact: LocalContact | LdapContact): ContactEntry => {
  // LDAP contacts have the full name in `name`.
  const { surname, name, middleName } = { surname: null, middleName: null, ...contact };
  const names = [surname, name, middleName].filter(Boolean).join(' ');
  // Earlier versions stored no `email` if the first address field of the form was empty.
  const email = contact.email || contact.emailArr?.find(({ value }) => value)?.value;
  return {
    ...contact,
    ...(email && { email }),
    id: contactId(type, contact.id!),
    type,
    adressBookId: String(contact.adressBookId ?? ''),
    isInTheBasket: Boolean(contact.isInTheBasket),
    birthday: isoDay(contact.birthday),
    fullName: showDirectionMarks(names || contact.organization || email || ''),
  };
};

/** Returns a thunk that reloads a part of the state. If that fails, the old data stays and a notice shows the error. */
function reloading<T>(
  replaced: (contacts: ContactsState) => readonly unknown[],
  read: () => Promise<T>,
  save: (found: T, dispatch: AppDispatch) => void,
): () => AppThunk<Promise<void>> {
  const reload = reloadUntilStable(
    ({ contacts }) => replaced(contacts),
    read,
    (found) => (dispatch) => save(found, dispatch),
  );
  return () => withFailureNotice(CONTACTS_ROUTE, reload());
}

const reloadingContacts = (
  type: AddressBookType,
  load: () => Promise<readonly (LocalContact | LdapContact)[]>,
) =>
  reloading(
    // If contacts change while they are being read, `reloadUntilStable` reads them again. LDAP contacts are left out, because
    // `loadDirectoryDetails` changes them whenever the user looks at one.
    ({ contacts }) => (type === LDAP ? [] : [contacts[type]]),
    load,
    (found, dispatch) => {
      const contacts = found.map((contact) => toEntry(type, contact));
      dispatch(contactsActions.saveContacts({ type, contacts }));
      dispatch(refreshOpenContactForms());
    },
  );

export const reloadLdapContacts = reloadingContacts(LDAP, loadLdapContacts);
export const reloadCardDavContacts = reloadingContacts(cardDav, loadCardDavContacts);

/** Reloads the local address books, their groups, and which contacts are in them. */
export const reloadLocalGroups = reloading(
  ({ localAddressBooks, nestedGroups, groupByContact }) => [localAddressBooks, nestedGroups, groupByContact],
  () => Promise.all([loadLocalAddressBooks(), loadContactGroups(), loadGroupsOfContacts()]),
  ([localAddressBooks, groups, members], dispatch) => {
    const nestedGroups = Object.fromEntries(groups.map((group) => [group.id, group]));
    const groupByContact = Object.fromEntries(
      members.map(({ id, groupId }) => [contactId(local, id), groupId]),
    );
    dispatch(contactsActions.saveLocalGroups({ localAddressBooks, nestedGroups, groupByContact }));
  },
);

const reloadLocalSet = reloadingContacts(local, loadLocalContacts);

export const reloadLocalContacts = (): AppThunk<Promise<unknown>> => (dispatch) =>
  Promise.all([dispatch(reloadLocalGroups()), dispatch(reloadLocalSet())]);

export const reloadLdapBooks = reloading(
  ({ ldapAdressBooks, ldapFolders }) => [ldapAdressBooks, ldapFolders],
  () => Promise.all([loadLdapProfiles(), loadLdapFolders()]),
  ([ldapAdressBooks, ldapFolders], dispatch) =>
    dispatch(contactsActions.saveLdapAdressBooks({ ldapAdressBooks, ldapFolders })),
);

export const reloadCardDavAccounts = reloading(
  ({ cardDavAdressBooks }) => [cardDavAdressBooks],
  () => invokeBackend('getCardDavAccounts'),
  (accounts, dispatch) => dispatch(contactsActions.saveCardDavAdressBooks(accounts)),
);

/** Loads all sources at the same time. If one fails, the others are still loaded. */
export const loadAllAddressBooks = (): AppThunk<Promise<void>> => async (dispatch) => {
  dispatch(contactsActions.setContactsLoading(true));
  const loads = [
    reloadLocalContacts,
    reloadLdapBooks,
    reloadLdapContacts,
    reloadCardDavAccounts,
    reloadCardDavContacts,
  ];
  await Promise.all(loads.map((load) => dispatch(load())));
  dispatch(contactsActions.setContactsLoading(false));
};

const certificatesOf = (row: number): ReturnType<typeof loadLdapContactCertificates> =>
  loadLdapContactCertificates(row).catch((errors: unknown) => {
    // `loadLdapContactCertificates` rejects with undefined if the person has no certificates. That is no error.
    if (errors) throw errors;
    return [];
  });

/** Passes the details of an LDAP contact to `save`. Returns true if they include the certificates. */
const readDetails = (id: string, save: (details: Partial<ContactEntry>) => void) =>
  withFailureNotice(CONTACTS_ROUTE, async () => {
    const row = contactRowId(id);
    const reading = certificatesOf(row);
    const [emails, phones, read] = await Promise.all([
      loadLdapContactEmails(row),
      loadLdapContactPhones(row),
      reading.then(
        (certificates) => ({ certificates }),
        () => ({}),
      ),
    ]);
    save({ emailArr: emails.map(({ email }) => ({ value: email })), ...sortPhones(phones), ...read });
    // Throws if the certificates cannot be read, so that the error is shown. The other details are already saved.
    await reading;
    return true;
  });

/**
 * Loads the certificates of LDAP contacts, which the contact lists do not contain, and their present e-mail addresses and phone
 * numbers. Returns the ids of contacts for which that fails.
 */
export const loadDirectoryDetails =
  (ids: readonly string[]): AppThunk<Promise<readonly string[]>> =>
  async (dispatch, getState) => {
    const found: Record<string, Partial<ContactEntry>> = {};
    const changedAt = (id: string) => selectContact(getState(), id)?.modifyTimeStamp;
    const people = ids.filter((id) => contactType(id) === LDAP);
    const asked = people.map((id) => [id, changedAt(id)] as const);
    const areRead = await Promise.all(
      people.map((id) => dispatch(readDetails(id, (details) => (found[id] = details)))),
    );
    // If an entry has changed in the directory since the read began, drop its outdated details.
    for (const [id, time] of asked) if (changedAt(id) !== time) delete found[id];
    if (people.length > 0) dispatch(contactsActions.changeContacts(found));
    return people.filter((_, place) => !areRead[place]);
  };

/**
 * Loads the photo of a contact, which the contact lists do not contain. If there is none, the state stays unchanged, because each
 * change sorts thousands of contacts again.
 */
export const loadContactPhoto = (id: string): AppThunk<Promise<void>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch) => {
    const photo = await invokeBackend('getContactPhoto', id);
    if (photo) dispatch(contactsActions.changeContacts({ [id]: { photo } }));
  });
