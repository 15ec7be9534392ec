import type { KeyboardEvent } from 'react';
import type { DataTableProps } from './DataTable';
import { moveByKey } from './moveByKey';
import { HEAD_HEIGHT, ROW_HEIGHT, type RowReader } from './rows';
import type { RowSelection } from './useRowSelection';

/** Handles the keys of a table that has the focus. */
export function pressKey<Row>(
  event: KeyboardEvent,
  props: DataTableProps<Row>,
  rows: RowReader<Row>,
  selection: RowSelection,
): void {
  const { key, code, shiftKey, target, currentTarget: table } = event;
  const { rowHeight = ROW_HEIGHT, onTick, onPick } = props;
  // The buttons of the column headings handle their keys themselves.
  if (target !== table || props.rows.length === 0) return;
  const { activeId, place, lastPlace, keyFromGap, tick, pick, allIds } = selection;
  const index = place();
  const isRemoved = activeId !== undefined && ![activeId, undefined].includes(rows.idAt(index));
  const current = isRemoved ? -1 : index;
  // If the current row was removed, the arrow keys lead to the rows below and above the gap. The row below has moved up to
  // `lastPlace()`, so "down" starts one row before it.
  const from = current !== -1 ? current : key === 'ArrowDown' ? lastPlace() - 1 : lastPlace();
  const page = Math.max(1, Math.floor((table.clientHeight - HEAD_HEIGHT) / rowHeight) - 1);
  const row = rows.rowAt(current);
  const move = row !== undefined && key === keyFromGap ? { to: current } : moveByKey(key, from, page, rows);
  if (move) {
    if ('to' in move) selection.moveTo(move.to, shiftKey && onTick !== undefined);
    else rows.toggle(current);
  } else if (onPick && [' ', 'Enter'].includes(key)) pick(current);
  else if (key === ' ' && onTick) tick(current, shiftKey);
  else if (code === 'KeyA' && (event.ctrlKey || event.metaKey) && onTick)
    if (props.onTickAll) props.onTickAll();
    else onTick(allIds());
  else if (key === 'Enter' && row !== undefined) props.onOpen?.(row);
  else return;
  event.preventDefault();
}
