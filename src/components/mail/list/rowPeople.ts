import { createSelector } from '@reduxjs/toolkit';
import { getEmail, personIn, splitAddresses } from '../../../shared/addresses';
import { selectKeptContacts } from '../../../store/contacts/contactLists';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import type { MailMessage } from '../../../types/mailMessage';

/** Somebody whom a row names: as the letter does, or as an address book knows him. */
export interface RowPerson {
  readonly name?: string | null;
  readonly surname?: string | null;
  readonly email?: string | null;
}

interface KnownPerson {
  readonly contact: ContactEntry;
  readonly place: number;
}

/** By address. Of several with the same one the first counts. */
export type KnownPeople = ReadonlyMap<string, KnownPerson>;

export const selectKnownPeople = createSelector([selectKeptContacts], (contacts): KnownPeople => {
  const known = new Map<string, KnownPerson>();
  contacts.forEach((contact, place) => {
    const email = contact.email?.toLowerCase();
    if (email && !known.has(email)) known.set(email, { contact, place });
  });
  return known;
});

const personOf = (entry: string): RowPerson => {
  const { shown: name, email } = personIn(entry);
  return { name, email };
};

/** Those with a name; when nobody has one, the first address speaks for all. */
function recipientsOf(to: readonly string[]): readonly RowPerson[] {
  const entries = splitAddresses(to.join(', '));
  const named = entries.filter((entry) => /"[^"]+"/.test(entry)).map(personOf);
  if (named.length > 0) return named;
  const bracketed = entries.find((entry) => entry.includes('<'));
  const shown = (bracketed ? [bracketed] : entries).map(getEmail);
  return shown.length > 0
    ? shown.map((email) => ({ name: email, email }))
    : [{ name: 'Получатель не указан' }];
}

/** Whom a row names, those from the address books first. */
export function rowPeople(
  { From, To = [] }: Pick<MailMessage, 'From' | 'To'>,
  showsRecipients: boolean,
  known: KnownPeople,
): readonly RowPerson[] {
  const people = showsRecipients ? recipientsOf(To) : [personOf(From ?? '')];
  const knownOf = ({ email }: RowPerson) => known.get(email?.toLowerCase() ?? '');
  const found = new Set(people.flatMap((person) => knownOf(person) ?? []));
  return [
    ...[...found].sort((one, other) => one.place - other.place).map(({ contact }) => contact),
    ...people.filter((person) => !knownOf(person)),
  ];
}

export const personName = ({ name, surname, email }: RowPerson): string =>
  [name, surname].filter(Boolean).join(' ').trim() || (email ?? '');
