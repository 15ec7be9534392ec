import type { LocalContact } from '../../../types/contacts';
import { PRESENT_KEYS } from '../../certificates/lists';
import { selectContact } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import { nameOf } from '../../mail/drafts/recipients';
import type { RootState } from '../../state';

/** Files and letters can be encrypted for nobody else. */
export const canReceive = ({ certificates }: LocalContact): boolean =>
  Boolean(certificates?.length) &&
  certificates!.every(({ publicKeyAlgorithm }) => PRESENT_KEYS.includes(publicKeyAlgorithm ?? ''));

/** A chosen contact as the address book has him now; nothing when he was removed. */
export function selectRecipient(state: RootState, { id }: LocalContact): ContactEntry | undefined {
  const contact = selectContact(state, String(id));
  return contact?.isInTheBasket ? undefined : contact;
}

export const nameOfRecipient = (contact: LocalContact): string =>
  nameOf(contact) || contact.organization || contact.email || 'Без имени';
