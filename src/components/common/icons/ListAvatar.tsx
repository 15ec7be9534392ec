import { contactInitials } from '../../../shared/contacts/contactInitials';
import { getAvatarStyle } from '../../../shared/contacts/getAvatarStyle';
import type { LocalContact } from '../../../types/contacts';

interface ListAvatarProps {
  readonly contact: Pick<LocalContact, 'name' | 'middleName' | 'surname' | 'email'>;
  readonly size?: number;
}

/**
 * Initials of a person, in a colour derived from the e-mail address, or else from the name. Uses no MUI component, so that
 * lists with hundreds of avatars stay fast.
 */
export const ListAvatar = ({ contact, size = 32 }: ListAvatarProps) => {
  const { name, middleName, surname, email } = contact;
  return (
    <span
      aria-hidden
      style={{
        display: 'inline-grid',
        placeItems: 'center',
        flexShrink: 0,
        width: size,
        height: size,
        borderRadius: '50%',
        fontSize: size * 0.375,
        fontWeight: 600,
        letterSpacing: 0,
        ...getAvatarStyle(email?.toLowerCase() || [surname, name, middleName].join(' ')),
      }}
    >
      {contactInitials(name, surname, middleName) || contactInitials(email?.charAt(0)) || '?'}
    </span>
  );
};
