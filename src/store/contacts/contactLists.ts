import { createSelector } from '@reduxjs/toolkit';
import { AddressBookType, SyncOrder } from '../../constants/addressBooks';
import { contactType } from '../../shared/contacts/contactIds';
import { foldText } from '../../shared/text/foldText';
import { sortList } from '../../shared/lists';
import { phoneFinder } from '../../shared/contacts/phoneDigits';
import type { CardDavAccount } from '../../types/contacts';
import { chosenRows } from '../chosenRows';
import type { RootState } from '../state';
import type { SortParams } from '../user/userState';
import type { ContactEntry, ContactsState } from './contactsState';
import { groupsWithin } from './groupTree';

export const CONTACTS_ROUTE = '/contacts';

const BY_NAME: SortParams = { sortBy: 'name', sortDirection: 'ASC' };

const { local, LDAP, cardDav } = AddressBookType;

/** Returns a contact of any source, even if it is deleted (`isInTheBasket`). */
export const selectContact = ({ contacts }: RootState, id: string): ContactEntry | undefined =>
  contacts.contacts[contactType(id)][id];

/** Returns the CardDAV account if contacts can be uploaded to it. Undefined if it is deleted or set to download only. */
export const selectWritableAccount = (
  { contacts }: RootState,
  accountId: number | undefined,
): CardDavAccount | undefined =>
  contacts.cardDavAdressBooks.find(
    ({ id, syncOrder }) => id === accountId && syncOrder !== SyncOrder.downLoad,
  );

/** Whether the contact can be edited. Contacts of LDAP directories and of download-only accounts cannot. */
export const isWritable = (
  { cardDavAdressBooks }: ContactsState,
  { type, adressBookId }: ContactEntry,
): boolean =>
  type === local ||
  (type === cardDav &&
    cardDavAdressBooks.some(
      ({ id, syncOrder }) => id === Number(adressBookId) && syncOrder !== SyncOrder.downLoad,
    ));

export type Groups = Pick<ContactsState, 'localAddressBooks' | 'nestedGroups' | 'groupByContact'>;

/** Returns `group`, or 0 for the built-in address book if the group or address book no longer exists. */
export const existingGroupOrDefault = ({ localAddressBooks, nestedGroups }: Groups, group: number): number =>
  nestedGroups[group] || localAddressBooks.some((book) => book.id === group) ? group : 0;

/** Returns the id of the group or address book that contains a local contact. */
export const groupOfContact = (groups: Groups, id: string): number =>
  existingGroupOrDefault(groups, groups.groupByContact[id] ?? 0);

/**
 * Id of the shown group, or else of the chosen local address book: the default place for new contacts. 0, the built-in book,
 * while a directory or account is chosen.
 */
export const selectShownGroup = ({ contacts: { place, choosedAdressBook } }: RootState): number => {
  if (choosedAdressBook.type !== local) return 0;
  return place.kind === 'group' ? place.id : choosedAdressBook.id;
};

const select =
  <Key extends keyof ContactsState>(key: Key) =>
  ({ contacts }: RootState): ContactsState[Key] =>
    contacts[key];

const everybody = (contacts: ContactsState['contacts']): readonly ContactEntry[] =>
  [LDAP, cardDav, local].flatMap((type) => Object.values(contacts[type]));

/** The contacts of all address books, except deleted ones (`isInTheBasket`). */
export const selectKeptContacts = createSelector([select('contacts')], (contacts) =>
  everybody(contacts).filter(({ isInTheBasket }) => !isInTheBasket),
);

/** The contacts of the place that is chosen in the side bar. Deleted contacts are only in the place `basket`. */
export const selectContactsByCategory = createSelector(
  [
    select('contacts'),
    selectKeptContacts,
    select('place'),
    select('choosedAdressBook'),
    select('localAddressBooks'),
    select('nestedGroups'),
    select('groupByContact'),
  ],
  (contacts, kept, place, book, localAddressBooks, nestedGroups, groupByContact): readonly ContactEntry[] => {
    if (place.kind === 'basket') return everybody(contacts).filter(({ isInTheBasket }) => isInTheBasket);
    if (place.kind === 'all') return kept;
    if (book.type === local) {
      const within = groupsWithin(place.kind === 'group' ? place.id : book.id, nestedGroups);
      const groups = { localAddressBooks, nestedGroups, groupByContact };
      return kept.filter(({ id, type }) => type === local && within.has(groupOfContact(groups, id)));
    }
    const ofBook = kept.filter(
      ({ type, adressBookId }) => type === book.type && Number(adressBookId) === book.id,
    );
    if (place.kind !== 'folder') return ofBook;
    return ofBook.filter(({ parent }) => parent && `${parent}/`.startsWith(`${place.path}/`));
  },
);

/** The local contacts that are not deleted, sorted by name, for panels where the user chooses contacts. */
export const selectRecipientCandidates = createSelector([select('contacts')], (contacts) =>
  sortList({
    sortBy: 'fullName',
    sortDirection: 'ASC',
    data: Object.values(contacts[local]).filter(({ isInTheBasket }) => !isInTheBasket),
  }),
);

const fieldOf = (sortBy: string): keyof ContactEntry =>
  sortBy === 'name' ? 'fullName' : (sortBy as keyof ContactEntry);

/** Sorts all contacts before the search is applied, so that a new search does not sort them again. */
const selectInOrder = createSelector(
  [selectContactsByCategory, ({ user }: RootState) => user.sortParams[CONTACTS_ROUTE]],
  (data, sort: SortParams | undefined) => {
    const { sortBy, sortDirection } = sort ?? BY_NAME;
    if (sortBy === 'number') {
      const numbers = data.map((contact) => ({ contact, number: contact.mobileNumber?.[0]?.value }));
      return sortList({ sortBy: 'number', sortDirection, data: numbers }).map(({ contact }) => contact);
    }
    return sortList({ sortBy: fieldOf(sortBy), sortDirection, data });
  },
);

interface SearchedTexts {
  readonly name: string;
  readonly others: readonly string[];
  readonly phones: readonly string[];
}

/** Cache of normalized texts. Without it, each typed character would normalize the texts of many thousands of contacts again. */
const searchedTexts = new WeakMap<ContactEntry, SearchedTexts>();

function textsOf(contact: ContactEntry): SearchedTexts {
  const known = searchedTexts.get(contact);
  if (known) return known;
  const { fullName, email, emailArr, organization, title } = contact;
  const { number, cityNumber, extension, mobileNumber } = contact;
  const filled = (texts: readonly (string | null | undefined)[]): readonly string[] =>
    texts.flatMap((one) => one || []);
  const texts = {
    name: foldText(fullName),
    others: filled([email, ...(emailArr ?? []).map(({ value }) => value), organization, title]).map(foldText),
    phones: filled([
      number,
      cityNumber && (extension ? `${cityNumber} вн. ${extension}` : cityNumber),
      ...(mobileNumber ?? []).map(({ value }) => value),
    ]),
  };
  searchedTexts.set(contact, texts);
  return texts;
}

/**
 * Returns a filter for contacts. It searches in names, with the words in any order, and in e-mail addresses, phone numbers,
 * organization and job title.
 */
export function contactFinder(text: string): (contact: ContactEntry) => boolean {
  const wanted = foldText(text);
  const words = wanted.split(' ');
  const isPhone = phoneFinder(text);
  return (contact) => {
    const { name, others, phones } = textsOf(contact);
    return (
      words.every((word) => name.includes(word)) ||
      others.some((one) => one.includes(wanted)) ||
      (isPhone !== undefined && phones.some(isPhone))
    );
  };
}

/** The contacts in the table, sorted and filtered by the search text. */
export const selectSortedContacts = createSelector(
  [selectInOrder, ({ user }: RootState) => user.searchString[CONTACTS_ROUTE]],
  (contacts, text) => {
    const shown = text ? contacts.filter(contactFinder(text)) : contacts;
    return { contacts: shown, ids: shown.map(({ id }) => id) };
  },
);

/** The contacts that toolbar buttons act on: the ticked ones, or else the selected one. */
export const selectChosenContacts = createSelector(
  [selectSortedContacts, select('checkedContactsIds'), select('selectedContactId')],
  ({ contacts }, ticked, selected): readonly ContactEntry[] => chosenRows(contacts, ticked, selected),
);
