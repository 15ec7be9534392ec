/*
 * Builds the head of a contact's panel from flat props: `deleted`, `back` and `children` are split
 * off, and the remaining fields go to the avatar as one object. Empty name parts are dropped
 * before joining, so a missing middle name leaves no double space.
 */
import type { ReactNode } from 'react';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import type { LocalContact } from '../../../types/contacts';
import { ContactAvatar } from './ContactAvatar';
import { PanelHead } from '../panels/PanelHead';

interface ContactAvatarHeaderProps extends Pick<LocalContact, 'name' | 'middleName' | 'surname' | 'photo'> {
  readonly deleted?: boolean;
  readonly back?: () => void;
  /** Icon buttons. */
  readonly children?: ReactNode;
}

/** The first line of a contact's panel. */
export const ContactAvatarHeader = ({ deleted, back, children, ...contact }: ContactAvatarHeaderProps) => (
  <PanelHead
    title={showDirectionMarks([contact.name, contact.middleName, contact.surname].filter(Boolean).join(' '))}
    picture={<ContactAvatar contact={contact} isDeleted={deleted} />}
    back={back}
  >
    {children}
  </PanelHead>
);
