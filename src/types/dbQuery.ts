import type { ErrorContext } from './errors';

export type SqlValue = string | number | boolean | null | undefined;
/** Values for "?" placeholders in their order, or for "@name" placeholders by name. */
export type SqlValues = readonly SqlValue[] | Readonly<Record<string, SqlValue>>;

/** An SQL statement, or a list of statements for one transaction. */
export interface DbQueryRequest {
  readonly query: string | readonly string[];
  /** Values of the statement; for a list, one set for each statement in the same order. */
  readonly bindParams?: SqlValue | SqlValues | readonly SqlValues[];
  readonly pointer?: ErrorContext;
}

/** Result of statements that change data, such as INSERT. A SELECT returns its rows instead. */
export interface SqlSummary {
  /** Number of changed rows; for a list of statements, the number of statements. */
  readonly changes: number;
  /** Undefined for a list of statements. */
  readonly lastInsertRowid?: number;
}

/** Rows of one query as arrays, so that the column names are sent only once. */
export interface PackedRows {
  readonly columns: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
}
