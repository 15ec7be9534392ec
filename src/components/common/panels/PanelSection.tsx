import { styled } from '@mui/material/styles';
import { type ReactNode, useId } from 'react';

const Section = styled('section')(({ theme: { typography } }) => ({
  '& + &': { marginTop: 24 },
  '& > h3': { ...typography.overline, margin: '0 0 8px' },
}));

interface PanelSectionProps {
  readonly title: string;
  readonly children: ReactNode;
}

/** Part of a panel under a heading in small capitals, mostly with `Facts`. */
export function PanelSection({ title, children }: PanelSectionProps) {
  const id = useId();
  return (
    <Section aria-labelledby={id}>
      <h3 id={id}>{title}</h3>
      {children}
    </Section>
  );
}
