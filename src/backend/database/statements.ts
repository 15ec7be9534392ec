import { ONE_HOUR } from '../../constants';
import { quoted, TABLES, type TableName } from './schema';
import type { Store, Value, Values } from './Store';

/**
 * Column lists made from a record's keys. Records come from the page and from web services, so only names of the
 * table's own columns become statement text; values are always bound as "@name".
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

/** The lists of an insert; keys whose value is absent, null or false are left out. */
export const paramsToQueryString = (table: TableName, params: object): { fields: string; values: string } =>
  valueLists(filledIn(table, params));

/** The assignments of an update, with the same keys left out. */
export const paramsToUpdateString = (table: TableName, params: object): string =>
  assignments(filledIn(table, params));

/** A list of any length, bound as one JSON text: the statement stays the same and is prepared once. */
export const LISTED = 'IN (SELECT value FROM json_each(?))';

/** For what is put off by some minutes. When it seems to be longer, the clock has been set back since. */
export const IS_DUE = `coalesce(notBefore, 0) NOT BETWEEN @now + 1 AND @now + ${ONE_HOUR}`;

/** Whether the query finds a row. A failure is thrown: "none" could be a wrong answer. */
export const hasRow = (store: Store, query: string, ...values: (Value | Values)[]): boolean =>
  store.rows(query, ...values).length > 0;

/** Inserts the columns that the record names, null included; gives the row's id. */
export function insertRow(store: Store, table: TableName, params: object): number {
  const { fields, values } = valueLists(columnsIn(table, params));
  const insert = `INSERT INTO ${quoted(table)} (${fields}) VALUES (${values})`;
  return store.run(insert, params).lastInsertRowid;
}

/** Writes the columns that the record names, null included, into the row that has its id; gives the rows changed. */
export function updateRow<Row extends { readonly id: number }>(
  store: Store,
  table: TableName,
  params: Row,
): number {
  const update = `UPDATE ${quoted(table)} SET ${assignments(columnsIn(table, params))} WHERE id = @id`;
  return store.run(update, params).changes;
}

/**
 * Updates the row that has the record's id, or inserts a new one; gives the id. Every column that the record names is
 * written, null included; the row's other columns, and the rows that refer to it, stay.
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
