import type { AssertEmpty } from '../../../shared/assertNever';
import type {
  CardDavAccount,
  CardDavAddressBook,
  CardDavContact,
  LdapProfile,
  StoredLocalContact,
} from '../../../types/contacts';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MailFolder } from '../../../types/mailFolder';
import type { StoredAttachment } from '../../../types/messageAttachment';
import type { PreviewRow } from '../../../types/messagePreview';
import { CONTACT_TABLES } from './contactTables';
import { MAIL_TABLES } from './mailTables';
import { SETTINGS_TABLES } from './settingsTables';
import { UNUSED_TABLES } from './unusedTables';

export { JOURNAL_KEYS } from './unusedTables';
export { createIndexes, createTable, quoted, type Table } from './table';

/**
 * All tables of the database, except the search index (`search/searchTables.ts`). Tables, columns and indexes may be added, and
 * indexes may be changed. Existing tables and columns are a file format and must not change.
 */
export const TABLES = { ...SETTINGS_TABLES, ...MAIL_TABLES, ...UNUSED_TABLES, ...CONTACT_TABLES };

export type TableName = keyof typeof TABLES;
export type ColumnOf<T extends TableName> = keyof (typeof TABLES)[T]['columns'] & string;

/** Columns that are declared as numbers but hold text in all files. */
type HoldsText = 'imapConnectionType' | 'smtpConnectionType' | 'serverUrl';

type ValueOf<Column, Declaration> = Column extends HoldsText
  ? string
  : Declaration extends `INTEGER${string}` | `BOOLEAN${string}`
    ? number
    : Declaration extends `BLOB${string}`
      ? Uint8Array
      : string;

/** A row of the table as "SELECT *" returns it. */
export type Row<T extends TableName> = {
  -readonly [C in ColumnOf<T>]: (typeof TABLES)[T]['columns'][C] extends infer Declaration
    ? Declaration extends `${string}${'NOT NULL' | 'PRIMARY KEY'}${string}`
      ? ValueOf<C, Declaration>
      : ValueOf<C, Declaration> | null
    : never;
};

/** Names that are only in the table or only in `Fields`. */
type Difference<T extends TableName, Fields> =
  Exclude<ColumnOf<T>, keyof Fields> | Exclude<keyof Fields, ColumnOf<T>>;

/** Columns of the table `CardDavContact` that the type of the same name does not have. */
type OfCards = Readonly<Record<'id' | 'etag' | 'addressBookId' | 'cdAccount', unknown>>;

/** Checks at compile time that record types match their tables: a field without a column would silently not be stored. */
export type RowsAreComplete = [
  AssertEmpty<Difference<'MailAccount', MailAccountProfile>>,
  AssertEmpty<Difference<'Preview', PreviewRow>>,
  AssertEmpty<Difference<'Folder', MailFolder>>,
  AssertEmpty<Difference<'Attachment', Omit<StoredAttachment, 'file'>>>,
  AssertEmpty<Difference<'local_contacts', Omit<StoredLocalContact, 'type' | 'adressBookId'>>>,
  AssertEmpty<Difference<'ldap_connection_params', LdapProfile>>,
  AssertEmpty<Difference<'CardDavAccount', CardDavAccount>>,
  AssertEmpty<Difference<'CardDavAddressBook', CardDavAddressBook>>,
  AssertEmpty<Difference<'CardDavContact', Omit<CardDavContact, 'eTag' | 'isUnfinished'> & OfCards>>,
  // The photo of a CardDAV contact is part of its vCard.
  AssertEmpty<Exclude<ColumnOf<'local_contacts'>, ColumnOf<'CardDavContact'> | 'photo'>>,
];
