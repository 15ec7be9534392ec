import type { DbQueryRequest, PackedRows, SqlSummary } from '../dbQuery';

/** What a page asks of the database. */
export interface StoreRequests {
  /** Rows of a query, many of them packed, or the summary of a command. */
  dbQuery(request: DbQueryRequest): unknown[] | PackedRows | SqlSummary | undefined;
}
