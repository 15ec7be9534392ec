/*
 * Builds the head of a contact's panel from picture and name; missing parts of the name are
 * filtered out first, so they leave no double blanks in the title.
 */
import type { LocalContact } from '../../types/contacts';
import { ContactAvatar } from './ContactAvatar';
import { PanelHead } from './PanelHead';

interface ContactAvatarHeaderProps extends Pick<LocalContact, 'name' | 'middleName' | 'surname' | 'photo'> {
  readonly deleted?: boolean;
}

/** The first line of a contact's panel. */
export const ContactAvatarHeader = ({ deleted, ...contact }: ContactAvatarHeaderProps) => (
  <PanelHead
    title={[contact.name, contact.middleName, contact.surname].filter(Boolean).join(' ')}
    picture={<ContactAvatar contact={contact} isDeleted={deleted} />}
  />
);
