/*
 * Renders one row: a cell for the expander and the check box, then a cell for each column. While
 * `row` is undefined, grey bars stand in for the contents and the check box is left out. The row
 * attaches no event handlers itself and gets its whole state through props, so `memo` can skip it
 * when none of them changed.
 */
import Skeleton from '@mui/material/Skeleton';
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type CSSProperties, memo } from 'react';
import { TickBox } from '../../theme/TickBox';
import type { Column } from './column';

interface TableRowProps<Row> {
  /**
   * The DOM id, made of the table's id and the index. The table's `aria-activedescendant` refers
   * to it.
   */
  readonly id: string;
  readonly index: number;
  /** Undefined while the row is being loaded. */
  readonly row?: Row;
  readonly columns: readonly Column<Row>[];
  readonly hasTicks: boolean;
  /** Nesting level, in a tree only. */
  readonly level?: number;
  /** Undefined for a row that cannot be opened. */
  readonly isOpen?: boolean;
  readonly isTicked: boolean;
  readonly isSelected: boolean;
  /** Whether the keyboard cursor is on the row. */
  readonly isActive: boolean;
}

/**
 * Appends the names whose value is true: 'row' with `ticked` and `active` true and `selected`
 * false gives "row ticked active".
 */
const classes = (name: string, others: Readonly<Record<string, boolean | undefined>>): string =>
  [name, ...Object.keys(others).filter((other) => others[other])].join(' ');

function Row<Row>(props: TableRowProps<Row>) {
  const { id, index, row, columns, hasTicks, level, isOpen, isTicked, isSelected, isActive } = props;
  // With check boxes, `aria-selected` tells whether the row is ticked, and `aria-current` marks
  // the selected one. `aria-level` starts at 1, so level 0 gives 1. `--level` is left out for
  // level 0, because the style sheet falls back to 0.
  return (
    <div
      role="row"
      id={id}
      data-index={index}
      aria-rowindex={index + 2}
      aria-selected={hasTicks ? isTicked : isSelected}
      aria-current={isSelected || undefined}
      aria-level={level === undefined ? undefined : level + 1}
      aria-expanded={isOpen}
      className={classes('row', { ticked: isTicked, selected: isSelected, active: isActive })}
      style={level ? ({ '--level': level } as CSSProperties) : undefined}
    >
      <div role="gridcell" className="tick">
        {isOpen !== undefined && <Expander isOpen={isOpen} />}
        {hasTicks && row !== undefined && (
          <span role="checkbox" aria-checked={isTicked} aria-label="Отметить">
            <TickBox state={isTicked ? 'ticked' : 'empty'} />
          </span>
        )}
      </div>
      {columns.map(({ id: column, cell, isNumber, isAtEnd, isQuiet }, place) => (
        <div
          key={column}
          role="gridcell"
          className={classes('cell', { number: isNumber, atEnd: isAtEnd, quiet: isQuiet })}
        >
          {row === undefined ? <Waiting isFirst={place === 0} /> : cell(row)}
        </div>
      ))}
    </div>
  );
}

const Expander = ({ isOpen }: { readonly isOpen: boolean }) => {
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <span className="expander" data-tip={isOpen ? 'Скрыть все' : 'Раскрыть все'}>
      <Chevron size={18} aria-hidden />
    </span>
  );
};

const Waiting = ({ isFirst }: { readonly isFirst: boolean }) => (
  <span style={{ display: 'flex', alignItems: 'center', gap: 12 }}>
    {isFirst && (
      <Skeleton variant="rectangular" animation={false} width={24} height={24} sx={{ flexShrink: 0 }} />
    )}
    <Skeleton variant="rectangular" animation={false} width="70%" height={12} />
  </span>
);

/**
 * The cast keeps the type parameter, which `memo` would lose. Props are compared by identity, so a
 * new `columns` array renders each row again.
 */
export const TableRow = memo(Row) as typeof Row;
