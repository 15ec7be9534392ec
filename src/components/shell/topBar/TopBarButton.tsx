import Button from '@mui/material/Button';
import { ChevronDown, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { EllipsisText } from '../../common/text/EllipsisText';

interface TopBarButtonProps {
  readonly icon: LucideIcon;
  /** Replaces the icon. */
  readonly picture?: ReactNode;
  /** Name of the current account, address book or profile. */
  readonly label: string;
  readonly onClick: () => void;
}

/** Shows the current choice, and opens the panel where it can be changed. */
export const TopBarButton = ({ icon: Icon, picture, label, onClick }: TopBarButtonProps) => (
  <Button
    variant="text"
    startIcon={picture ?? <Icon size={18} />}
    endIcon={<ChevronDown size={18} />}
    sx={({ look }) => ({
      minWidth: 0,
      // Wide enough for the address of a mail account.
      maxWidth: 300,
      color: 'text.primary',
      '& svg': { color: look.icon.rest },
    })}
    onClick={onClick}
  >
    <EllipsisText>{label}</EllipsisText>
  </Button>
);
