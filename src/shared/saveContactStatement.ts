import type { SqlValue } from '../types/dbQuery';
import { contactRowId } from './contactIds';
import { storedJson } from './storedJson';

interface ColumnInfo {
  readonly name: string;
}

/** The keys of a record that have a column; what only the interface needs is not stored. */
export function getObjectKeysByTableSchema(record: object, columns: readonly ColumnInfo[]): string[] {
  const names = new Set(columns.map(({ name }) => name));
  return Object.keys(record).filter((key) => names.has(key));
}

const LISTS = ['emailArr', 'mobileNumber', 'certificates'];

function asStored(key: string, value: unknown): SqlValue {
  if (key === 'isInTheBasket') return value ? 1 : 0;
  if (value === null) return null;
  // A contact that was read from its row may still hold the text.
  if (LISTS.includes(key)) return typeof value === 'string' ? value : storedJson(value);
  // Dates are stored as ISO texts: they are read back as dates, in any time zone.
  return value instanceof Date ? value.toISOString() : (value as SqlValue);
}

/**
 * The statement that stores a contact. What the record does not name stays as it is in a contact that is stored already;
 * null empties a column. A contact without an id is a new one.
 */
export function saveContactStatement(
  table: 'local_contacts' | 'tblLdapUser',
  contact: object,
  columns: readonly ColumnInfo[],
): { readonly text: string; readonly values: readonly SqlValue[] } {
  const record = contact as Readonly<Record<string, unknown>>;
  const id = record.id ? contactRowId(record.id as number | string) : null;
  const keys = getObjectKeysByTableSchema(record, columns).filter(
    (key) => key !== 'id' && record[key] !== undefined,
  );
  const names = ['id', ...keys].map((key) => `"${key}"`);
  const values = [id, ...keys.map((key) => asStored(key, record[key]))];
  const set = (value: (name: string) => string) => names.map((name) => `${name} = ${value(name)}`).join(', ');
  // A contact of a directory always has its name there, which a record need not hold: an insert would be refused.
  if (id && table === 'tblLdapUser')
    return { text: `UPDATE tblLdapUser SET ${set(() => '?')} WHERE id = ?`, values: [...values, id] };
  return {
    text: `INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})
      ON CONFLICT (id) DO UPDATE SET ${set((name) => `excluded.${name}`)}`,
    values,
  };
}
