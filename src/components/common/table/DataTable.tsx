import { useVirtualizer } from '@tanstack/react-virtual';
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { SortParams } from '../../../store/user/userState';
import { theme } from '../../theme/theme';
import { type Column, columnTemplate } from './column';
import { TableFrame } from './TableFrame';
import { TableHead } from './TableHead';
import { TableRow } from './TableRow';
import { useColumnWidths } from './useColumnWidths';

const { tableHeader: HEAD, tableRow: ROW } = theme.look.size;
const ROWS_BEYOND_VIEW = 4;

export interface DataTableProps<Row> {
  /** Column widths are remembered under it. */
  readonly name: string;
  /** What the list holds, for screen readers. */
  readonly label: string;
  readonly columns: readonly Column<Row>[];
  /** In the order of the table. A row that is still being loaded is left empty. */
  readonly rows: readonly (Row | undefined)[];
  readonly idOf: (row: Row) => string;
  /** In pixels, the same for all rows; that of one line of text when left out. */
  readonly rowHeight?: number;

  readonly sort?: SortParams;
  readonly onSort?: (sort: SortParams) => void;

  /** The row whose details are shown. */
  readonly selectedId?: string;
  /** A click on the row, or the arrow keys. */
  readonly onSelect?: (row: Row) => void;
  /** After `onSelect`: a click alone. */
  readonly onClick?: (row: Row) => void;
  /** A double click, or Enter. */
  readonly onOpen?: (row: Row) => void;

  /** Ids of the ticked rows; a list without `onTick` has no ticks. */
  readonly ticked?: readonly string[];
  readonly onTick?: (ids: readonly string[]) => void;

  readonly isLoading?: boolean;
  /** Takes the place of a list without rows that is not being loaded. */
  readonly empty: ReactNode;
  /** Which rows are in view, for a list that is loaded piece by piece. */
  readonly onView?: (first: number, last: number) => void;
}

const NO_TICKS: readonly string[] = [];

/**
 * Every list of the program. Only the rows in view exist. They stand in a frame that stays in place while the list
 * is scrolled and are moved by this code, so that no empty stretch can show, however fast the scrolling.
 */
export function DataTable<Row>(props: DataTableProps<Row>) {
  const {
    columns,
    rows,
    idOf,
    rowHeight = ROW,
    selectedId,
    onTick,
    ticked = NO_TICKS,
    isLoading,
    onView,
  } = props;
  const tableId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const layer = useRef<HTMLDivElement>(null);
  const [widths, setWidths] = useColumnWidths(props.name);
  /** The row that was ticked last, until another one is selected: the keys go on from there. */
  const [tickedLast, setTickedLast] = useState<{ readonly id: string; readonly besideId?: string }>();
  const activeId = tickedLast && tickedLast.besideId === selectedId ? tickedLast.id : selectedId;
  /** Where a range of ticks begins. */
  const anchorId = useRef<string>(undefined);
  const tickedIds = useMemo(() => new Set(ticked), [ticked]);
  const hasTicks = onTick !== undefined;

  const shown = rows.length === 0 && isLoading ? WAITING : rows;
  // eslint-disable-next-line react-hooks/incompatible-library -- nothing is memoized by a compiler here
  const virtualizer = useVirtualizer({
    count: shown.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    overscan: ROWS_BEYOND_VIEW,
    paddingStart: HEAD,
  });
  const items = virtualizer.getVirtualItems();

  const place = (): void => {
    const first = layer.current?.firstElementChild as HTMLElement | null | undefined;
    if (!first || !scroller.current) return;
    const top = Number(first.dataset.index) * rowHeight - scroller.current.scrollTop;
    layer.current!.style.transform = `translateY(${top}px)`;
  };
  useLayoutEffect(place);

  // Rows that become higher or lower stay in view.
  const heightBefore = useRef(rowHeight);
  useLayoutEffect(() => {
    if (heightBefore.current === rowHeight) return;
    if (scroller.current) scroller.current.scrollTop *= rowHeight / heightBefore.current;
    heightBefore.current = rowHeight;
    virtualizer.measure();
  }, [virtualizer, rowHeight]);

  const [firstShown, lastShown] = [items[0]?.index, items.at(-1)?.index];
  useEffect(() => {
    if (firstShown !== undefined && lastShown !== undefined) onView?.(firstShown, lastShown);
  }, [firstShown, lastShown, onView]);

  /** Scrolls no further than needed. The virtualizer's own way goes on for some pictures and fights the user's. */
  const bringIntoView = (index: number): void => {
    const { scrollTop, clientHeight } = scroller.current!;
    const top = index * rowHeight;
    const lowest = top + rowHeight + HEAD - clientHeight;
    scroller.current!.scrollTop = Math.min(Math.max(scrollTop, lowest), top);
  };

  const indexOf = (id: string | undefined): number =>
    id === undefined ? -1 : rows.findIndex((row) => row !== undefined && idOf(row) === id);

  // A row that was selected elsewhere, such as the first one of a new order, comes into view.
  const selectedHere = useRef(selectedId);
  useEffect(() => {
    if (selectedId === selectedHere.current) return;
    selectedHere.current = selectedId;
    anchorId.current = selectedId;
    const index = indexOf(selectedId);
    if (index !== -1) bringIntoView(index);
    // eslint-disable-next-line react-hooks/exhaustive-deps -- only a new selection moves the list
  }, [selectedId]);

  function select(row: Row): void {
    setTickedLast(undefined);
    anchorId.current = idOf(row);
    selectedHere.current = idOf(row);
    props.onSelect?.(row);
  }

  /** Ticks the row, or with `isRange` all rows from the one ticked before up to it, or unticks them. */
  function tick(index: number, isRange: boolean, isTicked?: boolean): void {
    const row = rows[index];
    if (!onTick || row === undefined) return;
    const id = idOf(row);
    const from = isRange ? indexOf(anchorId.current) : -1;
    const range = from === -1 ? [row] : rows.slice(Math.min(from, index), Math.max(from, index) + 1);
    const ids = range.flatMap((one) => (one === undefined ? [] : idOf(one)));
    anchorId.current = id;
    setTickedLast({ id, besideId: selectedId });
    const next = new Set(ticked);
    for (const one of ids) {
      if (isTicked ?? !tickedIds.has(id)) next.add(one);
      else next.delete(one);
    }
    onTick([...next]);
  }

  const rowAt = (target: EventTarget): [number, Row | undefined] => {
    const index = Number((target as Element).closest<HTMLElement>('[data-index]')?.dataset.index ?? -1);
    return [index, rows[index]];
  };

  function click(event: MouseEvent): void {
    const [index, row] = rowAt(event.target);
    if (row === undefined) return;
    if ((event.target as Element).closest('.tick') && hasTicks) tick(index, event.shiftKey);
    else if (hasTicks && (event.ctrlKey || event.metaKey)) tick(index, false);
    else if (hasTicks && event.shiftKey) tick(index, true, true);
    else {
      select(row);
      props.onClick?.(row);
    }
  }

  function doubleClick(event: MouseEvent): void {
    const [, row] = rowAt(event.target);
    if (row !== undefined && !(event.target as Element).closest('.tick')) props.onOpen?.(row);
  }

  function pressKey(event: KeyboardEvent): void {
    // Buttons of the headings have keys of their own.
    if (event.target !== scroller.current || rows.length === 0) return;
    const active = indexOf(activeId);
    const page = Math.max(1, Math.floor((scroller.current!.clientHeight - HEAD) / rowHeight) - 1);
    const last = rows.length - 1;
    const moves: Record<string, number> = {
      ArrowDown: active + 1,
      ArrowUp: active - 1,
      PageDown: active + page,
      PageUp: active - page,
      Home: 0,
      End: last,
    };
    const next = moves[event.key];
    const row = rows[next === undefined ? active : Math.min(Math.max(next, 0), last)];
    if (next !== undefined) {
      const index = Math.min(Math.max(next, 0), last);
      anchorId.current ??= activeId;
      const anchor = anchorId.current;
      if (event.shiftKey && hasTicks) tick(index, true, true);
      if (row !== undefined) select(row);
      if (event.shiftKey) anchorId.current = anchor;
      bringIntoView(index);
    } else if (event.key === ' ' && hasTicks) tick(active, event.shiftKey);
    else if (event.code === 'KeyA' && (event.ctrlKey || event.metaKey) && hasTicks) {
      onTick(rows.flatMap((one) => (one === undefined ? [] : idOf(one))));
    } else if (event.key === 'Enter' && row !== undefined) props.onOpen?.(row);
    else return;
    event.preventDefault();
  }

  if (shown.length === 0) return <TableFrame className="empty">{props.empty}</TableFrame>;
  const template = columnTemplate(columns, widths);
  const activeItem = items.find(({ index }) => {
    const row = shown[index];
    return row !== undefined && idOf(row) === activeId;
  });
  return (
    <TableFrame
      ref={scroller}
      role="grid"
      tabIndex={0}
      aria-label={props.label}
      aria-rowcount={shown.length + 1}
      aria-multiselectable={hasTicks}
      aria-busy={isLoading}
      aria-activedescendant={activeItem && `${tableId}${activeItem.index}`}
      onScroll={place}
      onKeyDown={pressKey}
    >
      <div
        className="length"
        style={{ height: HEAD + shown.length * rowHeight, minWidth: template.minWidth }}
      >
        <div
          className="view"
          style={{ '--columns': template.gridTemplateColumns, '--row': `${rowHeight}px` } as CSSProperties}
        >
          <TableHead {...{ columns, widths, setWidths }} sort={props.sort} onSort={props.onSort} />
          <div role="rowgroup" className="rows" onClick={click} onDoubleClick={doubleClick}>
            <div ref={layer}>
              {items.map(({ index }) => {
                const row = shown[index];
                const id = row && idOf(row);
                return (
                  <TableRow
                    key={id ?? index}
                    id={`${tableId}${index}`}
                    {...{ index, row, columns, hasTicks }}
                    isTicked={id !== undefined && tickedIds.has(id)}
                    isSelected={id !== undefined && id === selectedId}
                    isActive={index === activeItem?.index}
                  />
                );
              })}
            </div>
          </div>
        </div>
      </div>
    </TableFrame>
  );
}

const WAITING: readonly undefined[] = Array.from({ length: 3 });
