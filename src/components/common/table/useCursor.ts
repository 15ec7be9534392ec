import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { RowReader } from './rows';

export interface RowPlace {
  /** -1 for a row that is no more loaded. */
  readonly index: number;
  /** Nothing while the row is being loaded. */
  readonly id?: string;
}

/** Where the keys stand until another row is selected. */
interface Cursor extends RowPlace {
  readonly besideId?: string;
}

interface Left {
  readonly at: number;
  /** Nothing while the row was being loaded. */
  readonly id?: string;
  readonly before?: string;
  readonly next?: string;
}

interface CursorProps<Row> {
  readonly rows: RowReader<Row>;
  /** Another one tells that rows have come or gone. */
  readonly source: unknown;
  /** The first and the last row that are drawn. */
  readonly drawn: readonly [number, number];
  readonly selectedId?: string;
  readonly onSelect?: (row: Row) => void;
}

/** The row that the keys act on: the selected one, until they are led to one that is not selected. */
export function useCursor<Row>({ rows, source, drawn, selectedId, onSelect }: CursorProps<Row>) {
  const { rowAt, idAt, indexOf } = rows;
  const [cursor, setCursor] = useState<Cursor>();
  const isValid = cursor !== undefined && cursor.besideId === selectedId;
  const activeId = isValid ? cursor.id : selectedId;
  /** Where the active row stood when it was last in view, and between which others: once it has gone, the keys go on there. */
  const left = useRef<Left>({ at: -1 });

  const put = (index: number): void => setCursor({ index, id: idAt(index), besideId: selectedId });

  // The keys have led to a row that had to be loaded first.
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
    left.current = { at: active, id: activeId, before: idAt(active - 1), next: idAt(active + 1) };
  });
  // After a row was deleted the keys stand on the one that took its place. It is not selected: nothing acts on it yet.
  const standIn = useEffectEvent(() => {
    const { at, before, next } = left.current;
    if (at === -1 || indexOf(activeId) !== -1 || isValid) return;
    const hasMovedUp = next !== undefined && idAt(at) === next;
    const wasLast = before !== undefined && idAt(at - 1) === before;
    if (hasMovedUp || wasLast) put(Math.min(at, rows.count - 1));
  });
  useLayoutEffect(() => standIn(), [source, selectedId]);

  return {
    activeId,
    /** Among the drawn rows. */
    active,
    put,
    select(index: number): void {
      const row = rowAt(index);
      const id = idAt(index);
      setCursor({ index, id, besideId: onSelect && row !== undefined ? id : selectedId });
      if (row !== undefined) onSelect?.(row);
    },
    /** A row that has gone leaves the keys where it was. */
    place(): number {
      if (isValid && idAt(cursor.index) === cursor.id) return cursor.index;
      const index = indexOf(activeId);
      if (index !== -1 || !isValid) return index;
      // Others may have come in above it since the keys were led there.
      return activeId !== undefined && left.current.id === activeId ? left.current.at : cursor.index;
    },
    /** The row that the next step of the keys begins from; between two rows when the active one has gone. */
    lastPlace(): number {
      const place = indexOf(left.current.next);
      return place === -1 ? left.current.at : place;
    },
  };
}
