import { createSelector } from '@reduxjs/toolkit';
import { AddressBookType } from '../../../constants/addressBooks';
import { getEmail, personIn } from '../../../shared/addresses';
import { foldText } from '../../../shared/foldText';
import type { LocalContact } from '../../../types/contacts';
import { selectKeptContacts } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import type { RootState } from '../../state';

/** All addresses of a contact, the one that it is known by first. */
export const emailsOf = ({ email, emailArr }: ContactEntry): readonly string[] =>
  email ? [...new Set([email, ...(emailArr ?? []).flatMap(({ value }) => value || [])])] : [];

const BOOKS = [AddressBookType.local, AddressBookType.LDAP, AddressBookType.cardDav];

/**
 * Whose card tells more of an address. The user's own ones come first: others can write into the rest. A directory may still have
 * an entry for somebody who has moved, or has given his address to another person: there the newest comes first. Of the user's own cards
 * one with certificates does, as letters to the address alone are to reach somebody.
 */
const byTrust =
  (address: string) =>
  (a: ContactEntry, b: ContactEntry): number => {
    const isMain = ({ email }: ContactEntry): boolean => email?.toLowerCase() === address;
    const isReachable = ({ type, certificates }: ContactEntry): boolean =>
      type === AddressBookType.local && Boolean(certificates?.length);
    const [changedA, changedB] = [a.modifyTimeStamp ?? '', b.modifyTimeStamp ?? ''];
    return (
      BOOKS.indexOf(a.type) - BOOKS.indexOf(b.type) ||
      Number(changedA < changedB) - Number(changedA > changedB) ||
      Number(isMain(b)) - Number(isMain(a)) ||
      Number(isReachable(b)) - Number(isReachable(a))
    );
  };

/** By each of their addresses in small letters. Several address books can have somebody. */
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
    for (const [address, people] of found) if (people.length > 1) people.sort(byTrust(address));
    return found;
  },
);

/** As letters name a person: "Анна Белова". */
export const nameOf = ({ name, middleName, surname }: LocalContact): string =>
  [name, surname || middleName].filter(Boolean).join(' ');

/** Where one has to be told from others of the same name: "Анна Ивановна Белова". */
export const wholeNameOf = ({ name, middleName, surname }: LocalContact): string =>
  [name, middleName, surname].filter(Boolean).join(' ');

const NOBODY: readonly ContactEntry[] = [];

export const selectPeopleAt = (state: RootState, email: string): readonly ContactEntry[] =>
  selectEverybodyByAddress(state).get(email.toLowerCase()) ?? NOBODY;

const wordsOf = (text: string): readonly string[] => foldText(text).match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

const isInitialOf = (initial: string, word: string): boolean =>
  /^\p{L}$/u.test(initial) && word.startsWith(initial);

/** Whether the words are the others in short, in the same order: "б и" is "борис иванович", and not his father "иван борисович". */
function areInShort(words: readonly string[], others: readonly string[]): boolean {
  let place = 0;
  return words.every((word) => {
    const found = others.findIndex(
      (other, at) => at >= place && (isInitialOf(word, other) || isInitialOf(other, word)),
    );
    place = found + 1;
    return found >= 0;
  });
}

/**
 * In how many words two names agree when one of them only says more: a middle name, or a department; one more when they are the same.
 * 0 when they are of two people. "Белова, Анна" is "Анна Белова", and "Белова А. И." may be.
 */
export function likeness(one: string, other: string): number {
  const [few, many] = [wordsOf(one), wordsOf(other)].sort((a, b) => a.length - b.length);
  const short = few!.filter((word) => !many!.includes(word));
  if (short.length === few!.length) return 0;
  if (short.length === 0) return few!.length + Number(few!.length === many!.length);
  const left = many!.filter((word) => !few!.includes(word));
  return areInShort(short, left) ? few!.length : 0;
}

/** From this likeness on, names are of the same person: of one word alone there are too many others. */
export const SAME_PERSON = 2;

/** Who a card is about: a person, or else a firm. */
export const titleOf = (contact: ContactEntry): string => wholeNameOf(contact) || contact.organization || '';

const isCyrillic = (text: string): boolean => /\p{Script=Cyrillic}/u.test(text);

/** Directories may have people in Latin letters. */
export const areInTwoAlphabets = (one: string, other: string): boolean =>
  Boolean(one && other) && isCyrillic(one) !== isCyrillic(other);

/**
 * Whether other names do not speak against that of a person: a former surname, or a first name in short, leaves a word in common. One
 * word alone, such as "Главбух", tells too little, and so do other letters.
 */
export function mayBeSame(name: string, others: string): boolean {
  const words = wordsOf(name);
  const comparable = wordsOf(others).filter((word) => !areInTwoAlphabets(word, name));
  return words.length < 2 || comparable.length === 0 || words.some((word) => comparable.includes(word));
}

/** Whether a name can be of the same person as any other: it is one word alone, such as "Директор", or in another alphabet. */
const isVague = (name: string, other: string): boolean =>
  wordsOf(name).length < 2 || areInTwoAlphabets(name, other);

const isCalled = (contact: ContactEntry, name: string): boolean =>
  likeness(name, titleOf(contact)) >= SAME_PERSON;

/**
 * Whom a name in a letter means of those with its address: the closest of the user's own cards, or where he has none, the first of the
 * others, as anybody can write a closer name into some of them. The address alone means a firm.
 */
function findNamed(people: readonly ContactEntry[], name: string, email: string): ContactEntry | undefined {
  const own = people.filter(({ type }) => type === AddressBookType.local);
  if (name === email) return own.find((contact) => !wholeNameOf(contact) && contact.organization);
  if (own.length === 0) return people.find((contact) => isCalled(contact, name));
  const fits = own.map((contact) => likeness(name, titleOf(contact)));
  const most = Math.max(...fits);
  return most > 0 ? own[fits.indexOf(most)] : undefined;
}

/** What stands in Latin letters for those from "а" to "я"; the two signs are left out. */
const IN_LATIN = 'a b v g d e zh z i y k l m n o p r s t u f kh ts ch sh shch  y  e yu ya'.split(' ');

const inLatin = (word: string): string =>
  word.replace(/[а-я]/g, (letter) => IN_LATIN[letter.charCodeAt(0) - 'а'.charCodeAt(0)]!);

/**
 * Whom a name means that no card bears: "Анна Белова (склад)" and "Anna Belova" are Анна Ивановна Белова rather than whoever comes
 * first at the address. Only the book that is trusted most has a say.
 */
function findClosest(people: readonly ContactEntry[], name: string): ContactEntry {
  const words = wordsOf(name).map(inLatin);
  const inCommon = (contact: ContactEntry): number =>
    wordsOf(titleOf(contact)).filter((word) => words.includes(inLatin(word))).length;
  const trusted = people.filter(({ type }) => type === people[0]!.type);
  return trusted.toSorted((a, b) => inCommon(b) - inCommon(a))[0]!;
}

/** Lists ask for the same people each time that they are drawn. */
function remembering<T>(find: (entry: string) => T): (entry: string) => T {
  const found = new Map<string, T>();
  return (entry) => {
    if (!found.has(entry)) found.set(entry, find(entry));
    return found.get(entry)!;
  };
}

/** Gives whom an entry in a letter names of several with its address. */
export const selectNamedFinder = createSelector([selectEverybodyByAddress], (everybody) =>
  remembering((entry): ContactEntry | undefined => {
    const { name, email } = personIn(entry);
    const people = everybody.get(email.toLowerCase()) ?? NOBODY;
    return people.length > 1 ? findNamed(people, name, email) : undefined;
  }),
);

const selectMeantFinder = createSelector(
  [selectEverybodyByAddress, selectNamedFinder],
  (everybody, findNamedIn) =>
    remembering((entry): readonly ContactEntry[] => {
      const { name, email } = personIn(entry);
      const people = everybody.get(email.toLowerCase()) ?? NOBODY;
      if (people.length < 2) return people;
      const known = findNamedIn(entry) ?? (name === email ? people[0]! : findClosest(people, name));
      // An address alone names nobody, also where it is made of a name.
      const isTold = name === email || isCalled(known, name);
      const named = isTold ? undefined : people.find((contact) => isCalled(contact, name));
      if (!named) return [known];
      const title = titleOf(known);
      // Others can write into a shared book: a vague name there must not hide whom the user knows at the address.
      const isKnown =
        likeness(name, title) > 0 || (named.type === AddressBookType.cardDav && isVague(name, title));
      return isKnown ? [known, named] : [named, known];
    }),
);

/**
 * Whom an entry in a letter means, mostly one. Where only a book of others has the name, the user's own card may be of another person
 * with the address, or call the same one otherwise.
 */
const selectMeantBy = (state: RootState, entry: string): readonly ContactEntry[] =>
  selectMeantFinder(state)(entry);

/** To whom a letter goes that is being written: its name was chosen, or is that of the letter which it answers. */
export const selectAddressee = (state: RootState, entry: string): ContactEntry | undefined =>
  selectMeantBy(state, entry)[0];

/** Whose card the window shows beside a name in a letter: a book that others write into must not hide the user's own card. */
export function selectPersonOf(state: RootState, entry: string): ContactEntry | undefined {
  const [named, known] = selectMeantBy(state, entry);
  return named?.type === AddressBookType.cardDav && known ? known : named;
}

/** Gives entries that mean the same person at the same address the same key. */
export const selectRecipientKeys = createSelector(
  [selectMeantFinder],
  (find) =>
    (entry: string): string =>
      `${find(entry)[0]?.id ?? ''} ${getEmail(entry).toLowerCase()}`,
);

/**
 * What a search looks into for each person of an address: surname first or last, either way somebody is found. Folded anew with each
 * key, the names of a whole company would hold up typing.
 */
export const selectSearchedTexts = createSelector([selectEverybodyByAddress], (everybody) => {
  const folded = new Map<string, readonly string[]>();
  return (email: string): readonly string[] => {
    const known = folded.get(email);
    if (known) return known;
    const texts = (everybody.get(email) ?? NOBODY).map((contact) =>
      foldText([wholeNameOf(contact), nameOf(contact), contact.fullName, email].join(' ')),
    );
    folded.set(email, texts);
    return texts;
  };
});

/** Names that more than one person has. */
const selectSharedNames = createSelector([selectEverybodyByAddress], (everybody): ReadonlySet<string> => {
  const known = new Set<string>();
  const shared = new Set<string>();
  // Several address books can have the same person.
  for (const contact of new Set(Array.from(everybody.values(), ([first]) => first!))) {
    const name = nameOf(contact);
    (known.has(name) ? shared : known).add(name);
  }
  return shared;
});

/** The short name, unless another of the user's own cards has it, too, at this address: father and son may share a mailbox. */
export function selectNameAt(state: RootState, contact: ContactEntry, email: string): string {
  const [name, whole] = [nameOf(contact), wholeNameOf(contact)];
  const isShared = selectPeopleAt(state, email).some(
    (one) => one.type === AddressBookType.local && nameOf(one) === name && wholeNameOf(one) !== whole,
  );
  return isShared ? whole : name;
}

const selectChipName = (state: RootState, contact: ContactEntry, email: string): string =>
  selectSharedNames(state).has(nameOf(contact)) ? wholeNameOf(contact) : selectNameAt(state, contact, email);

/** As a letter being written shows one of its recipients: by his name alone, where he has one. */
export function selectShownAs(state: RootState, entry: string): string {
  const { email, shown } = personIn(entry);
  const known = selectAddressee(state, entry);
  return (known && selectChipName(state, known, email)) || shown;
}
