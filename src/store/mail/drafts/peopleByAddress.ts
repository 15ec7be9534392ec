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
 * an entry for somebody who has moved, or has given his address to another person: there the newest comes first.
 */
const byTrust =
  (address: string) =>
  (a: ContactEntry, b: ContactEntry): number => {
    const isMain = ({ email }: ContactEntry): boolean => email?.toLowerCase() === address;
    const [changedA, changedB] = [a.modifyTimeStamp ?? '', b.modifyTimeStamp ?? ''];
    return (
      BOOKS.indexOf(a.type) - BOOKS.indexOf(b.type) ||
      Number(changedA < changedB) - Number(changedA > changedB) ||
      Number(isMain(b)) - Number(isMain(a))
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

export const wordsOf = (text: string): readonly string[] =>
  foldText(text).match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** "Белова, Анна" is "Анна Белова". */
export const keyOf = (name: string): string => [...wordsOf(name)].sort().join(' ');

/** How letters name a contact. One of a firm has no name: its address stands alone. */
const namesOf = (contact: ContactEntry, email: string): readonly string[] => {
  const names = [nameOf(contact), wholeNameOf(contact)].filter(Boolean);
  return names.length > 0 || !contact.organization ? names : [email];
};

/** People of one firm may share a mailbox: gives the user's own cards that have the address, by how letters name them. */
const selectNamedPeople = createSelector([selectEverybodyByAddress], (everybody) => {
  const found = new Map<string, ReadonlyMap<string, ContactEntry>>();
  return (email: string): ReadonlyMap<string, ContactEntry> => {
    const known = found.get(email);
    if (known) return known;
    const named = new Map<string, ContactEntry>();
    const own = (everybody.get(email) ?? NOBODY).filter(({ type }) => type === AddressBookType.local);
    for (const contact of own)
      for (const name of namesOf(contact, email))
        if (!named.has(keyOf(name))) named.set(keyOf(name), contact);
    found.set(email, named);
    return named;
  };
});

/** Letters often say more of a name than a card does: "Белова Анна Ивановна, отдел продаж". */
function findNamed(known: ReadonlyMap<string, ContactEntry>, name: string): ContactEntry | undefined {
  const exact = known.get(keyOf(name));
  if (exact) return exact;
  const said = new Set(wordsOf(name));
  const near = [...new Set(known.values())].filter((contact) => {
    const words = wordsOf(wholeNameOf(contact));
    return words.length > 1 && words.every((word) => said.has(word));
  });
  return near.length === 1 ? near[0] : undefined;
}

/** Gives whom an entry in a letter names of several with its address. */
export const selectNamedFinder = createSelector(
  [selectEverybodyByAddress, selectNamedPeople],
  (everybody, namedAt) =>
    (entry: string): ContactEntry | undefined => {
      const email = getEmail(entry).toLowerCase();
      const isShared = (everybody.get(email) ?? NOBODY).length > 1;
      return isShared ? findNamed(namedAt(email), personIn(entry).name) : undefined;
    },
);

const selectPeopleFinder = createSelector(
  [selectEverybodyByAddress, selectNamedFinder],
  (everybody, findNamedIn) =>
    (entry: string): readonly ContactEntry[] => {
      const people = everybody.get(getEmail(entry).toLowerCase()) ?? NOBODY;
      const named = findNamedIn(entry);
      return named && named !== people[0] ? [named, ...people.filter((one) => one !== named)] : people;
    },
);

/** Everybody with the address of an entry in a letter, first whom it names. */
export const selectPeopleOf = (state: RootState, entry: string): readonly ContactEntry[] =>
  selectPeopleFinder(state)(entry);

/** Whom an entry in a letter means. */
export const selectPersonOf = (state: RootState, entry: string): ContactEntry | undefined =>
  selectPeopleOf(state, entry)[0];

/** Gives entries that mean the same person at the same address the same key. */
export const selectRecipientKeys = createSelector(
  [selectPeopleFinder],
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
  const isShared = selectPeopleOf(state, email).some(
    (one) => one.type === AddressBookType.local && nameOf(one) === name && wholeNameOf(one) !== whole,
  );
  return isShared ? whole : name;
}

/** As a letter being written shows a contact with this address. */
export const selectChipName = (state: RootState, contact: ContactEntry, email: string): string =>
  selectSharedNames(state).has(nameOf(contact)) ? wholeNameOf(contact) : selectNameAt(state, contact, email);
