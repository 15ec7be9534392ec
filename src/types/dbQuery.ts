import type { Pointer } from './errors';

export type SqlValue = string | number | boolean | null | undefined;
/** Values for "?" marks in their order, or for "@name" marks by name. */
export type SqlValues = readonly SqlValue[] | Readonly<Record<string, SqlValue>>;

/** A statement of the interface, or a list of them for one transaction. */
export interface DbQueryRequest {
  readonly query: string | readonly string[];
  /** Values of the statement; for a list, one set for each statement in the same order. */
  readonly bindParams?: SqlValue | SqlValues | readonly SqlValues[];
  readonly pointer?: Pointer;
}

/** What a command answers with; a query answers with its rows. */
export interface SqlSummary {
  /** Rows changed; for a list of commands, the number of commands. */
  readonly changes: number;
  /** Absent for a list of commands. */
  readonly lastInsertRowid?: number;
}

/** Rows of one query; the columns are named once. */
export interface PackedRows {
  readonly columns: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
}
