import { createSelector } from '@reduxjs/toolkit';
import { authorsOf, parseRecipient, splitAddresses } from '../../../shared/mail/addresses';
import { selectKeptContacts } from '../../../store/contacts/contactLists';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import type { MailMessage } from '../../../types/mailMessage';

/** A person that a row names, from an address book or else from the letter. */
export interface RowPerson {
  readonly name?: string | null;
  readonly surname?: string | null;
  readonly email?: string | null;
  /** The person's entry in the letter, with name and address. */
  readonly entry?: string;
}

interface KnownPerson {
  readonly contact: ContactEntry;
  readonly place: number;
}

/** Contacts by address. If several have the same address, the first one counts. */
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
  const { shown: name, email } = parseRecipient(entry);
  return { name, email, entry };
};

/** A row shows only a few names. Laying out thousands of recipients in each row would take seconds. */
const MOST_NAMED = 100;

/** Returns the recipients in `To`, or else those in `Cc` or `Bcc`. */
function recipientsOf({ To = [], Cc = [], Bcc = [] }: Partial<Addressed>): readonly RowPerson[] {
  const lists = [To, Cc, Bcc].map((list) => splitAddresses(list.slice(0, MOST_NAMED).join(', ')));
  const people = (lists.find(({ length }) => length > 0) ?? []).map(personOf);
  return people.length > 0 ? people : [{ name: 'Получатель не указан' }];
}

type Addressed = Pick<MailMessage, 'From' | 'To' | 'Cc' | 'Bcc'>;

/**
 * Returns the people that a row names, contacts first. `findNamed` finds the right one of several contacts with the same address.
 */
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
