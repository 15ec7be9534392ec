import { styled } from '@mui/material/styles';
import { type CSSProperties, type ReactNode, useId, useMemo, useRef } from 'react';
import type { ColumnWidths, SortParams } from '../../../store/user/userState';
import { TickAll } from '../actions/TickAll';
import { type Column, columnTemplate } from './column';
import { pressKey } from './pressKey';
import {
  HEAD_HEIGHT,
  type Heading,
  layOutRows,
  readRows,
  ROW_HEIGHT,
  type RowSource,
  type Tree,
} from './rows';
import { SideArrows } from './SideArrows';
import { TableFrame } from './TableFrame';
import { TableHead } from './TableHead';
import { TableRows } from './TableRows';
import { useColumns } from './useColumns';
import type { RowPlace } from './useCursor';
import { useRowClicks } from './useRowClicks';
import { useRowSelection } from './useRowSelection';
import { useRowsInView } from './useRowsInView';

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

const WAITING: readonly undefined[] = Array.from({ length: 10 });

/** Takes the room that its surroundings leave. */
const Place = styled('div')({ position: 'relative', flex: 1, minWidth: 0, minHeight: 0, display: 'flex' });

/** Every list of the program. Only the rows in view are drawn. */
export function DataTable<Row>(props: DataTableProps<Row>) {
  const { idOf, rowHeight = ROW_HEIGHT, tree, selectedId, isLoading } = props;
  const tableId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const layer = useRef<HTMLDivElement>(null);
  const source = props.rows.length === 0 && isLoading ? WAITING : props.rows;
  const layout = useMemo(() => layOutRows(source, rowHeight), [source, rowHeight]);
  const rows = readRows(source, idOf, tree);

  const { columns, widths, setWidths } = useColumns(props);
  const view = useRowsInView({ scroller, layer, layout, rows, source, onView: props.onView });
  const selection = useRowSelection(props, rows, view);
  const clicks = useRowClicks(props, rows, selection);

  if (source.length === 0) return <TableFrame className="empty">{props.empty}</TableFrame>;
  const template = columnTemplate(columns, widths);
  const { active, allIds } = selection;
  const { onSort, onTick, ticked = [] } = props;
  const hasBoxes = onTick !== undefined || props.onPick !== undefined;
  return (
    <Place>
      <TableFrame
        ref={scroller}
        role={tree ? 'treegrid' : 'grid'}
        tabIndex={0}
        aria-label={props.label}
        aria-rowcount={source.length + 1}
        aria-multiselectable={hasBoxes}
        aria-busy={isLoading}
        aria-activedescendant={active === undefined ? undefined : `${tableId}${active}`}
        onScroll={view.onScroll}
        onKeyDown={(event) => pressKey(event, props, rows, selection)}
      >
        <div className="length" style={{ height: HEAD_HEIGHT + layout.height, minWidth: template.minWidth }}>
          <div
            className="view"
            style={{ '--columns': template.gridTemplateColumns, '--row': `${rowHeight}px` } as CSSProperties}
          >
            <TableHead
              {...{ columns, widths, setWidths }}
              sort={props.sort}
              onSort={
                onSort &&
                ((sort) => {
                  scroller.current!.scrollTop = 0;
                  onSort(sort);
                })
              }
              tickAll={
                props.hasTickAll &&
                onTick && (
                  <TickAll
                    count={ticked.length}
                    of={allIds().length}
                    onChange={(isTicked) => onTick(isTicked ? allIds() : [])}
                  />
                )
              }
            />
            <div role="rowgroup" className="rows" {...clicks}>
              <div ref={layer}>
                <TableRows
                  {...{ tableId, source, rows, columns, selectedId, active }}
                  first={view.first}
                  last={view.last}
                  tickedIds={selection.tickedIds}
                  hasTicks={hasBoxes}
                  isTree={tree !== undefined}
                />
              </div>
            </div>
          </div>
        </div>
      </TableFrame>
      <SideArrows scroller={scroller} />
    </Place>
  );
}
