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
  /** The column widths are stored under this name. */
  readonly name: string;
  /** What the list holds, for screen readers. */
  readonly label: string;
  readonly columns: readonly Column<Row>[];
  /** Whether a side panel is open beside the list. The columns then change as their `besidePanel` says. */
  readonly isBesidePanel?: boolean;
  /** The rows in the order in which they are shown. `at` returns undefined for a row that is being loaded. */
  readonly rows: RowSource<Row | Heading>;
  readonly idOf: (row: Row) => string;
  /** Column widths in pixels, if the caller stores them itself. Columns that are left out share the remaining space. */
  readonly widths?: ColumnWidths;
  readonly onWidths?: (widths: ColumnWidths) => void;
  /** In pixels, the same for all rows. Default: one line of text. */
  readonly rowHeight?: number;
  readonly tree?: Tree<Row>;

  readonly sort?: SortParams;
  readonly onSort?: (sort: SortParams) => void;

  /** The row whose details are shown. */
  readonly selectedId?: string;
  /** Called on a click on a row, and when the arrow keys lead to it. */
  readonly onSelect?: (row: Row) => void;
  /**
   * Does not scroll to the new row when the caller changes `selectedId`. The list of letters needs this, because the row of a
   * conversation gets another id with each new letter.
   */
  readonly staysInPlace?: boolean;
  /** Called after `onSelect`, but only on a click. */
  readonly onClick?: (row: Row) => void;
  /** Called on a double click or Enter. */
  readonly onOpen?: (row: Row) => void;

  /** Ids of the ticked rows. Only lists with `onTick` or `onPick` have check boxes. */
  readonly ticked?: readonly string[];
  readonly onTick?: (ids: readonly string[]) => void;
  /** Called on Ctrl+A instead of `onTick`. For lists that are loaded in chunks, where the table knows only a part of the ids. */
  readonly onTickAll?: () => void;
  /** Called instead of `onTick` to tick or untick the rows from `from` to `to`, if some of them are not loaded. */
  readonly onTickRange?: (from: RowPlace, to: RowPlace, isTicked: boolean) => void;
  /** Turns the table into a list to choose from. A click, Space or Enter picks a row, and `ticked` contains the picked ones. */
  readonly onPick?: (row: Row) => void;
  /** Shows a check box in the heading that ticks the whole list, for lists without a `Toolbar`. */
  readonly hasTickAll?: boolean;

  readonly isLoading?: boolean;
  /** Shown if the list has no rows and is not being loaded. */
  readonly empty: ReactNode;
  /**
   * Called with the indexes of the rendered rows, so that lists that are loaded in chunks can load them. Also called for each new
   * `rows` object, because rows may have been dropped from memory.
   */
  readonly onView?: (first: number, last: number) => void;
}

const WAITING: readonly undefined[] = Array.from({ length: 10 });

/** Fills the remaining space of its container. */
const Place = styled('div')({ position: 'relative', flex: 1, minWidth: 0, minHeight: 0, display: 'flex' });

/** The table for all lists of the program. Only the rows in view are rendered. */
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
