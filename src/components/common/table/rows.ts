import type { ReactNode } from 'react';
import { theme } from '../../theme/theme';

export const { tableHeader: HEAD_HEIGHT, tableRow: ROW_HEIGHT } = theme.look.size;

/**
 * What the table reads its rows from: an array, or for a list that is loaded piece by piece anything that knows its
 * length. A row that is not there yet is left empty.
 */
export interface RowSource<Row> {
  readonly length: number;
  at(index: number): Row | undefined;
}

export interface HeadingContent {
  readonly text: string;
  /** Stands where the rows have their boxes, such as the `StatusIcon` of work that goes on. */
  readonly icon?: ReactNode;
  /** Whether the rows below it are shown, for one that can hide them. */
  readonly isOpen?: boolean;
  readonly onToggle?: () => void;
}

/** A line among the rows that says what those below it have in common. */
export class Heading {
  constructor(readonly content: HeadingContent) {}
}

/** Rows that hold others. The table is given all that are shown, each followed by those inside it. */
export interface Tree<Row> {
  /** 0 for a row that stands in no other. */
  readonly levelOf: (row: Row) => number;
  /** Nothing for a row that cannot be opened. */
  readonly isOpen: (row: Row) => boolean | undefined;
  readonly onToggle: (row: Row, isOpen: boolean) => void;
}

/** Finds rows by place and id; headings and rows that are not there yet are none. */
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
    /** Opens or closes a row that holds others. */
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
    /** The index behind the last row that shows inside this one. */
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

/** Where each row stands, counted from the first. Only arrays hold headings. */
export function layOutRows(rows: RowSource<unknown>, rowHeight: number) {
  const headings: number[] = [];
  if (Array.isArray(rows)) rows.forEach((row, index) => row instanceof Heading && headings.push(index));
  const topOf = (index: number): number =>
    index * rowHeight - headings.filter((heading) => heading < index).length * (rowHeight - HEAD_HEIGHT);
  return {
    topOf,
    heightOf: (index: number): number => topOf(index + 1) - topOf(index),
    height: topOf(rows.length),
    /** The row at this distance from the first one's top; the nearest one beyond both ends. */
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
