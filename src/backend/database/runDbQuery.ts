import type { RunResult, Store, Value, Values } from './Store';

/** A statement of the interface, or a list of them for one transaction. */
export interface DbQueryRequest {
  readonly query: string | readonly string[];
  /** Values of the statement; for a list, one set for each statement in the same order. */
  readonly bindParams?: Value | Values | readonly Values[];
  /** Section and operation named in the record of a failure. */
  readonly pointer?: { readonly service?: string; readonly operation?: string };
}

/**
 * Runs what a page has sent and gives the rows or the run summary; failures are thrown. Passwords need no care of
 * the caller: the store seals them on the way in and opens them on the way out.
 */
export function runDbQuery(
  store: Store,
  { query, bindParams }: DbQueryRequest,
): unknown[] | RunResult | undefined {
  if (typeof query !== 'string') {
    const sets = (bindParams ?? []) as readonly Values[];
    return store.executeCommand(
      query.map((text, index) => ({ text, values: sets[index] })),
      true,
    );
  }
  const values = bindParams === undefined ? [] : [bindParams as Value | Values];
  return /INSERT|DELETE|UPDATE/.test(query)
    ? store.executeCommand(query, true, ...values)
    : store.executeQuery(query, true, ...values);
}
