import { AddressBookType } from '../../constants/addressBooks';
import { SECTION } from '../../constants/sections';
import { addCertificates } from '../../shared/certificates/certificateLists';
import { contactId, contactRowId } from '../../shared/contacts/contactIds';
import { LISTED_COLUMNS, toLocalContact } from '../../shared/contacts/localContacts';
import { changeContactStatement, saveContactStatement } from '../../shared/contacts/saveContactStatement';
import type { SqlSummary } from '../../types/dbQuery';
import type { LdapContact, LdapProfile, LocalContact, StoredLocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import { changeDatabase, queryDatabase } from './database';
import { invokeBackend } from './invokeBackend';
import { requestMain } from './requestMain';

const service = SECTION.contacts;
const SAVING = { service, operation: 'Сохранение в базу данных' };
const DELETING = { service, operation: 'Удаление из базы данных' };
const READING = { service, operation: 'Получение из базы данных' };

interface Column {
  readonly name: string;
}

export async function getTableSchema(table: 'local_contacts' | 'tblLdapUser'): Promise<Column[]> {
  const columns = await queryDatabase<Column>('SELECT * FROM pragma_table_info(?)', [table], READING);
  if (columns.length === 0)
    throw [{ ...READING, title: 'Не удалось обработать запрос', text: `Нет таблицы ${table}` }];
  return columns;
}

type ContactId = string | number;

interface Saved {
  readonly id?: ContactId;
}

/**
 * Inserts or updates contacts. Undefined properties keep their stored values. If a single contact is updated, `lastInsertRowid`
 * is its row, and `changes` is 0 if the contact was deleted.
 */
async function saveContacts(
  table: 'local_contacts' | 'tblLdapUser',
  contacts: readonly Saved[],
): Promise<SqlSummary> {
  const columns = await getTableSchema(table);
  const statements = contacts.map(({ id, ...contact }) =>
    id
      ? changeContactStatement(table, { ...contact, id }, columns)
      : saveContactStatement(table, contact, columns),
  );
  const summary = await changeDatabase(
    statements.map(({ text, values }) => ({ query: text, values })),
    SAVING,
  );
  const [{ id } = {}, ...others] = contacts;
  return id && others.length === 0 ? { ...summary, lastInsertRowid: contactRowId(id) } : summary;
}

export const saveLocalContactsToDb = (contacts: readonly LocalContact[]): Promise<SqlSummary> =>
  saveContacts('local_contacts', contacts);

export const saveLdapContactsToDb = (
  contacts: readonly (Saved & Readonly<Record<string, unknown>>)[],
): Promise<SqlSummary> => saveContacts('tblLdapUser', contacts);

/** Also removes the contacts from their groups. */
export async function deleteLocalContactsFromDb(ids: readonly ContactId[]): Promise<true> {
  const commands = ids.map(contactRowId).flatMap((id) => [
    { query: 'DELETE FROM local_contacts WHERE id = ?', values: [id] },
    { query: 'DELETE FROM GroupByContact WHERE contactId = ?', values: [id] },
  ]);
  await changeDatabase(commands, DELETING);
  return true;
}

export async function deleteLdapContactsFromDb(ids: readonly ContactId[]): Promise<true> {
  const commands = ids.map((id) => ({
    query: 'DELETE FROM tblLdapUser WHERE id = ?',
    values: [contactRowId(id)],
  }));
  await changeDatabase(commands, DELETING);
  return true;
}

/** Larger results would block the main process, which has other requests to answer. */
const ROWS_PER_QUERY = 1000;

/** Returns all rows of a query, sorted by id. `query` must end with the name of the table. */
async function queryAll<Row extends { readonly id: number }>(query: string): Promise<Row[]> {
  const all: Row[] = [];
  for (;;) {
    const piece = `${query} WHERE id > ? ORDER BY id LIMIT ${ROWS_PER_QUERY}`;
    const rows = await queryDatabase<Row>(piece, [all.at(-1)?.id ?? 0], READING);
    all.push(...rows);
    if (rows.length < ROWS_PER_QUERY) return all;
  }
}

export const loadLocalContacts = async (): Promise<LocalContact[]> =>
  (await queryAll<StoredLocalContact>(`SELECT ${LISTED_COLUMNS} FROM local_contacts`)).map(toLocalContact);

/** Returns the people from all LDAP directories, without photos, certificates and other large data. */
export async function loadLdapContacts(): Promise<LdapContact[]> {
  const all = (column: string, table: string) =>
    `(SELECT json_group_array(json_array(type, ${column})) FROM ${table} WHERE contactId = tblLdapUser.id)`;
  const query = `SELECT id, adressBookId, name, parent, modifyTimeStamp, organization, organizationUnit, title,
      birthday, isInTheBasket,
      ${all('email', 'tblLdapEmail')} AS emails, ${all('number', 'tblLdapTelephone')} AS phones
    FROM tblLdapUser`;
  const rows = await queryAll<StoredPerson>(query);
  return rows.map(({ emails, phones, ...person }) => {
    const emailArr = valuesOf(emails).map(([, value]) => ({ value }));
    return {
      ...person,
      email: emailArr[0]?.value ?? null,
      emailArr,
      ...sortPhones(valuesOf(phones).map(([type, number]) => ({ type, number }))),
      type: AddressBookType.LDAP,
    };
  });
}

type StoredPerson = Omit<LdapContact, 'type' | 'email' | 'emailArr' | 'mobileNumber' | 'cityNumber'> & {
  readonly emails: string;
  readonly phones: string;
};

const valuesOf = (text: string) => JSON.parse(text) as readonly (readonly [type: string, value: string])[];

interface Phone {
  readonly type: string;
  readonly number: string;
}

/** Sorts phone numbers of any type: the first one that is not mobile is `cityNumber`, all others are in `mobileNumber`. */
export function sortPhones(phones: readonly Phone[]): Pick<LdapContact, 'mobileNumber' | 'cityNumber'> {
  const isMobile = ({ type }: Phone): boolean => type?.toLowerCase() === 'mobile';
  const [desk, ...others] = phones.filter((phone) => !isMobile(phone));
  return {
    mobileNumber: [...phones.filter(isMobile), ...others].map(({ number }) => ({ value: number })),
    cityNumber: desk?.number,
  };
}

export const loadLdapProfiles = (): Promise<LdapProfile[]> =>
  queryDatabase('SELECT * FROM ldap_connection_params', [], READING);

export const loadCardDavContacts = async (): Promise<LocalContact[]> =>
  (await invokeBackend('getCardDavContacts')).map((contact) => ({
    ...contact,
    id: contactId(AddressBookType.cardDav, contact.id!),
    isInTheBasket: !!contact.isInTheBasket,
  }));

export interface LdapFolder {
  readonly adressBookId: number;
  readonly name: string;
  readonly path: string;
}

export const loadLdapFolders = (): Promise<LdapFolder[]> =>
  queryDatabase('SELECT adressBookId, name, path FROM tblLdapFolders', [], READING);

export const loadLdapContactEmails = (contactId: number): Promise<{ type: string; email: string }[]> =>
  queryDatabase('SELECT type, email FROM tblLdapEmail WHERE contactId = ?', [contactId], READING);

export const loadLdapContactPhones = (contactId: number): Promise<{ type: string; number: string }[]> =>
  queryDatabase('SELECT type, number FROM tblLdapTelephone WHERE contactId = ?', [contactId], READING);

/** Rejects with undefined if the person has no certificates, because there is no error to show. */
export async function loadLdapContactCertificates(contactId: number): Promise<readonly PkiItem[]> {
  const query = 'SELECT x509 FROM tblLdapCertificate WHERE contactId = ?';
  const rows = await queryDatabase<PkiItem>(query, [contactId], READING);
  if (rows.length === 0) throw undefined;
  const { data, errorMsgs } = await requestMain('convertCertificate', { data: rows, type: 'x509toObject' });
  // Directories may contain other data beside the certificates. Errors about these are only in the journal, unless no certificate
  // can be read.
  if (errorMsgs.length > 0 && data.length === 0) throw errorMsgs;
  return addCertificates([], data as readonly PkiItem[]);
}

/** Settings that determine which entries the directory returns. */
const DECISIVE = ['serverUrl', 'port', 'searchBase', 'searchFilter', 'username'] as const;
const PROFILE_COLUMNS = [
  ...DECISIVE,
  'name',
  'password',
  'waitingTime',
  'resultsCount',
  'catalogAutoUpdate',
  'lastUpdate',
] as const satisfies (keyof LdapProfile)[];

/**
 * Stores the settings of an LDAP directory and returns its id. Missing properties keep their stored values. If a property in
 * `DECISIVE` changes, the next update downloads all entries, not only changed ones.
 */
export async function saveLdapConnectionProfile({ id, ...profile }: Partial<LdapProfile>): Promise<number> {
  const names = PROFILE_COLUMNS.filter((name) => profile[name] !== undefined);
  const columns = [...names, 'syncFailed'];
  const save = {
    query: `INSERT INTO ldap_connection_params (id, ${columns.join(', ')})
      VALUES (?, ${columns.map(() => '?').join(', ')})
      ON CONFLICT (id) DO UPDATE SET ${columns.map((name) => `${name} = excluded.${name}`).join(', ')}`,
    // The null resets `syncFailed`, because updates may work with the new settings.
    values: [id, ...names.map((name) => profile[name]), null],
  };
  if (!id) return (await changeDatabase([save], SAVING)).lastInsertRowid!;
  const decisive = DECISIVE.filter((name) => profile[name] !== undefined);
  const forgetMarks = {
    query: `UPDATE tblLdapFolders SET lastUpdate = NULL WHERE adressBookId = ? AND NOT EXISTS (
      SELECT 1 FROM ldap_connection_params
      WHERE ${['id = ?', ...decisive.map((name) => `coalesce(${name}, '') = coalesce(?, '')`)].join(' AND ')})`,
    values: [id, id, ...decisive.map((name) => profile[name])],
  };
  await changeDatabase([forgetMarks, save], SAVING);
  return id;
}

/** Deletes an LDAP address book with all data from its directory. */
export async function deleteLdapConnectionProfile(id: number): Promise<void> {
  const tables = ['Folders', 'Address', 'Certificate', 'Email', 'Telephone', 'User'].map(
    (name) => `tblLdap${name}`,
  );
  const commands = [
    { query: 'DELETE FROM ldap_connection_params WHERE id = ?', values: [id] },
    ...tables.map((table) => ({ query: `DELETE FROM ${table} WHERE adressBookId = ?`, values: [id] })),
  ];
  await changeDatabase(commands, DELETING);
}
