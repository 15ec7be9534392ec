import Avatar from '@mui/material/Avatar';
import { UserX } from 'lucide-react';
import { contactInitials } from '../../../shared/contacts/contactInitials';
import { isHarmlessPicture } from '../../../shared/files/pictures';
import type { LocalContact } from '../../../types/contacts';

interface ContactAvatarProps {
  readonly contact: Pick<LocalContact, 'name' | 'middleName' | 'surname' | 'photo'>;
  /** In pixels: 40 at the head of a panel, 24 in a chip. */
  readonly size?: number;
  /** The contact was moved to the trash (`isInTheBasket`) or no longer exists. */
  readonly isDeleted?: boolean;
}

/** Photo or initials of the contact that a panel or chip is about. Lists use `ListAvatar`. */
export function ContactAvatar({ contact, size = 40, isDeleted }: ContactAvatarProps) {
  const { name, middleName, surname, photo } = contact;
  // Loading a picture from the web would tell its server when the contact is viewed.
  const isShown = !isDeleted && photo && isHarmlessPicture(photo);
  return (
    <Avatar
      src={isShown ? photo : undefined}
      aria-hidden
      sx={({ look, palette }) => ({
        width: size,
        height: size,
        fontSize: size * 0.375,
        fontWeight: 600,
        ...(isDeleted
          ? { color: look.icon.rest, backgroundColor: look.row.ticked }
          : { color: '#fff', backgroundColor: palette.primary.main }),
      })}
    >
      {isDeleted ? <UserX size={size / 2} /> : contactInitials(name, surname, middleName)}
    </Avatar>
  );
}
