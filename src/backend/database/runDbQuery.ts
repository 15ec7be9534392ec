import type { DbQueryRequest } from '../../types/dbQuery';
import type { RunResult, Store, Values } from './Store';

const QUERY = /^\s*(SELECT|PRAGMA\s+table_info)\b/i;
const COMMAND = /^\s*(INSERT|REPLACE|UPDATE|DELETE)\b/i;
/** A WITH clause can begin both queries and commands. */
const EITHER = /^\s*WITH\b/i;
const CHANGE_INSIDE = /\b(INSERT\s+INTO|REPLACE\s+INTO|UPDATE\s+\S+\s+SET|DELETE\s+FROM)\b/i;

/** Throws if the statement is neither a query nor a command. */
function isCommand(text: string): boolean {
  if (COMMAND.test(text)) return true;
  if (EITHER.test(text)) return CHANGE_INSIDE.test(text);
  if (QUERY.test(text)) return false;
  // Other statements could attach a file or change settings of the database.
  throw new Error(`A statement of this kind is not run: ${text.trimStart().split(/\s/)[0]}`);
}

/**
 * Runs statements that the page has sent. Returns the rows of a query or the summary of a command. The connection seals passwords
 * when they are written and opens them when they are read.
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
