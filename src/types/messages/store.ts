import type { DbQueryRequest, PackedRows, SqlSummary } from '../dbQuery';

/** Database requests of a page. */
export interface StoreRequests {
  /** Returns the rows of a query (as `PackedRows` if there are many), or the summary of a change. */
  dbQuery(request: DbQueryRequest): unknown[] | PackedRows | SqlSummary | undefined;
}
