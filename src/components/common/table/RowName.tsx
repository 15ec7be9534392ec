import type { ReactNode } from 'react';

interface RowNameProps {
  readonly icon: ReactNode;
  /** Ends in "…" where it has no room. */
  readonly children: ReactNode;
}

/** The cell that names a row: a picture and a text. */
export const RowName = ({ icon, children }: RowNameProps) => (
  <span className="name">
    {icon}
    <span>{children}</span>
  </span>
);
