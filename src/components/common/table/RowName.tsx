import type { ReactNode } from 'react';

interface RowNameProps {
  readonly icon: ReactNode;
  /** Ends in "…" if space is short. */
  readonly children: ReactNode;
}

/** The cell with the name of a row: an icon and a text. */
export const RowName = ({ icon, children }: RowNameProps) => (
  <span className="name">
    {icon}
    <span>{children}</span>
  </span>
);
