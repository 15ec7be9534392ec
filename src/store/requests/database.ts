import { unpackRows } from '../../shared/packRows';
import type { DbQueryRequest, PackedRows, SqlSummary, SqlValue, SqlValues } from '../../types/dbQuery';
import type { ErrorContext } from '../../types/errors';
import { requestMain } from './requestMain';

/** Returns the rows of a query. `bindParams` are the values for its "?" placeholders. Rejects with a list of errors. */
export async function queryDatabase<Row>(
  query: string,
  bindParams?: SqlValues,
  pointer?: ErrorContext,
): Promise<Row[]> {
  const result = await requestMain('dbQuery', { query, bindParams, pointer });
  return (Array.isArray(result) ? result : unpackRows(result as PackedRows)) as Row[];
}

/** Runs a single SQL command, or several in one transaction. */
export function changeDatabase(
  commands: readonly { readonly query: string; readonly values?: readonly SqlValue[] }[],
  pointer?: ErrorContext,
): Promise<SqlSummary> {
  const [first, ...others] = commands;
  const request: DbQueryRequest =
    first && others.length === 0
      ? { query: first.query, bindParams: first.values, pointer }
      : {
          query: commands.map(({ query }) => query),
          bindParams: commands.map(({ values = [] }) => values),
          pointer,
        };
  return requestMain('dbQuery', request) as Promise<SqlSummary>;
}
