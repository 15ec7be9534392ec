import type { ReactNode } from 'react';
import { theme } from '../../theme/theme';

export const { tableHeader: HEAD_HEIGHT, tableRow: ROW_HEIGHT } = theme.look.size;

/**
 * The rows of a table. This is an array, or for lists that are loaded in chunks any object with a length. `at` returns undefined
 * for rows that are not loaded.
 */
export interface RowSource<Row> {
  readonly length: number;
  at(index: number): Row | undefined;
}

export interface HeadingContent {
  readonly text: string;
  /** Shown in the column of the check boxes, such as the `StatusIcon` of a running operation. */
  readonly icon?: ReactNode;
  /** Whether the rows below are shown; undefined if the heading cannot hide them. */
  readonly isOpen?: boolean;
  readonly onToggle?: () => void;
}

/** A line between rows that names the group of rows below it. */
export class Heading {
  constructor(readonly content: HeadingContent) {}
}

/** For tables with rows inside other rows. The table gets only the visible rows, each followed by the rows inside it. */
export interface Tree<Row> {
  /** Nesting level, 0 for rows at the top. */
  readonly levelOf: (row: Row) => number;
  /** Undefined for a row that cannot be opened. */
  readonly isOpen: (row: Row) => boolean | undefined;
  readonly onToggle: (row: Row, isOpen: boolean) => void;
}

/**
 * Returns functions that find rows by index and id. `rowAt`, `idAt` and `isOpen` return undefined for headings and for rows that
 * are not loaded.
 */
export function readRows<Row>(rows: RowSource<Row | Heading>, idOf: (row: Row) => string, tree?: Tree<Row>) {
  const rowAt = (index: number): Row | undefined => {
    const row = index < 0 ? undefined : rows.at(index);
    return row instanceof Heading ? undefined : row;
  };
  const idAt = (index: number): string | undefined => {
    const row = rowAt(index);
    return row === undefined ? undefined : idOf(row);
  };
  const levelAt = (index: number): number => {
    const row = rowAt(index);
    return row === undefined || !tree ? 0 : tree.levelOf(row);
  };
  const isOpen = (index: number): boolean | undefined => {
    const row = rowAt(index);
    return row === undefined ? undefined : tree?.isOpen(row);
  };
  return {
    count: rows.length,
    rowAt,
    idAt,
    levelAt,
    isHeading: (index: number): boolean => rows.at(index) instanceof Heading,
    isOpen,
    /** Opens or closes a row that contains others. */
    toggle: (index: number): void => {
      const wasOpen = isOpen(index);
      if (wasOpen !== undefined) tree!.onToggle(rowAt(index)!, !wasOpen);
    },
    indexOf: (id: string | undefined): number => {
      for (let index = 0; id !== undefined && index < rows.length; index++) {
        if (idAt(index) === id) return index;
      }
      return -1;
    },
    /** Returns the index after the last visible row inside this one. */
    endOf: (index: number): number => {
      let end = index + 1;
      while (levelAt(end) > levelAt(index)) end++;
      return end;
    },
    idsBetween: (start: number, end: number): string[] => {
      const ids: string[] = [];
      for (let index = start; index < end; index++) {
        const id = idAt(index);
        if (id !== undefined) ids.push(id);
      }
      return ids;
    },
  };
}

export type RowReader<Row> = ReturnType<typeof readRows<Row>>;
export type Rows = Omit<RowReader<unknown>, 'rowAt'>;

/**
 * Returns the positions of the rows in pixels, measured from the top of the first one. Headings have another height than rows.
 * They occur only in arrays, not in lists that are loaded in chunks.
 */
export function layOutRows(rows: RowSource<unknown>, rowHeight: number) {
  const headings: number[] = [];
  if (Array.isArray(rows)) rows.forEach((row, index) => row instanceof Heading && headings.push(index));
  const topOf = (index: number): number =>
    index * rowHeight - headings.filter((heading) => heading < index).length * (rowHeight - HEAD_HEIGHT);
  return {
    topOf,
    heightOf: (index: number): number => topOf(index + 1) - topOf(index),
    height: topOf(rows.length),
    /** Returns the index of the row at this position. Before the first and after the last row, returns the nearest one. */
    indexAt(top: number): number {
      let [low, high] = [0, Math.max(rows.length - 1, 0)];
      while (low < high) {
        const middle = Math.ceil((low + high) / 2);
        if (topOf(middle) <= top) low = middle;
        else high = middle - 1;
      }
      return low;
    },
  };
}

export type RowLayout = ReturnType<typeof layOutRows>;
