import type { DbQueryRequest } from '../../types/dbQuery';
import type { RunResult, Store, Values } from './Store';

const QUERY = /^\s*(SELECT|PRAGMA\s+table_info)\b/i;
const COMMAND = /^\s*(INSERT|REPLACE|UPDATE|DELETE)\b/i;
/** Begins with a list of named results; what follows them tells which it is. */
const EITHER = /^\s*WITH\b/i;
const CHANGE_INSIDE = /\b(INSERT\s+INTO|REPLACE\s+INTO|UPDATE\s+\S+\s+SET|DELETE\s+FROM)\b/i;

/** Refuses what is neither a query nor a command. */
function isCommand(text: string): boolean {
  if (COMMAND.test(text)) return true;
  if (EITHER.test(text)) return CHANGE_INSIDE.test(text);
  if (QUERY.test(text)) return false;
  // Other kinds of statements could attach a file, or change how the database works.
  throw new Error(`A statement of this kind is not run: ${text.trimStart().split(/\s/)[0]}`);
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
    query.forEach(isCommand);
    return store.executeCommand(
      query.map((text, index) => ({ text, values: sets[index] })),
      true,
    );
  }
  const values = bindParams === undefined ? [] : [bindParams as Values];
  return isCommand(query)
    ? store.executeCommand(query, true, ...values)
    : store.executeQuery(query, true, ...values);
}
