import type { PackedRows } from '../types/dbQuery';

/** Half as long on its way to the window, where every megabyte takes a moment. */
export function packRows(rows: readonly object[]): PackedRows {
  const columns = Object.keys(rows[0] ?? {});
  return { columns, rows: rows.map((row) => Object.values(row)) };
}

export const unpackRows = ({ columns, rows }: PackedRows): Record<string, unknown>[] =>
  rows.map((values) => Object.fromEntries(columns.map((column, place) => [column, values[place]])));
