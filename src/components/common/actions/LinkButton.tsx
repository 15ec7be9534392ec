import Link, { type LinkProps } from '@mui/material/Link';
import type { MouseEvent, ReactNode } from 'react';

interface LinkButtonProps {
  readonly children: ReactNode;
  readonly disabled?: boolean;
  readonly onClick: (event: MouseEvent) => void;
  readonly sx?: LinkProps['sx'];
}

/** A small step inside a form or panel. What does not fit is cut. */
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
