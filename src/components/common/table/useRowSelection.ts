import { useEffect, useLayoutEffect, useRef } from 'react';
import type { DataTableProps } from './DataTable';
import { ROW_HEIGHT, type RowReader } from './rows';
import { useCursor } from './useCursor';
import type { useRowsInView } from './useRowsInView';
import { useTicks } from './useTicks';

const NO_TICKS: readonly string[] = [];

/** The selected row, the ticked rows, and the keyboard cursor. */
export function useRowSelection<Row>(
  props: DataTableProps<Row>,
  rows: RowReader<Row>,
  { first, last, wasInView, bringIntoView }: ReturnType<typeof useRowsInView>,
) {
  const { idOf, rowHeight = ROW_HEIGHT, selectedId, onSelect, ticked = NO_TICKS, onTick, isLoading } = props;
  /** Id of the row where a range begins that the user ticks with Shift. */
  const anchorId = useRef<string>(undefined);
  /** The last selected row that this table knows of. If `selectedId` differs, the row was selected outside of the table. */
  const reportedId = useRef(selectedId);

  function report(row: Row): void {
    anchorId.current = idOf(row);
    reportedId.current = idOf(row);
    onSelect!(row);
  }

  const cursor = useCursor({
    ...{ rows, selectedId },
    source: props.rows,
    drawn: [first, last],
    onSelect: onSelect && report,
  });
  const ticks = useTicks({
    ...{ rows, ticked, onTick, anchorId },
    whole: Array.isArray(props.rows) && !isLoading ? props.rows : undefined,
    onTickRange: props.onTickRange,
    onPlace: cursor.put,
  });

  // Scrolls to a row that was selected outside of the table, such as the first one after sorting.
  useEffect(() => {
    if (selectedId === reportedId.current) return;
    reportedId.current = selectedId;
    anchorId.current = selectedId;
    const index = rows.indexOf(selectedId);
    if (index === -1 || props.staysInPlace) return;
    if (rows.isHeading(index - 1)) {
      // The group of the selected row begins with the heading above it. Scrolling to the end of the list first puts this heading
      // at the top, followed by as many of its rows as fit.
      bringIntoView(rows.count - 1);
      bringIntoView(index - 1);
    } else bringIntoView(index);
    // Only a new selection scrolls the list, so nothing else is in this array.
  }, [selectedId]);

  // Higher rows must not push the current one out of view. React also runs this effect when a hidden tab is shown again,
  // so it compares the height with the previous one.
  const heightBefore = useRef(rowHeight);
  useLayoutEffect(() => {
    if (heightBefore.current === rowHeight) return;
    heightBefore.current = rowHeight;
    const index = cursor.place();
    if (wasInView(index)) bringIntoView(index);
    // Only a changed height scrolls the list, so nothing else is in this array.
  }, [rowHeight]);

  return {
    ...cursor,
    ...ticks,
    /** For a list to choose from. Moves the keyboard cursor to the row and calls `onPick`. */
    pick(index: number): void {
      const row = rows.rowAt(index);
      if (row === undefined) return;
      cursor.put(index);
      props.onPick!(row);
    },
    /** Selects a row that a key leads to; with `isRange` ticks all rows up to it. */
    moveTo(index: number, isRange: boolean): void {
      const anchor = (anchorId.current ??= cursor.activeId);
      if (isRange) ticks.tick(index, true, true);
      cursor.select(index);
      if (isRange) anchorId.current = anchor;
      bringIntoView(index);
    },
  };
}

export type RowSelection = ReturnType<typeof useRowSelection>;
