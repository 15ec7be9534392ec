import { styled } from '@mui/material/styles';
import type { ReactNode } from 'react';

const Line = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  alignItems: 'center',
  flexShrink: 0,
  gap: 16,
  minHeight: 48,
  padding: '6px 24px 6px 60px',
  borderBottom: `1px solid ${look.line.soft}`,
  backgroundColor: look.surface.paper,
  // If the content has several lines, the label and the buttons are beside the first one.
  '& > .label, & > .end': { alignSelf: 'flex-start', lineHeight: '36px' },
  '& > .label': { flex: '0 0 96px', color: palette.text.secondary },
  '& > .end': { display: 'flex', alignItems: 'center', gap: 8, flexShrink: 0, height: 36 },
  '& .MuiInputBase-root': { ...typography.body2 },
}));

interface ComposerLineProps {
  readonly label: string;
  readonly children: ReactNode;
  readonly end?: ReactNode;
}

/** A line above the text of the letter, such as the subject. */
export const ComposerLine = ({ label, children, end }: ComposerLineProps) => (
  <Line>
    <span className="label">{label}</span>
    {children}
    {end && <span className="end">{end}</span>}
  </Line>
);
