import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { RowReader } from './rows';

export interface RowPlace {
  /** -1 for a row that is no longer loaded. */
  readonly index: number;
  /** Undefined while the row is being loaded. */
  readonly id?: string;
}

/**
 * Position of the keyboard cursor. `besideId` is the row that was selected when the cursor was moved. Once another row is
 * selected, this position is no longer valid.
 */
interface Cursor extends RowPlace {
  readonly besideId?: string;
  /** The arrow key that leads from a removed row to this one; undefined if the cursor was not moved by a removal. */
  readonly keyFromGap?: 'ArrowDown' | 'ArrowUp';
}

interface LastSeen {
  readonly at: number;
  /** Undefined if the row was being loaded. */
  readonly id?: string;
  readonly before?: string;
  readonly next?: string;
}

interface CursorProps<Row> {
  readonly rows: RowReader<Row>;
  /** A new object means that rows were added or removed. */
  readonly source: unknown;
  /** Indexes of the first and the last rendered row. */
  readonly drawn: readonly [number, number];
  readonly selectedId?: string;
  readonly onSelect?: (row: Row) => void;
}

/** The keyboard cursor. It is on the selected row, unless the user has moved it to a row without selecting that. */
export function useCursor<Row>({ rows, source, drawn, selectedId, onSelect }: CursorProps<Row>) {
  const { rowAt, idAt, indexOf } = rows;
  const [cursor, setCursor] = useState<Cursor>();
  const isValid = cursor !== undefined && cursor.besideId === selectedId;
  const activeId = isValid ? cursor.id : selectedId;
  /** Position and neighbours of the active row when it was last rendered. If it is deleted, the cursor continues from here. */
  const lastSeen = useRef<LastSeen>({ at: -1 });

  const put = (index: number): void => setCursor({ index, id: idAt(index), besideId: selectedId });

  // The user has moved the cursor to a row that was not loaded yet. The row is selected when it arrives.
  const awaited = isValid && cursor.id === undefined ? rowAt(cursor.index) : undefined;
  const hasCome = awaited !== undefined;
  const select = useEffectEvent(() => onSelect?.(awaited!));
  useEffect(() => {
    if (hasCome) select();
  }, [hasCome]);

  const isActive = (index: number): boolean =>
    activeId === undefined ? isValid && cursor.index === index : idAt(index) === activeId;
  let active: number | undefined;
  for (let index = drawn[0]; index <= drawn[1] && active === undefined; index++)
    if (isActive(index)) active = index;
  useLayoutEffect(() => {
    if (active === undefined) return;
    lastSeen.current = { at: active, id: activeId, before: idAt(active - 1), next: idAt(active + 1) };
  });
  // After the active row is deleted, moves the cursor to the row in its place. That row is not selected, so no button acts on it.
  const standIn = useEffectEvent(() => {
    const { at, before, next } = lastSeen.current;
    if (at === -1 || indexOf(activeId) !== -1 || isValid) return;
    const hasMovedUp = next !== undefined && idAt(at) === next;
    const wasLast = before !== undefined && idAt(at - 1) === before;
    if (!hasMovedUp && !wasLast) return;
    const index = Math.min(at, rows.count - 1);
    const keyFromGap = index === at ? 'ArrowDown' : 'ArrowUp';
    setCursor({ index, id: idAt(index), besideId: selectedId, keyFromGap });
  });
  useLayoutEffect(() => standIn(), [source, selectedId]);

  return {
    activeId,
    /** Index of the active row, if it is among the rendered rows. */
    active,
    /** This key selects the row of the cursor itself, or else it would skip the row beside a removed one. */
    keyFromGap: isValid ? cursor.keyFromGap : undefined,
    put,
    select(index: number): void {
      const row = rowAt(index);
      const id = idAt(index);
      setCursor({ index, id, besideId: onSelect && row !== undefined ? id : selectedId });
      if (row !== undefined) onSelect?.(row);
    },
    /** Index of the cursor, kept if its row is removed. */
    place(): number {
      if (isValid && idAt(cursor.index) === cursor.id) return cursor.index;
      const index = indexOf(activeId);
      if (index !== -1 || !isValid) return index;
      // Rows may have been added above since the cursor was moved, so the index where its row was last seen is more accurate.
      return activeId !== undefined && lastSeen.current.id === activeId ? lastSeen.current.at : cursor.index;
    },
    /** Where the arrow keys continue if the current row was removed: the index of the row that followed it. */
    lastPlace(): number {
      const place = indexOf(lastSeen.current.next);
      return place === -1 ? lastSeen.current.at : place;
    },
  };
}
