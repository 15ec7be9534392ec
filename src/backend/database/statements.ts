import { ONE_HOUR } from '../../constants';
import { quoted, TABLES, type TableName } from './schema';
import type { Store, Value, Values } from './Store';

/**
 * Returns the keys of a record that are columns of the table. Records come from the page and from web services, so no other key
 * may become part of a statement. Values are always bound as "@name".
 */
const columnsIn = (table: TableName, params: object): string[] =>
  Object.keys(params).filter((key) => Object.hasOwn(TABLES[table].columns, key));

const filledIn = (table: TableName, params: object): string[] => {
  const values = params as Record<string, unknown>;
  return columnsIn(table, params).filter((key) => (values[key] ?? false) !== false);
};

const assignments = (columns: readonly string[]): string =>
  columns.map((column) => `${quoted(column)} = @${column}`).join(', ');

const valueLists = (columns: readonly string[]) => ({
  fields: columns.map(quoted).join(', '),
  values: columns.map((column) => `@${column}`).join(', '),
});

/** Returns the lists of columns and values for an INSERT, without keys whose value is undefined, null or false. */
export const paramsToQueryString = (table: TableName, params: object): { fields: string; values: string } =>
  valueLists(filledIn(table, params));

/** Returns the assignments for an UPDATE, without keys whose value is undefined, null or false. */
export const paramsToUpdateString = (table: TableName, params: object): string =>
  assignments(filledIn(table, params));

/** Matches a list of any length, which is bound as one JSON text. So the statement stays the same and is prepared only once. */
export const IN_JSON_LIST = 'IN (SELECT value FROM json_each(?))';

/**
 * SQL condition: the time `notBefore` has come. Delays are shorter than an hour, so a time further ahead means that the clock was
 * set back, and counts as due.
 */
export const IS_DUE = `coalesce(notBefore, 0) NOT BETWEEN @now + 1 AND @now + ${ONE_HOUR}`;

/** Whether the query finds a row. Throws if the query fails, as false would be a wrong answer. */
export const hasRow = (store: Store, query: string, ...values: (Value | Values)[]): boolean =>
  store.rows(query, ...values).length > 0;

/** Inserts the columns that `params` has, including null values. Returns the id of the row. */
export function insertRow(store: Store, table: TableName, params: object): number {
  const { fields, values } = valueLists(columnsIn(table, params));
  const insert = `INSERT INTO ${quoted(table)} (${fields}) VALUES (${values})`;
  return store.run(insert, params).lastInsertRowid;
}

/** Updates the columns that `params` has, including null values. Returns the number of changed rows. */
export function updateRow<Row extends { readonly id: number }>(
  store: Store,
  table: TableName,
  params: Row,
): number {
  const update = `UPDATE ${quoted(table)} SET ${assignments(columnsIn(table, params))} WHERE id = @id`;
  return store.run(update, params).changes;
}

/**
 * Updates the row with the id of `params`, or inserts a new one. Returns the id. Columns that `params` does not have are not
 * changed, and rows that refer to this one are kept.
 */
export function saveRow<Row extends { readonly id?: number | null }>(
  store: Store,
  table: TableName,
  params: Row,
): number {
  return store.transaction(() => {
    const { id } = params;
    return id && updateRow(store, table, { ...params, id }) > 0 ? id : insertRow(store, table, params);
  });
}
