import { styled } from '@mui/material/styles';
import { type ReactNode, useId } from 'react';

const Section = styled('section')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  '& > h2': { ...typography.body2, margin: '6px 0', color: palette.text.secondary },
  '& > .fields': { minWidth: 0, maxWidth: 640 },
  '@container form (min-width: 1100px)': {
    display: 'grid',
    gridTemplateColumns: '180px minmax(0, 1fr)',
    columnGap: 12,
  },
}));

interface FormSectionProps {
  readonly title: string;
  readonly children: ReactNode;
}

/** Part of a form under its name. In a wide container "form" the names stand in a column at the left. */
export function FormSection({ title, children }: FormSectionProps) {
  const id = useId();
  return (
    <Section aria-labelledby={id}>
      <h2 id={id}>{title}</h2>
      <div className="fields">{children}</div>
    </Section>
  );
}
