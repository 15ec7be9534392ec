/*
 * Stacks a heading and its settings in a column and names the section after that heading.
 */
import Typography from '@mui/material/Typography';
import { type ReactNode, useId } from 'react';

/** A group of settings under its title. */
export function SettingWrapper({
  title,
  children,
}: {
  readonly title: string;
  readonly children: ReactNode;
}) {
  // Unique per instance, so several groups on one page each refer to their own heading.
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} style={{ display: 'flex', flexDirection: 'column', gap: 12 }}>
      <Typography id={titleId} component="h2" variant="body1" sx={{ fontWeight: 500 }}>
        {title}
      </Typography>
      {children}
    </section>
  );
}
