import type { LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import { hasPresentKey } from '../../certificates/lists';
import { selectContact } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import { nameOf } from '../../mail/drafts/recipients';
import type { RootState } from '../../state';

/** He may have others beside them, for other programs. */
export const usableCertificates = ({ certificates }: LocalContact): readonly PkiItem[] =>
  certificates?.filter(hasPresentKey) ?? [];

export const canReceive = (contact: LocalContact): boolean => usableCertificates(contact).length > 0;

/** A chosen contact as the address book has him now; nothing when he was removed. */
export function selectRecipient(state: RootState, { id }: LocalContact): ContactEntry | undefined {
  const contact = selectContact(state, String(id));
  return contact?.isInTheBasket ? undefined : contact;
}

export const nameOfRecipient = (contact: LocalContact): string =>
  nameOf(contact) || contact.organization || contact.email || 'Без имени';
