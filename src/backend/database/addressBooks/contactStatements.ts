import { contactRowId } from '../../../shared/contacts/contactIds';
import { saveContactStatement } from '../../../shared/contacts/saveContactStatement';
import type { LocalContact } from '../../../types/contacts';
import { quoted, TABLES, type TableName } from '../schema';
import type { Command } from '../Store';

/** SQL statements for local contacts, for callers that run several of them in one transaction. */

/** Throws for unknown tables: a table name cannot be bound as a value, so it must not come from outside. */
function tableName(table: TableName): string {
  if (!Object.hasOwn(TABLES, table)) throw new Error(`No such table: ${String(table)}`);
  return quoted(table);
}

export const getTableSchemaQuery = (table: TableName): string => `PRAGMA table_info(${tableName(table)})`;

export const getLastIdInTableQuery = (table: TableName): string =>
  `SELECT id FROM ${tableName(table)} ORDER BY id DESC LIMIT 1`;

/** Selects the e-mail lists of all contacts except deleted ones (`isInTheBasket`). */
export const getEmailArrayInTableQuery = (table: TableName): string =>
  `SELECT emailArr, id FROM ${tableName(table)} WHERE coalesce(isInTheBasket, 0) = 0 ORDER BY id`;

/** Returns the statement that stores a contact, or a list of them for several contacts. */
export function saveLocalContactQuery(
  contacts: readonly LocalContact[],
  columns: readonly { readonly name: string }[],
): Command | Command[] {
  const commands = contacts.map((contact) => saveContactStatement('local_contacts', contact, columns));
  return commands.length === 1 ? commands[0]! : commands;
}

/** Returns the statements that delete contacts and remove them from their groups. */
export const deleteLocalContactQuery = (ids: readonly (number | string)[]): Command[] =>
  ids.flatMap((id) => {
    const values = [contactRowId(id)];
    return [
      { text: 'DELETE FROM local_contacts WHERE id = ?', values },
      { text: 'DELETE FROM GroupByContact WHERE contactId = ?', values },
    ];
  });
