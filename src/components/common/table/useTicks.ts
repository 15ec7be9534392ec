import { type RefObject, useEffectEvent, useLayoutEffect, useMemo } from 'react';
import type { Rows } from './rows';
import type { RowPlace } from './useCursor';

interface TickProps {
  readonly rows: Rows;
  /** All rows; undefined if the list is still loading or is loaded in chunks. */
  readonly whole?: unknown;
  readonly ticked: readonly string[];
  readonly onTick?: (ids: readonly string[]) => void;
  readonly onTickRange?: (from: RowPlace, to: RowPlace, isTicked: boolean) => void;
  /** Id of the row where a range begins that the user ticks with Shift. */
  readonly anchorId: RefObject<string | undefined>;
  /** Moves the keyboard cursor to the ticked row. */
  readonly onPlace: (index: number) => void;
}

export function useTicks({ rows, whole, ticked, onTick, onTickRange, anchorId, onPlace }: TickProps) {
  const tickedIds = useMemo(() => new Set(ticked), [ticked]);
  const allIds = (): string[] => rows.idsBetween(0, rows.count);

  // Unticks removed rows, or else buttons would act on rows that the user cannot see. For lists that are loaded in chunks (no
  // `whole`), the component that loads them does this, because the table does not know all rows.
  const untick = useEffectEvent(() => {
    if (!whole || !onTick || ticked.length === 0) return;
    const shown = new Set(allIds());
    const left = ticked.filter((id) => shown.has(id));
    if (left.length < ticked.length) onTick(left);
  });
  useLayoutEffect(() => untick(), [whole]);

  return {
    tickedIds,
    allIds,
    /**
     * Ticks or unticks a row and the visible rows inside it, or with `isRange` all rows from `anchorId` to it. Without
     * `isTicked`, toggles the row.
     */
    tick(index: number, isRange: boolean, isTicked?: boolean): void {
      if (!onTick) return;
      const id = rows.idAt(index);
      const anchor = isRange ? anchorId.current : undefined;
      const from = rows.indexOf(anchor);
      const [start, end] = from === -1 ? [index, index] : [Math.min(from, index), Math.max(from, index)];
      const ids = rows.idsBetween(start, rows.endOf(end));
      const isAdded = isTicked ?? !(id !== undefined && tickedIds.has(id));
      const lacksSome = anchor !== undefined && (from === -1 || ids.length <= end - start);
      if (id === undefined && !lacksSome) return;
      anchorId.current = id;
      onPlace(index);
      if (lacksSome && onTickRange) {
        onTickRange({ index: from, id: anchor }, { index, id }, isAdded);
        return;
      }
      const next = new Set(ticked);
      for (const one of ids) {
        if (isAdded) next.add(one);
        else next.delete(one);
      }
      onTick([...next]);
    },
  };
}
