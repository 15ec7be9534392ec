import type { SqlValue } from '../../types/dbQuery';
import type { DateOrIso } from '../../types/fileInfo';
import { storedBirthday } from './birthday';
import { contactRowId } from './contactIds';
import { storedJson } from '../storedJson';

interface ColumnInfo {
  readonly name: string;
}

/** Returns the keys of a record that have a column. Other properties exist only in the window and are not stored. */
export function getObjectKeysByTableSchema(record: object, columns: readonly ColumnInfo[]): string[] {
  const names = new Set(columns.map(({ name }) => name));
  return Object.keys(record).filter((key) => names.has(key));
}

const LISTS = ['emailArr', 'mobileNumber', 'certificates'];

function asStored(key: string, value: unknown): SqlValue {
  if (key === 'isInTheBasket') return value ? 1 : 0;
  if (value === null) return null;
  // The lists of a contact that was just read from the database are still JSON text.
  if (LISTS.includes(key)) return typeof value === 'string' ? value : storedJson(value);
  const stored = key === 'birthday' ? storedBirthday(value as DateOrIso) : undefined;
  return stored ?? (value as SqlValue);
}

type Table = 'local_contacts' | 'NewContact' | 'tblLdapUser';

interface Statement {
  readonly text: string;
  readonly values: readonly SqlValue[];
}

/** Returns the columns that a record sets, with their stored values. */
function storedColumns(
  contact: object,
  columns: readonly ColumnInfo[],
): readonly (readonly [string, SqlValue])[] {
  const record = contact as Readonly<Record<string, unknown>>;
  return getObjectKeysByTableSchema(record, columns)
    .filter((key) => key !== 'id' && record[key] !== undefined)
    .map((key) => [`"${key}"`, asStored(key, record[key])]);
}

const assignments = (names: readonly string[], value: (name: string) => string): string =>
  names.map((name) => `${name} = ${value(name)}`).join(', ');

/** Updates a stored contact, if it still exists. Undefined properties keep their stored value, and null clears it. */
export function changeContactStatement(
  table: Table,
  contact: { readonly id: number | string },
  columns: readonly ColumnInfo[],
): Statement {
  const id = contactRowId(contact.id);
  const stored = [['"id"', id] as const, ...storedColumns(contact, columns)];
  const names = stored.map(([name]) => name);
  return {
    text: `UPDATE ${table} SET ${assignments(names, () => '?')} WHERE id = ?`,
    values: [...stored.map(([, value]) => value), id],
  };
}

/** Updates a contact, or inserts it if it has no id or is not in the table. */
export function saveContactStatement(
  table: Table,
  contact: { readonly id?: number | string },
  columns: readonly ColumnInfo[],
): Statement {
  const { id } = contact;
  const stored = [['"id"', id ? contactRowId(id) : null] as const, ...storedColumns(contact, columns)];
  const names = stored.map(([name]) => name);
  return {
    text: `INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})
      ON CONFLICT (id) DO UPDATE SET ${assignments(names, (name) => `excluded.${name}`)}`,
    values: stored.map(([, value]) => value),
  };
}
