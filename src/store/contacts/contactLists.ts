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

/** The contact of an id, of whatever source; also one in the basket. */
export const selectContact = ({ contacts }: RootState, id: string): ContactEntry | undefined =>
  contacts.contacts[contactType(id)][id];

/** The account when it takes contacts from here; it may have been removed, or only give them. */
export const selectWritableAccount = (
  { contacts }: RootState,
  accountId: number | undefined,
): CardDavAccount | undefined =>
  contacts.cardDavAdressBooks.find(
    ({ id, syncOrder }) => id === accountId && syncOrder !== SyncOrder.downLoad,
  );

/** People of a directory cannot be changed here, nor those of an account that is only read. */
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

/** The address book or group itself; the built-in book in the place of one that is not there. */
export const presentGroup = ({ localAddressBooks, nestedGroups }: Groups, group: number): number =>
  nestedGroups[group] || localAddressBooks.some((book) => book.id === group) ? group : 0;

/** Where a local contact lies. */
export const groupOfContact = (groups: Groups, id: string): number =>
  presentGroup(groups, groups.groupByContact[id] ?? 0);

/** The local address book or group on the screen: whatever is new goes there. */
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

/** Everybody who is known, from all address books; those in the basket are left out. */
export const selectKeptContacts = createSelector([select('contacts')], (contacts) =>
  everybody(contacts).filter(({ isInTheBasket }) => !isInTheBasket),
);

/** What the left side of the screen has chosen. A contact in the basket is listed there alone. */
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

/** Everybody in the local address books, for panels in which contacts are chosen. */
export const selectRecipientCandidates = createSelector([select('contacts')], (contacts) =>
  sortList({
    sortBy: 'fullName',
    sortDirection: 'ASC',
    data: Object.values(contacts[local]).filter(({ isInTheBasket }) => !isInTheBasket),
  }),
);

const fieldOf = (sortBy: string): keyof ContactEntry =>
  sortBy === 'name' ? 'fullName' : (sortBy as keyof ContactEntry);

/** Sorted before it is searched: a new search then takes no time. */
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

/** Of many thousands of people the texts are prepared once, not for every letter that is typed. */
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

/** Finds people by their names, whose parts may be typed in any order, and by all their addresses and phones. */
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

/** What the table of contacts shows. */
export const selectSortedContacts = createSelector(
  [selectInOrder, ({ user }: RootState) => user.searchString[CONTACTS_ROUTE]],
  (contacts, text) => {
    const shown = text ? contacts.filter(contactFinder(text)) : contacts;
    return { contacts: shown, ids: shown.map(({ id }) => id) };
  },
);

/** What a button above the list acts on: what is ticked, or else the current row. */
export const selectChosenContacts = createSelector(
  [selectSortedContacts, select('checkedContactsIds'), select('selectedContactId')],
  ({ contacts }, ticked, selected): readonly ContactEntry[] => chosenRows(contacts, ticked, selected),
);
