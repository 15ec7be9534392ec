import { storedJson } from '../../../shared/storedJson';
import type { LocalContact } from '../../../types/contacts';
import { quoted, TABLES, type TableName } from '../schema';
import type { Command } from '../Store';

/** Statements over the table of local contacts, for callers that run several of them in one transaction. */

/** Tables are named by the program, never by a caller from outside. */
function tableName(table: TableName): string {
  if (!Object.hasOwn(TABLES, table)) throw new Error(`No such table: ${String(table)}`);
  return quoted(table);
}

interface ColumnInfo {
  readonly name: string;
}

export const getTableSchemaQuery = (table: TableName): string => `PRAGMA table_info(${tableName(table)})`;

export const getLastIdInTableQuery = (table: TableName): string =>
  `SELECT id FROM ${tableName(table)} ORDER BY id DESC LIMIT 1`;

/** The e-mail lists of the contacts that are not in the basket. */
export const getEmailArrayInTableQuery = (table: TableName): string =>
  `SELECT emailArr, id FROM ${tableName(table)} WHERE coalesce(isInTheBasket, 0) = 0 ORDER BY id`;

export const getObjectKeysByTableSchema = (record: object, columns: readonly ColumnInfo[]): string[] => {
  const names = new Set(columns.map(({ name }) => name));
  return Object.keys(record).filter((key) => names.has(key));
};

const AS_STORED: Readonly<Record<string, (value: unknown) => unknown>> = {
  id: (value) => Number.parseInt(String(value), 10),
  emailArr: (value) => JSON.stringify(value),
  mobileNumber: (value) => JSON.stringify(value),
  certificates: (value) => storedJson(value),
  isInTheBasket: (value) => (value ? 1 : 0),
};

/**
 * Stores contacts: one statement for one contact, a list for several. What a record does not name stays as it is in a
 * contact that is stored already; null empties a column. A contact without an id is a new one.
 */
export function saveLocalContactQuery(
  contacts: readonly LocalContact[],
  columns: readonly ColumnInfo[],
): Command | Command[] {
  const commands = contacts.map((contact) => {
    const fields = getObjectKeysByTableSchema(contact, columns).flatMap((key) => {
      const value = (contact as Record<string, unknown>)[key];
      if (value === undefined || (key === 'id' && !value)) return [];
      return [[key, value === null ? null : (AS_STORED[key]?.(value) ?? value)] as const];
    });
    const names = fields.map(([key]) => quoted(key));
    const changes = names.filter((name) => name !== '"id"').map((name) => `${name} = excluded.${name}`);
    return {
      text: `INSERT INTO local_contacts (${names.join(', ')}) VALUES (${fields.map(([key]) => `@${key}`).join(', ')})
        ON CONFLICT (id) DO ${changes.length > 0 ? `UPDATE SET ${changes.join(', ')}` : 'NOTHING'}`,
      values: Object.fromEntries(fields),
    };
  });
  return commands.length === 1 ? commands[0]! : commands;
}

/** Deletes contacts and their places in groups. */
export const deleteLocalContactQuery = (ids: readonly (number | string)[]): Command[] =>
  ids.flatMap((id) => {
    const values = [Number.parseInt(String(id), 10)];
    return [
      { text: 'DELETE FROM local_contacts WHERE id = ?', values },
      { text: 'DELETE FROM GroupByContact WHERE contactId = ?', values },
    ];
  });
