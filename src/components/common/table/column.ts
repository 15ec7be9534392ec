import type { ReactNode } from 'react';
import type { ColumnWidths } from '../../../store/user/userState';
import { theme } from '../../theme/theme';

export interface Column<Row> {
  /** Also the value of `sortBy` when the list is sorted by this column. */
  readonly id: string;
  /** A column without a title cannot be sorted. */
  readonly title: string;
  /** The share of the remaining width that the column gets, relative to the other columns. */
  readonly share: number;
  /** In pixels; 80 when left out. */
  readonly minWidth?: number;
  /** Aligns numbers by their last digit. */
  readonly isNumber?: boolean;
  /** Heading and cells end at the column's right edge. */
  readonly isAtEnd?: boolean;
  /** Grey text, for columns with less important data. */
  readonly isQuiet?: boolean;
  /**
   * Returns the content of a cell. Define columns outside of the component: a new function or array with each render would render
   * all rows again.
   */
  readonly cell: (row: Row) => ReactNode;
  /** What changes while a side panel is open beside the list; `false` hides the column then. */
  readonly besidePanel?: false | Partial<Pick<Column<Row>, 'title' | 'share' | 'minWidth' | 'cell'>>;
}

/** For lists that sort their rows by a property. `id` must be the name of that property, or else sorting would do nothing. */
export type FieldColumn<Row> = Column<Row> & { readonly id: keyof Row };

export const columnsBesidePanel = <Row>(columns: readonly Column<Row>[]): readonly Column<Row>[] =>
  columns.flatMap((column) => (column.besidePanel === false ? [] : { ...column, ...column.besidePanel }));

/** Left edge of the texts in all lists, with or without check boxes before them. */
const TEXT_START = theme.look.size.textStart;
const MIN_WIDTH = 80;

type Sized = Pick<Column<unknown>, 'id' | 'share' | 'minWidth'>;

/** Returns the CSS grid of a row. The last column and all columns without a width share the remaining space. */
export function columnTemplate(columns: readonly Sized[], widths: ColumnWidths) {
  const least = columns.map(({ id, minWidth = MIN_WIDTH }) => widths[id] ?? minWidth);
  const tracks = columns.map(({ id, share }, index) =>
    widths[id] !== undefined && index < columns.length - 1
      ? `${widths[id]}px`
      : // Multiplied by 100, because `fr` values with a sum below 1 would leave space unused.
        `minmax(${least[index]}px, ${share * 100}fr)`,
  );
  return {
    gridTemplateColumns: [`${TEXT_START}px`, ...tracks].join(' '),
    minWidth: least.reduce((sum, width) => sum + width, TEXT_START),
  };
}

/** Returns how many of the columns fit into `room` pixels, but at least 1. */
export function columnsInRoom(columns: readonly Sized[], room: number): number {
  const isFull = (count: number): boolean => columnTemplate(columns.slice(0, count), {}).minWidth > room;
  let count = columns.length;
  while (count > 1 && isFull(count)) count--;
  return count;
}

/**
 * Returns new widths after the column at `index` was resized. The columns before it are fixed at the widths that they have on the
 * screen (`seen`), so that the dragged border stays under the pointer.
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
