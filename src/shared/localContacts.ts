import { AddressBookType } from '../constants/addressBooks';
import type { LocalContact, StoredLocalContact } from '../types/contacts';
import { contactId } from './contactIds';

/** The list of a JSON text; undefined for none, and for a text that is damaged. */
export function readStoredList<Item>(text: string | null | undefined): readonly Item[] | undefined {
  try {
    const list: unknown = JSON.parse(text || 'null');
    return Array.isArray(list) ? list : undefined;
  } catch {
    return undefined;
  }
}

/** The contact as the window knows it. A damaged list is left out: saving the contact then leaves it as it is. */
export function toLocalContact(row: StoredLocalContact): LocalContact {
  const { id, isInTheBasket, emailArr, mobileNumber, certificates, ...fields } = row;
  const lists = Object.entries({ emailArr, mobileNumber, certificates })
    .map(([name, text]) => [name, readStoredList(text)] as const)
    .filter(([, list]) => list);
  return {
    ...fields,
    ...Object.fromEntries(lists),
    id: contactId(AddressBookType.local, id),
    isInTheBasket: isInTheBasket === 1,
    type: AddressBookType.local,
  };
}
