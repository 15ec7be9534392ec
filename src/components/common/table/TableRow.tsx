import Skeleton from '@mui/material/Skeleton';
import { memo } from 'react';
import { TickBox } from '../../theme/TickBox';
import type { Column } from './column';

interface TableRowProps<Row> {
  readonly id: string;
  readonly index: number;
  /** Nothing while it is being loaded. */
  readonly row?: Row;
  readonly columns: readonly Column<Row>[];
  readonly hasTicks: boolean;
  readonly isTicked: boolean;
  readonly isSelected: boolean;
  /** The keys act on it. */
  readonly isActive: boolean;
}

const classes = (name: string, others: Readonly<Record<string, boolean | undefined>>): string =>
  [name, ...Object.keys(others).filter((other) => others[other])].join(' ');

function Row<Row>({ id, index, row, columns, hasTicks, isTicked, isSelected, isActive }: TableRowProps<Row>) {
  return (
    <div
      role="row"
      id={id}
      data-index={index}
      aria-rowindex={index + 2}
      aria-selected={hasTicks ? isTicked : isSelected}
      aria-current={isSelected || undefined}
      className={classes('row', { ticked: isTicked, selected: isSelected, active: isActive })}
    >
      <div role="gridcell" className="tick">
        {hasTicks && row !== undefined && (
          <span role="checkbox" aria-checked={isTicked} aria-label="Отметить">
            <TickBox state={isTicked ? 'ticked' : 'empty'} />
          </span>
        )}
      </div>
      {columns.map(({ id: column, cell, isNumber, isQuiet }, place) => (
        <div key={column} role="gridcell" className={classes('cell', { number: isNumber, quiet: isQuiet })}>
          {row === undefined ? <Waiting isFirst={place === 0} /> : cell(row)}
        </div>
      ))}
    </div>
  );
}

const Waiting = ({ isFirst }: { readonly isFirst: boolean }) => (
  <span style={{ display: 'flex', alignItems: 'center', gap: 12 }}>
    {isFirst && (
      <Skeleton variant="rectangular" animation={false} width={24} height={24} sx={{ flexShrink: 0 }} />
    )}
    <Skeleton variant="rectangular" animation={false} width="70%" height={12} />
  </span>
);

export const TableRow = memo(Row) as typeof Row;
