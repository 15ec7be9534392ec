import { styled } from '@mui/material/styles';
import type { ReactNode } from 'react';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';

const List = styled('dl')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  display: 'grid',
  gap: '8px 0',
  margin: 0,
  '& dt': { color: palette.text.secondary },
  '& dd': { margin: 0, overflowWrap: 'anywhere', userSelect: 'text' },
}));

interface FactsProps {
  readonly rows: readonly (readonly [string, ReactNode])[];
  readonly labelWidth?: number;
}

/** Labels at the left with their values at the right, such as the details of a certificate. */
export const Facts = ({ rows, labelWidth = 180 }: FactsProps) => (
  <List style={{ gridTemplateColumns: `${labelWidth}px minmax(0, 1fr)` }}>
    {/* Labels may repeat, so they cannot be keys. */}
    {rows.map(([label, value], place) => (
      <div key={place} style={{ display: 'contents' }}>
        <dt>{showDirectionMarks(label)}</dt>
        <dd>{typeof value === 'string' ? showDirectionMarks(value) : value}</dd>
      </div>
    ))}
  </List>
);
