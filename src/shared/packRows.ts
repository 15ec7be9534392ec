import type { PackedRows } from '../types/dbQuery';

/**
 * Converts rows to a form without repeated column names. This halves the data sent to the window, which is slow for many
 * megabytes.
 */
export function packRows(rows: readonly object[]): PackedRows {
  const columns = Object.keys(rows[0] ?? {});
  return { columns, rows: rows.map((row) => Object.values(row)) };
}

export const unpackRows = ({ columns, rows }: PackedRows): Record<string, unknown>[] =>
  rows.map((values) => Object.fromEntries(columns.map((column, place) => [column, values[place]])));
