import { createSelector } from '@reduxjs/toolkit';
import { authorsOf, personIn, splitAddresses } from '../../../shared/mail/addresses';
import { selectKeptContacts } from '../../../store/contacts/contactLists';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import type { MailMessage } from '../../../types/mailMessage';

/** Somebody whom a row names: as the letter does, or as an address book knows him. */
export interface RowPerson {
  readonly name?: string | null;
  readonly surname?: string | null;
  readonly email?: string | null;
  /** As the letter has it. */
  readonly entry?: string;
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
  return { name, email, entry };
};

/** A row has room for a few names. Those of thousands of recipients in each would take the browser seconds to lay out. */
const MOST_NAMED = 100;

/** Those to whom it went openly, or else whoever got it. */
function recipientsOf({ To = [], Cc = [], Bcc = [] }: Partial<Addressed>): readonly RowPerson[] {
  const lists = [To, Cc, Bcc].map((list) => splitAddresses(list.slice(0, MOST_NAMED).join(', ')));
  const people = (lists.find(({ length }) => length > 0) ?? []).map(personOf);
  return people.length > 0 ? people : [{ name: 'Получатель не указан' }];
}

type Addressed = Pick<MailMessage, 'From' | 'To' | 'Cc' | 'Bcc'>;

/** Whom a row names, those from the address books first. `findNamed` tells people apart who share an address. */
export function rowPeople(
  letter: Pick<Addressed, 'From'> & Partial<Addressed>,
  showsRecipients: boolean,
  known: KnownPeople,
  findNamed: (entry: string) => ContactEntry | undefined = () => undefined,
): readonly RowPerson[] {
  const people = showsRecipients ? recipientsOf(letter) : authorsOf(letter.From).map(personOf);
  const knownOf = ({ email }: RowPerson) => known.get(email?.toLowerCase() ?? '');
  const places = new Map<ContactEntry, number>();
  for (const person of people) {
    const found = knownOf(person);
    if (found) places.set(findNamed(person.entry ?? '') ?? found.contact, found.place);
  }
  return [
    ...[...places].sort(([, one], [, other]) => one - other).map(([contact]) => contact),
    ...people.filter((person) => !knownOf(person)),
  ];
}

export const personName = ({ name, surname, email }: RowPerson): string =>
  [name, surname].filter(Boolean).join(' ').trim() || (email ?? '');
