import Link, { type LinkProps } from '@mui/material/Link';
import type { MouseEvent, ReactNode } from 'react';

interface LinkButtonProps {
  readonly children: ReactNode;
  readonly disabled?: boolean;
  readonly onClick: (event: MouseEvent) => void;
  readonly sx?: LinkProps['sx'];
}

/** A button that looks like a link, for minor actions in a form or panel. If space is short, an `EllipsisText` in it is cut. */
export const LinkButton = ({ children, disabled, onClick, sx }: LinkButtonProps) => (
  <Link
    component="button"
    type="button"
    variant="body2"
    disabled={disabled}
    sx={[{ minWidth: 0 }, ...(Array.isArray(sx) ? sx : [sx])]}
    onClick={onClick}
  >
    {children}
  </Link>
);
