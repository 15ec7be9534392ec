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
} from 'react';
import { styled } from '@mui/material/styles';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { saveColumnWidths } from '../../../store/user/columnWidths';
import type { ColumnWidths, SortParams } from '../../../store/user/userState';
import { theme } from '../../theme/theme';
import { TickAll } from '../actions/TickAll';
import { type Column, columnsBesidePanel, columnTemplate } from './column';
import { HeadingRow } from './HeadingRow';
import { moveByKey } from './moveByKey';
import { Heading, layOutRows, readRows, type RowSource, type Tree } from './rows';
import { SideArrows } from './SideArrows';
import { TableFrame } from './TableFrame';
import { TableHead } from './TableHead';
import { TableRow } from './TableRow';
import { type RowPlace, useCursor } from './useCursor';
import { useRowsInView } from './useRowsInView';
import { useTicks } from './useTicks';

const { tableHeader: HEAD, tableRow: ROW } = theme.look.size;

export interface DataTableProps<Row> {
  /** Column widths are remembered under it. */
  readonly name: string;
  /** What the list holds, for screen readers. */
  readonly label: string;
  readonly columns: readonly Column<Row>[];
  /** A panel takes room beside the list: the columns change as they say. */
  readonly isBesidePanel?: boolean;
  /** In the order of the table. A row that is still being loaded is left empty. */
  readonly rows: RowSource<Row | Heading>;
  readonly idOf: (row: Row) => string;
  /** Where the columns' widths are kept by the caller: in pixels by column, those left out share the rest. */
  readonly widths?: ColumnWidths;
  readonly onWidths?: (widths: ColumnWidths) => void;
  /** In pixels, the same for all rows; that of one line of text when left out. */
  readonly rowHeight?: number;
  readonly tree?: Tree<Row>;

  readonly sort?: SortParams;
  readonly onSort?: (sort: SortParams) => void;

  /** The row whose details are shown. */
  readonly selectedId?: string;
  /** A click on the row, or the arrow keys. */
  readonly onSelect?: (row: Row) => void;
  /** Another row that is selected from outside does not come into view: only its letter has changed. */
  readonly staysInPlace?: boolean;
  /** After `onSelect`: a click alone. */
  readonly onClick?: (row: Row) => void;
  /** A double click, or Enter. */
  readonly onOpen?: (row: Row) => void;

  /** Ids of the ticked rows; a list without `onTick` has no ticks. */
  readonly ticked?: readonly string[];
  readonly onTick?: (ids: readonly string[]) => void;
  /** Ticks the whole list, where `rows` has only a part of it. */
  readonly onTickAll?: () => void;
  /** Ticks or unticks all rows between these two, where `rows` lacks some of them. */
  readonly onTickRange?: (from: RowPlace, to: RowPlace, isTicked: boolean) => void;
  /**
   * Makes the list one to choose from: a click anywhere on a row, Space or Enter picks it, and `ticked` shows what has been
   * picked.
   */
  readonly onPick?: (row: Row) => void;
  /** A box in the heading ticks the whole list: for a list without a toolbar, which has one. */
  readonly hasTickAll?: boolean;

  readonly isLoading?: boolean;
  /** Takes the place of a list without rows that is not being loaded. */
  readonly empty: ReactNode;
  /**
   * Which rows are in view, for a list that is loaded piece by piece; told again whenever `rows` is another object, so that
   * what has been dropped meanwhile can be loaded anew.
   */
  readonly onView?: (first: number, last: number) => void;
}

const NO_TICKS: readonly string[] = [];
const NO_WIDTHS: ColumnWidths = {};
const WAITING: readonly undefined[] = Array.from({ length: 10 });

/** Takes the room that its surroundings leave. */
const Place = styled('div')({ position: 'relative', flex: 1, minWidth: 0, minHeight: 0, display: 'flex' });

/** Every list of the program. Only the rows in view exist. */
export function DataTable<Row>(props: DataTableProps<Row>) {
  const { idOf, rowHeight = ROW, tree, selectedId, onTick, ticked = NO_TICKS, isLoading } = props;
  const { isBesidePanel = false, onPick } = props;
  const tableId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const layer = useRef<HTMLDivElement>(null);
  const columns = useMemo(
    () => (isBesidePanel ? columnsBesidePanel(props.columns) : props.columns),
    [props.columns, isBesidePanel],
  );
  const dispatch = useAppDispatch();
  const list = isBesidePanel ? `${props.name}:panel` : props.name;
  const keptWidths = useAppSelector(({ user }) => user.columnWidths[list]);
  const { widths = keptWidths ?? NO_WIDTHS } = props;
  const { onWidths: setWidths = (changed) => dispatch(saveColumnWidths(list, changed)) } = props;
  /** Where a range of ticks begins. */
  const anchorId = useRef<string>(undefined);
  /** What the first half of a double click has hit. */
  const firstHit = useRef<string>(undefined);
  const hasTicks = onTick !== undefined;
  const hasBoxes = hasTicks || onPick !== undefined;

  const rows: RowSource<Row | Heading> = props.rows.length === 0 && isLoading ? WAITING : props.rows;
  const layout = useMemo(() => layOutRows(rows, rowHeight), [rows, rowHeight]);

  const read = readRows(rows, idOf, tree);
  const { rowAt, idAt, indexOf } = read;

  /** Of the rows that this list has told of. */
  const selectedHere = useRef(selectedId);
  const { first, last, onScroll, wasInView, bringIntoView } = useRowsInView({
    ...{ scroller, layer, layout, rows: read, source: rows },
    onView: props.onView,
  });

  function tellSelected(row: Row): void {
    anchorId.current = idOf(row);
    selectedHere.current = idOf(row);
    props.onSelect!(row);
  }

  const cursor = useCursor({
    rows: read,
    source: props.rows,
    drawn: [first, last],
    selectedId,
    onSelect: props.onSelect && tellSelected,
  });
  const { active, activeId, select } = cursor;
  const { tickedIds, allIds, tick } = useTicks({
    rows: read,
    whole: Array.isArray(props.rows) && !isLoading ? props.rows : undefined,
    ...{ ticked, onTick, anchorId },
    onTickRange: props.onTickRange,
    onPlace: cursor.put,
  });

  // A row that was selected elsewhere, such as the first one of a new order, comes into view.
  useEffect(() => {
    if (selectedId === selectedHere.current) return;
    selectedHere.current = selectedId;
    anchorId.current = selectedId;
    const index = indexOf(selectedId);
    if (index === -1 || props.staysInPlace) return;
    if (read.isHeading(index - 1)) {
      // The first row below a heading comes with that and with as many of the others as there is room for.
      bringIntoView(rows.length - 1);
      bringIntoView(index - 1);
    } else bringIntoView(index);
    // eslint-disable-next-line react-hooks/exhaustive-deps -- only a new selection moves the list
  }, [selectedId]);

  // Higher rows must not push the current one out of view. Effects also run when a tab is shown again.
  const heightBefore = useRef(rowHeight);
  useLayoutEffect(() => {
    if (heightBefore.current === rowHeight) return;
    heightBefore.current = rowHeight;
    const index = cursor.place();
    if (wasInView(index)) bringIntoView(index);
    // eslint-disable-next-line react-hooks/exhaustive-deps -- only another height moves the list
  }, [rowHeight]);

  function toggle(index: number): void {
    const isOpen = read.isOpen(index);
    if (isOpen !== undefined) tree!.onToggle(rowAt(index)!, !isOpen);
  }

  const isOn = (target: EventTarget, selector: string): boolean =>
    (target as Element).closest(selector) !== null;
  const indexAt = (target: EventTarget): number =>
    Number((target as Element).closest<HTMLElement>('[data-index]')?.dataset.index ?? -1);

  /** Between the halves of a double click rows may come, go or change their height: both are for the row that the first one has hit. */
  function indexOfHit(target: EventTarget, isSecond: boolean): number {
    const index = indexAt(target);
    if (!isSecond) firstHit.current = idAt(index);
    return idAt(index) === firstHit.current ? index : indexOf(firstHit.current);
  }

  function pick(index: number): void {
    const row = rowAt(index);
    if (row === undefined) return;
    cursor.put(index);
    onPick!(row);
  }

  function click({ target, shiftKey, ctrlKey, metaKey, detail }: MouseEvent): void {
    const index = indexOfHit(target, detail > 1);
    const row = rowAt(index);
    if (row === undefined) return;
    if (isOn(target, '.expander')) toggle(index);
    else if (onPick) {
      // A double click picks once, and a button in a row has work of its own.
      if (detail < 2 && !isOn(target, 'button')) pick(index);
    } else if (isOn(target, '.tick') && hasTicks) tick(index, shiftKey);
    else if (hasTicks && (ctrlKey || metaKey)) tick(index, false);
    else if (hasTicks && shiftKey) tick(index, true, true);
    else {
      select(index);
      props.onClick?.(row);
    }
  }

  function doubleClick({ target }: MouseEvent): void {
    const row = rowAt(indexOfHit(target, true));
    if (row !== undefined && !isOn(target, '.tick, button')) props.onOpen?.(row);
  }

  function go(index: number, isRange = false): void {
    const anchor = (anchorId.current ??= activeId);
    if (isRange) tick(index, true, true);
    select(index);
    if (isRange) anchorId.current = anchor;
    bringIntoView(index);
  }

  function pressKey(event: KeyboardEvent): void {
    // Buttons of the headings have keys of their own.
    if (event.target !== scroller.current || props.rows.length === 0) return;
    const standing = cursor.place();
    const isGone = activeId !== undefined && ![activeId, undefined].includes(idAt(standing));
    const current = isGone ? -1 : standing;
    const row = rowAt(current);
    const page = Math.max(1, Math.floor((scroller.current!.clientHeight - HEAD) / rowHeight) - 1);
    const gap = (): number => (event.key === 'ArrowDown' ? cursor.lastPlace() - 1 : cursor.lastPlace());
    const move = moveByKey(event.key, current === -1 ? gap() : current, page, read);
    if (move) {
      if ('to' in move) go(move.to, event.shiftKey && hasTicks);
      else toggle(current);
    } else if (onPick && [' ', 'Enter'].includes(event.key)) pick(current);
    else if (event.key === ' ' && hasTicks) tick(current, event.shiftKey);
    else if (event.code === 'KeyA' && (event.ctrlKey || event.metaKey) && hasTicks)
      if (props.onTickAll) props.onTickAll();
      else onTick(allIds());
    else if (event.key === 'Enter' && row !== undefined) props.onOpen?.(row);
    else return;
    event.preventDefault();
  }

  const shown = Array.from({ length: last - first + 1 }, (_, place) => first + place);
  if (rows.length === 0) return <TableFrame className="empty">{props.empty}</TableFrame>;
  const template = columnTemplate(columns, widths);
  const drawnIds = new Set<string>();
  /** A row that stands twice in the list is drawn twice. */
  const keyOf = (index: number, id = `place ${index}`): string => {
    const key = drawnIds.has(id) ? `${id} ${index}` : id;
    drawnIds.add(key);
    return key;
  };
  return (
    <Place>
      <TableFrame
        ref={scroller}
        role={tree ? 'treegrid' : 'grid'}
        tabIndex={0}
        aria-label={props.label}
        aria-rowcount={rows.length + 1}
        aria-multiselectable={hasBoxes}
        aria-busy={isLoading}
        aria-activedescendant={active === undefined ? undefined : `${tableId}${active}`}
        onScroll={onScroll}
        onKeyDown={pressKey}
      >
        <div className="length" style={{ height: HEAD + layout.height, minWidth: template.minWidth }}>
          <div
            className="view"
            style={{ '--columns': template.gridTemplateColumns, '--row': `${rowHeight}px` } as CSSProperties}
          >
            <TableHead
              {...{ columns, widths, setWidths }}
              sort={props.sort}
              onSort={
                props.onSort &&
                ((sort) => {
                  // Another order is read from its beginning.
                  scroller.current!.scrollTop = 0;
                  props.onSort!(sort);
                })
              }
              tickAll={
                props.hasTickAll &&
                hasTicks && (
                  <TickAll
                    count={ticked.length}
                    of={allIds().length}
                    onChange={(isTicked) => onTick(isTicked ? allIds() : [])}
                  />
                )
              }
            />
            <div role="rowgroup" className="rows" onClick={click} onDoubleClick={doubleClick}>
              <div ref={layer}>
                {shown.map((index) => {
                  const entry = rows.at(index);
                  if (entry instanceof Heading)
                    return <HeadingRow key={`heading ${index}`} {...entry.content} index={index} />;
                  const id = idAt(index);
                  return (
                    <TableRow
                      key={keyOf(index, id)}
                      id={`${tableId}${index}`}
                      {...{ index, columns }}
                      hasTicks={hasBoxes}
                      row={entry}
                      level={tree && read.levelAt(index)}
                      isOpen={read.isOpen(index)}
                      isTicked={id !== undefined && tickedIds.has(id)}
                      isSelected={id !== undefined && id === selectedId}
                      isActive={index === active}
                    />
                  );
                })}
              </div>
            </div>
          </div>
        </div>
      </TableFrame>
      <SideArrows scroller={scroller} />
    </Place>
  );
}
