import Button from '@mui/material/Button';
import { ChevronDown, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { EllipsisText } from '../../common/text/EllipsisText';

interface TopBarButtonProps {
  readonly icon: LucideIcon;
  /** In place of the icon. */
  readonly picture?: ReactNode;
  /** What is chosen: an account, an address book, a profile. */
  readonly label: string;
  readonly onClick: () => void;
}

/** Opens the panel in which something else can be chosen. */
export const TopBarButton = ({ icon: Icon, picture, label, onClick }: TopBarButtonProps) => (
  <Button
    variant="text"
    startIcon={picture ?? <Icon size={18} />}
    endIcon={<ChevronDown size={18} />}
    sx={({ look }) => ({
      minWidth: 0,
      // An address of a mail account has room.
      maxWidth: 300,
      color: 'text.primary',
      '& svg': { color: look.icon.rest },
    })}
    onClick={onClick}
  >
    <EllipsisText>{label}</EllipsisText>
  </Button>
);
