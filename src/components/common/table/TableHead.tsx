/*
 * Draws the heading row and turns clicks, drags and keys on it into calls of `onSort` and
 * `setWidths`. The current widths and sort order come from the props, not from state in here.
 * Dragging and the keyboard share `resize`, which passes the cell widths seen on the screen to
 * `resizeColumn` and merges the result into the stored widths.
 */
import { ArrowDown, ArrowUp } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from 'react';
import type { ColumnWidths, SortParams } from '../../../store/user/userState';
import { type Column, resizeColumn } from './column';

const KEY_STEP = 16;

interface TableHeadProps<Row> {
  readonly columns: readonly Column<Row>[];
  readonly widths: ColumnWidths;
  readonly setWidths: (widths: ColumnWidths) => void;
  readonly sort?: SortParams;
  /** If left out, the headings are plain text. */
  readonly onSort?: (sort: SortParams) => void;
  /** The check box that ticks the whole list. */
  readonly tickAll?: ReactNode;
}

const NAMES = { ASC: 'ascending', DESC: 'descending' } as const;

/** The column headings. A click sorts, dragging the right edge resizes the column, and a double click there resets all widths. */
export function TableHead<Row>({ columns, widths, setWidths, sort, onSort, tickAll }: TableHeadProps<Row>) {
  const row = useRef<HTMLDivElement>(null);
  // Skips the first cell, which holds the check box, so that the indexes match those of `columns`.
  const seenWidths = (): number[] =>
    [...row.current!.children].slice(1).map((cell) => cell.getBoundingClientRect().width);

  // `change` is relative to `seen`. A drag passes the widths from its start: a column of 200 px
  // dragged by 30 and then 50 px in total becomes 230 and then 250. Measuring anew at each move
  // would make it 280.
  function resize(index: number, change: number, seen = seenWidths()): void {
    setWidths({ ...widths, ...resizeColumn(columns, seen, index, seen[index]! + change) });
  }

  function drag(index: number, event: PointerEvent<HTMLElement>): void {
    if (event.button !== 0) return;
    event.preventDefault();
    const [grip, start, seen] = [event.currentTarget, event.clientX, seenWidths()];
    // With the capture, moves still reach the grip when the pointer leaves its narrow strip.
    // Losing the capture, also by releasing the button, ends the drag.
    grip.setPointerCapture(event.pointerId);
    grip.onpointermove = ({ clientX }) => resize(index, clientX - start, seen);
    grip.onlostpointercapture = () => (grip.onpointermove = null);
  }

  function sortBy(id: string): void {
    // Only a column that is already sorted in ascending order turns to descending. Any other click
    // sorts ascending.
    const isTurned = sort?.sortBy === id && sort.sortDirection === 'ASC';
    onSort!({ sortBy: id, sortDirection: isTurned ? 'DESC' : 'ASC' });
  }

  function resizeByKey(index: number, event: KeyboardEvent): void {
    const isLast = index === columns.length - 1;
    // Alt with an arrow key resizes. The last column is left out, as it has no grip either and
    // fills the remaining space.
    if (isLast || !event.altKey || !/^Arrow(Left|Right)$/.test(event.key)) return;
    event.preventDefault();
    resize(index, event.key === 'ArrowRight' ? KEY_STEP : -KEY_STEP);
  }

  return (
    <div role="row" aria-rowindex={1} className="head" ref={row}>
      <div role={tickAll ? 'columnheader' : 'presentation'} className="tick">
        {tickAll}
      </div>
      {columns.map(({ id, title, isNumber, isAtEnd }, index) => {
        const direction = sort?.sortBy === id ? sort.sortDirection : undefined;
        const Arrow = direction === 'ASC' ? ArrowUp : ArrowDown;
        return (
          <div
            key={id}
            role="columnheader"
            aria-sort={direction && NAMES[direction]}
            className={isNumber ? 'number' : isAtEnd ? 'atEnd' : undefined}
          >
            {title && !onSort && <span className="title">{title}</span>}
            {title && onSort && (
              <button
                type="button"
                className={direction && 'sorted'}
                onClick={() => sortBy(id)}
                onKeyDown={(event) => resizeByKey(index, event)}
              >
                <span>{title}</span>
                {direction && <Arrow size={12} strokeWidth={2} aria-hidden />}
              </button>
            )}
            {index < columns.length - 1 && (
              <span
                className="grip"
                onPointerDown={(event) => drag(index, event)}
                onDoubleClick={() => setWidths({})}
              />
            )}
          </div>
        );
      })}
    </div>
  );
}
