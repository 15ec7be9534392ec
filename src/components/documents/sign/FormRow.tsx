/*
 * Lays out a form row as a label of fixed width, content that takes the remaining space, and an
 * optional end that keeps its size. The styles reach the parts through their class names as direct
 * children, so a wrapper or a renamed class would lose them.
 */
import { styled } from '@mui/material/styles';
import type { ReactNode } from 'react';

const LABEL_WIDTH = 112;

/**
 * A minimum height lets the row grow when the content wraps. The label and the end are 1px lower
 * than the row to leave room for the border: a row of 48 gives 47. `minWidth: 0` lets long content
 * shrink instead of pushing the end out.
 */
const Row = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  flexShrink: 0,
  display: 'flex',
  minHeight: look.size.formRow,
  padding: `0 24px 0 ${look.size.textStart}px`,
  borderBottom: `1px solid ${look.line.soft}`,
  backgroundColor: palette.background.paper,
  '& > .label': {
    flexShrink: 0,
    width: LABEL_WIDTH,
    lineHeight: `${look.size.formRow - 1}px`,
    color: palette.text.secondary,
  },
  '& > .content': {
    flex: 1,
    minWidth: 0,
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    padding: '7px 0',
  },
  '& > .end': {
    flexShrink: 0,
    display: 'flex',
    alignItems: 'center',
    gap: 8,
    height: look.size.formRow - 1,
    marginLeft: 16,
  },
}));

interface FormRowProps {
  readonly label: string;
  /** At the right end of the row. */
  readonly end?: ReactNode;
  readonly children: ReactNode;
}

/** Row of the form above the list of files. */
export const FormRow = ({ label, end, children }: FormRowProps) => (
  <Row role="group" aria-label={label}>
    <span className="label">{label}</span>
    <div className="content">{children}</div>
    {end && <div className="end">{end}</div>}
  </Row>
);
