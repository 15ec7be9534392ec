import { type RefObject, useEffectEvent, useLayoutEffect, useMemo } from 'react';
import type { Rows } from './rows';
import type { RowPlace } from './useCursor';

interface TickProps {
  readonly rows: Rows;
  /** All rows, unless the list is loaded piece by piece. */
  readonly whole?: unknown;
  readonly ticked: readonly string[];
  readonly onTick?: (ids: readonly string[]) => void;
  readonly onTickRange?: (from: RowPlace, to: RowPlace, isTicked: boolean) => void;
  /** The id of the row where a range of ticks begins. */
  readonly anchorId: RefObject<string | undefined>;
  /** A row was ticked: the keys go on from there. */
  readonly onPlace: (index: number) => void;
}

export function useTicks({ rows, whole, ticked, onTick, onTickRange, anchorId, onPlace }: TickProps) {
  const tickedIds = useMemo(() => new Set(ticked), [ticked]);
  const allIds = (): string[] => rows.idsBetween(0, rows.count);

  // Rows that go take their ticks along: nobody sees any more what a button would act on. Of a list that is loaded piece by
  // piece only its owner knows them.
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
    /** Ticks the row, or with `isRange` all rows from the one ticked before up to it, or unticks them. */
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
