import type { ReactNode } from 'react';
import type { ColumnWidths } from '../../../store/user/userState';
import { theme } from '../../theme/theme';

export interface Column<Row> {
  /** Also names the order of the rows when the list is sorted by this column. */
  readonly id: string;
  /** Without a title the column cannot be sorted by. */
  readonly title: string;
  /** What it gets of the room, against the shares of the other columns. */
  readonly share: number;
  /** In pixels; 80 when left out. */
  readonly minWidth?: number;
  /** Figures end below each other. */
  readonly isNumber?: boolean;
  /** Heading and cells end at the column's right edge. */
  readonly isAtEnd?: boolean;
  /** Grey beside the column that names the row. */
  readonly isQuiet?: boolean;
  /** Kept between renders, as the whole list of columns: only then rows that stay are not drawn anew. */
  readonly cell: (row: Row) => ReactNode;
  /** What is different while a panel stands beside the list; false leaves the column out there. */
  readonly besidePanel?: false | Partial<Pick<Column<Row>, 'title' | 'share' | 'minWidth' | 'cell'>>;
}

/** In lists that are sorted by the fields of their rows: a column that names none would leave them as they are. */
export type FieldColumn<Row> = Column<Row> & { readonly id: keyof Row };

export const columnsBesidePanel = <Row>(columns: readonly Column<Row>[]): readonly Column<Row>[] =>
  columns.flatMap((column) => (column.besidePanel === false ? [] : { ...column, ...column.besidePanel }));

/** The texts of all lists begin here, with and without ticks before them. */
const TEXT_START = theme.look.size.textStart;
const MIN_WIDTH = 80;

type Sized = Pick<Column<unknown>, 'id' | 'share' | 'minWidth'>;

/** Columns without a width of their own share what is left; the last one always takes the rest. */
export function columnTemplate(columns: readonly Sized[], widths: ColumnWidths) {
  const least = columns.map(({ id, minWidth = MIN_WIDTH }) => widths[id] ?? minWidth);
  const tracks = columns.map(({ id, share }, index) =>
    widths[id] !== undefined && index < columns.length - 1
      ? `${widths[id]}px`
      : // In hundredths: shares that came to less than 1fr would leave room unused.
        `minmax(${least[index]}px, ${share * 100}fr)`,
  );
  return {
    gridTemplateColumns: [`${TEXT_START}px`, ...tracks].join(' '),
    minWidth: least.reduce((sum, width) => sum + width, TEXT_START),
  };
}

/** How many of the columns can stand side by side in so many pixels; the first one always does. */
export function columnsInRoom(columns: readonly Sized[], room: number): number {
  const isFull = (count: number): boolean => columnTemplate(columns.slice(0, count), {}).minWidth > room;
  let count = columns.length;
  while (count > 1 && isFull(count)) count--;
  return count;
}

/**
 * The column at `index` becomes wider or narrower. Those before it keep the width that they are seen with, so that
 * the border stays under the pointer.
 */
export function resizeColumn(
  columns: readonly Sized[],
  seen: readonly number[],
  index: number,
  width: number,
): ColumnWidths {
  const { minWidth = MIN_WIDTH } = columns[index]!;
  return Object.fromEntries(
    columns
      .slice(0, index + 1)
      .map(({ id }, place) => [id, Math.round(place === index ? Math.max(width, minWidth) : seen[place]!)]),
  );
}
