import { CONTACT_TABLES } from './contactTables';
import { MAIL_TABLES } from './mailTables';
import { SETTINGS_TABLES } from './settingsTables';
import { UNUSED_TABLES } from './unusedTables';

export { JOURNAL_KEYS } from './unusedTables';
export { createIndexes, createTable, quoted, type Table } from './table';

/** The whole database file. Names and declarations are a file format; more indexes may be added. */
export const TABLES = { ...SETTINGS_TABLES, ...MAIL_TABLES, ...UNUSED_TABLES, ...CONTACT_TABLES };

export type TableName = keyof typeof TABLES;
export type ColumnOf<T extends TableName> = keyof (typeof TABLES)[T]['columns'] & string;

/** Declared as numbers, yet text is what older and newer files hold there. */
type HoldsText = 'imapConnectionType' | 'smtpConnectionType' | 'serverUrl';

type ValueOf<Column, Declaration> = Column extends HoldsText
  ? string
  : Declaration extends `INTEGER${string}` | `BOOLEAN${string}`
    ? number
    : Declaration extends `BLOB${string}`
      ? Uint8Array
      : string;

/** A row of the table as a query with "SELECT *" gives it. */
export type Row<T extends TableName> = {
  -readonly [C in ColumnOf<T>]: (typeof TABLES)[T]['columns'][C] extends infer Declaration
    ? Declaration extends `${string}${'NOT NULL' | 'PRIMARY KEY'}${string}`
      ? ValueOf<C, Declaration>
      : ValueOf<C, Declaration> | null
    : never;
};
