import { type MouseEvent, useRef } from 'react';
import type { DataTableProps } from './DataTable';
import type { RowReader } from './rows';
import type { RowSelection } from './useRowSelection';

const isOn = (target: EventTarget, selector: string): boolean =>
  (target as Element).closest(selector) !== null;

const indexAt = (target: EventTarget): number =>
  Number((target as Element).closest<HTMLElement>('[data-index]')?.dataset.index ?? -1);

/** Event handlers of the element that holds the rows. */
export function useRowClicks<Row>(
  props: DataTableProps<Row>,
  { rowAt, idAt, indexOf, toggle }: RowReader<Row>,
  { select, tick, pick }: RowSelection,
) {
  const hasTicks = props.onTick !== undefined;
  /** The row under the first click of a double click. */
  const firstHit = useRef<string>(undefined);

  /**
   * Returns the index of the clicked row. Rows may move between the clicks of a double click, so both count for the row under the
   * first one.
   */
  function indexOfHit(target: EventTarget, isSecond: boolean): number {
    const index = indexAt(target);
    if (!isSecond) firstHit.current = idAt(index);
    return idAt(index) === firstHit.current ? index : indexOf(firstHit.current);
  }

  return {
    onClick({ target, shiftKey, ctrlKey, metaKey, detail }: MouseEvent): void {
      const index = indexOfHit(target, detail > 1);
      const row = rowAt(index);
      if (row === undefined) return;
      if (isOn(target, '.expander')) toggle(index);
      else if (props.onPick) {
        // A double click picks once, and a button in a row has its own action.
        if (detail < 2 && !isOn(target, 'button')) pick(index);
      } else if (isOn(target, '.tick') && hasTicks) tick(index, shiftKey);
      else if (hasTicks && (ctrlKey || metaKey)) tick(index, false);
      else if (hasTicks && shiftKey) tick(index, true, true);
      else {
        select(index);
        props.onClick?.(row);
      }
    },
    onDoubleClick({ target }: MouseEvent): void {
      const row = rowAt(indexOfHit(target, true));
      if (row !== undefined && !isOn(target, '.tick, button')) props.onOpen?.(row);
    },
  };
}
