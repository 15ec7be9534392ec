import type { DbQueryRequest, SqlSummary } from '../dbQuery';

/** What a page asks of the database. */
export interface StoreRequests {
  /** Rows of a query, or the summary of a command. */
  dbQuery(request: DbQueryRequest): unknown[] | SqlSummary | undefined;
}
