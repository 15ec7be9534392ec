import Typography from '@mui/material/Typography';
import { type ReactNode, useId } from 'react';
import { InfoHint } from './InfoHint';

/** A group of settings with a title. */
export function SettingWrapper({
  title,
  hint,
  children,
}: {
  readonly title: string;
  /** Explains the group, in the tooltip of a question mark. */
  readonly hint?: string;
  readonly children: ReactNode;
}) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} style={{ display: 'flex', flexDirection: 'column', gap: 12 }}>
      <div style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
        <Typography id={titleId} component="h2" variant="body1" sx={{ fontWeight: 500 }}>
          {title}
        </Typography>
        {hint && <InfoHint about text={hint} />}
      </div>
      {children}
    </section>
  );
}
