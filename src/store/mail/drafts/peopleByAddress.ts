import { createSelector } from '@reduxjs/toolkit';
import { AddressBookType } from '../../../constants/addressBooks';
import { getEmail, parseRecipient, personWithAddress } from '../../../shared/mail/addresses';
import { foldText } from '../../../shared/text/foldText';
import type { LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import { selectKeptContacts } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import type { RootState } from '../../state';
import { selectAccountByAddress } from '../accounts/mailAccountsSlice';

/**
 * All addresses of a contact, its main one first. If `email` is empty, there are none, because `toEntry` fills it from
 * `emailArr`.
 */
export const emailsOf = ({ email, emailArr }: ContactEntry): readonly string[] =>
  email ? [...new Set([email, ...(emailArr ?? []).flatMap(({ value }) => value || [])])] : [];

/** The most trusted first: other people can write into directories and shared address books. */
const BOOKS = [AddressBookType.local, AddressBookType.LDAP, AddressBookType.cardDav];

/** The contacts of each address in lower case, from the most trusted address book to the least. */
export const selectEverybodyByAddress = createSelector(
  [selectKeptContacts],
  (contacts): ReadonlyMap<string, readonly ContactEntry[]> => {
    const found = new Map<string, ContactEntry[]>();
    for (const contact of contacts)
      for (const key of new Set(emailsOf(contact).map((email) => email.toLowerCase()))) {
        const known = found.get(key);
        if (known) known.push(contact);
        else found.set(key, [contact]);
      }
    for (const people of found.values())
      if (people.length > 1) people.sort((a, b) => BOOKS.indexOf(a.type) - BOOKS.indexOf(b.type));
    return found;
  },
);

/** The name as letters show it: "Анна Белова". */
export const nameOf = ({ name, middleName, surname }: LocalContact): string =>
  [name, surname || middleName].filter(Boolean).join(' ');

/** With the middle name, which tells namesakes apart: "Анна Ивановна Белова". */
export const wholeNameOf = ({ name, middleName, surname }: LocalContact): string =>
  [name, middleName, surname].filter(Boolean).join(' ');

/** Returns an empty string if `name` is an e-mail address, which does not tell who the person is. */
export const withoutAddress = (name: string): string => (name.includes('@') ? '' : name);

/** The name of the person, or else of the organization. */
export const titleOf = (contact: ContactEntry): string =>
  withoutAddress(wholeNameOf(contact)) || contact.organization || '';

const NOBODY: readonly ContactEntry[] = [];

export const selectPeopleAt = (state: RootState, email: string): readonly ContactEntry[] =>
  selectEverybodyByAddress(state).get(email.toLowerCase()) ?? NOBODY;

/** The words of a name, each once, normalized by `foldText`. */
export type NameWords = readonly string[];

export const wordsOf = (name: string): NameWords => [
  ...new Set(foldText(name).match(/[\p{L}\p{M}\p{N}]+/gu) ?? []),
];

const saysAll = (name: NameWords, shorter: NameWords): boolean =>
  shorter.length > 0 && shorter.every((word) => name.includes(word));

/** Whether two names have the same words, in whatever order. */
export const isEqualName = (one: NameWords, other: NameWords): boolean =>
  saysAll(one, other) && saysAll(other, one);

/** Whether two names are equal, or one only says more: "Анна Белова" and "Белова Анна Викторовна". */
export const isSameName = (one: NameWords, other: NameWords): boolean =>
  saysAll(one, other) || saysAll(other, one);

/** Returns the name with more words: "Белова Анна Викторовна" instead of "Анна Белова". */
export const fullerName = (one: NameWords, other: NameWords): NameWords =>
  one.length < other.length ? other : one;

/**
 * Whether two names mean the same person. `among` are the names of all people in question: "Иван" is not "Иван Петров" if there
 * is also an "Иван Сидоров".
 */
export function isSamePerson(one: NameWords, other: NameWords, among: readonly NameWords[]): boolean {
  if (!isSameName(one, other)) return false;
  const fuller = fullerName(one, other);
  const shorter = fuller === one ? other : one;
  return among.every((name) => !saysAll(name, shorter) || isSameName(name, fuller));
}

/**
 * The names in a certificate: that of its subject, and the surname with the given names. The certificate of an organization
 * often names a person as well.
 */
export const namesInCertificate = ({
  subjectFriendlyName = '',
  subjectName = '',
}: PkiItem): readonly NameWords[] =>
  [
    subjectFriendlyName,
    Array.from(subjectName.matchAll(/^(?:SN|G)=(.+)$/gm), ([, part]) => part!).join(' '),
  ].map(wordsOf);

/**
 * The part of a name that the composer shows: 40 characters. Words after it do not count, because the user would not see that
 * they name another person.
 */
const IN_VIEW = /^.{0,40}(?![\p{L}\p{M}\p{N}])/su;

export const titleInView = (contact: ContactEntry): NameWords =>
  wordsOf(IN_VIEW.exec(titleOf(contact))?.[0] ?? '');

const fullNames = new WeakMap<ContactEntry, NameWords>();

/** All that is known of a contact's name: "Анна Ивановна" with a certificate of "Белова Анна" is "Анна Ивановна Белова". */
export function fullNameOf(contact: ContactEntry): NameWords {
  const known = fullNames.get(contact);
  if (known) return known;
  const title = titleInView(contact);
  const owners = (contact.certificates ?? []).flatMap(namesInCertificate);
  const akin = owners.filter((owner) => owner.some((word) => title.includes(word)));
  const words = [...new Set([title, ...akin].flat())];
  fullNames.set(contact, words);
  return words;
}

const fullestFirst = (contacts: readonly ContactEntry[]): readonly ContactEntry[] =>
  contacts.toSorted((a, b) => fullNameOf(b).length - fullNameOf(a).length);

/** Returns one contact for each person. */
export function eachPerson(contacts: readonly ContactEntry[]): readonly ContactEntry[] {
  const names = contacts.map(fullNameOf);
  const each: ContactEntry[] = [];
  for (const contact of fullestFirst(contacts))
    if (!each.some((one) => isSamePerson(fullNameOf(one), fullNameOf(contact), names))) each.push(contact);
  return each;
}

/** The person that a recipient of a letter refers to. */
export interface Addressee {
  /** The contact in the most trusted address book that knows the person. */
  readonly contact?: ContactEntry;
  /** Contacts of several people, if it is unclear which of them is meant. */
  readonly candidates?: readonly ContactEntry[];
}

/**
 * Finds the contact by the name in the letter. An address alone means the only person who has it in the most trusted address
 * book.
 */
function findAddressee(people: readonly ContactEntry[], entry: string): Addressee {
  const name = wordsOf(withoutAddress(parseRecipient(entry).name));
  const known = people.filter(titleOf);
  const named = known.filter((contact) => isSameName(fullNameOf(contact), name));
  const possible = named.length > 0 ? named : known;
  const inBook = (contacts: readonly ContactEntry[]) =>
    contacts.filter(({ type }) => type === possible[0]?.type);
  const inSameBook = inBook(known).map(fullNameOf);
  const [equal, another] = eachPerson(inBook(named).filter((one) => isEqualName(titleInView(one), name)));
  const contact =
    inBook(named).find((one) => isSamePerson(fullNameOf(one), name, inSameBook)) ??
    (another ? undefined : equal);
  if (contact) return { contact };
  const candidates = inBook(possible);
  const [fullest] = fullestFirst(candidates);
  const names = candidates.map(fullNameOf);
  if (fullest && !names.every((one) => isSamePerson(one, fullNameOf(fullest), names))) return { candidates };
  return name.length > 0 ? {} : { contact: fullest ?? people[0] };
}

const selectAddresseeFinder = createSelector([selectEverybodyByAddress], (everybody) => {
  // Cached, because lists ask for the same people on each rendering.
  const found = new Map<string, Addressee>();
  return (entry: string): Addressee => {
    const addressee =
      found.get(entry) ?? findAddressee(everybody.get(getEmail(entry).toLowerCase()) ?? NOBODY, entry);
    found.set(entry, addressee);
    return addressee;
  };
});

export const selectAddressee = (state: RootState, entry: string): Addressee =>
  selectAddresseeFinder(state)(entry);

/** Returns the function that finds the contact of a recipient in a letter. */
export const selectNamedFinder = createSelector(
  [selectAddresseeFinder],
  (find) =>
    (entry: string): ContactEntry | undefined =>
      find(entry).contact,
);

/**
 * The contact shown beside a name in a received letter. If no name fits, it is the most trusted contact with the address, because
 * people write their names in different ways.
 */
export const selectPersonOf = (state: RootState, entry: string): ContactEntry | undefined =>
  selectAddressee(state, entry).contact ?? selectPeopleAt(state, getEmail(entry))[0];

/** Returns a function that maps recipients to keys: the same person at the same address has the same key. */
export const selectRecipientKeys = createSelector(
  [selectAddresseeFinder],
  (find) =>
    (entry: string): string =>
      `${find(entry).contact?.id ?? ''} ${getEmail(entry).toLowerCase()}`,
);

/**
 * Returns a function that maps an address to the texts that a search compares, one for each person who has this address. The
 * texts are cached, because normalizing the names of a whole company would delay typing.
 */
export const selectSearchedTexts = createSelector([selectEverybodyByAddress], (everybody) => {
  const folded = new Map<string, readonly string[]>();
  return (email: string): readonly string[] => {
    const known = folded.get(email);
    if (known) return known;
    const texts = (everybody.get(email) ?? NOBODY).map((contact) =>
      // With the surname first and last, as either may be typed.
      foldText([wholeNameOf(contact), nameOf(contact), contact.fullName, email].join(' ')),
    );
    folded.set(email, texts);
    return texts;
  };
});

/** Short names that people with different addresses share. */
const selectSharedNames = createSelector([selectEverybodyByAddress], (everybody): ReadonlySet<string> => {
  const known = new Set<string>();
  const shared = new Set<string>();
  // Take only one contact for each address, or else a person who is in several address books would seem to share their name with
  // others.
  for (const contact of new Set(Array.from(everybody.values(), ([first]) => first!))) {
    const name = nameOf(contact);
    (known.has(name) ? shared : known).add(name);
  }
  return shared;
});

/** The short name, unless it could mean another person with the same address: father and son may share a mailbox. */
export function selectNameAt(state: RootState, contact: ContactEntry, email: string): string {
  const [name, whole] = [nameOf(contact), wholeNameOf(contact)];
  const meant = selectAddressee(state, personWithAddress(name, email)).contact;
  return meant && isSameName(fullNameOf(meant), wordsOf(whole)) ? name : whole;
}

/** The words of a name in a fixed order, because people write the surname first or last. */
const keyOfName = (name: string): string => wordsOf(name).toSorted().join(' ');

/** The name of a contact with and without the middle name, as `keyOfName` returns them. */
const nameKeysOf = (contact: ContactEntry): readonly string[] =>
  Array.from(new Set([nameOf(contact), titleOf(contact)]), keyOfName);

const selectNameKeys = createSelector(
  [selectKeptContacts],
  (contacts): ReadonlySet<string> => new Set(contacts.flatMap(nameKeysOf)),
);

/**
 * Whether a person in a letter may be shown by name, without the address. A contact must have the address, and the name must
 * belong to that contact or to no contact at all.
 */
export function selectIsNameEnough(state: RootState, entry: string): boolean {
  const people = selectPeopleAt(state, getEmail(entry));
  if (people.length === 0) return false;
  const key = keyOfName(parseRecipient(entry).name);
  return people.some((contact) => nameKeysOf(contact).includes(key)) || !selectNameKeys(state).has(key);
}

/** The name of a recipient: that of their contact or, if no contact is found, the one in the letter. */
export function selectRecipientName(state: RootState, entry: string): string {
  const { email, shown } = parseRecipient(entry);
  const { contact } = selectAddressee(state, entry);
  if (!contact) return shown;
  const isShared = selectSharedNames(state).has(nameOf(contact));
  return (isShared ? wholeNameOf(contact) : selectNameAt(state, contact, email)) || shown;
}

/**
 * Returns how the composer shows a recipient: by name or, if the name does not tell whose address it is, with the address first,
 * because long texts are cut off at the end.
 */
export function selectShownAs(state: RootState, entry: string): string {
  const { email, withAddress } = parseRecipient(entry);
  const isNameEnough =
    selectAddressee(state, entry).contact !== undefined ||
    selectIsNameEnough(state, entry) ||
    selectAccountByAddress(state, email) !== undefined;
  return isNameEnough ? selectRecipientName(state, entry) : withAddress;
}
