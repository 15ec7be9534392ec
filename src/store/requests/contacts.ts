import { AddressBookType } from '../../constants/addressBooks';
import { storedJson } from '../../shared/storedJson';
import type { SqlSummary } from '../../types/dbQuery';
import type { ContactGroup, LdapProfile, LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import { buildInsertFieldsAndValues } from './buildInsertFieldsAndValues';
import { changeDatabase, queryDatabase } from './database';
import { requestMain } from './requestMain';

const service = 'Контакты';
const SAVING = { service, operation: 'Сохранение в базу данных' };
const DELETING = { service, operation: 'Удаление из базы данных' };
const READING = { service, operation: 'Получение из базы данных' };

/** The interface's id of a contact begins with the number of its row: "12.local". */
type ContactId = string | number;
const rowId = (id: ContactId): number => Number.parseInt(String(id), 10);

interface Column {
  readonly name: string;
}

export async function getTableSchema(table: 'local_contacts' | 'tblLdapUser'): Promise<Column[]> {
  const columns = await queryDatabase<Column>('SELECT * FROM pragma_table_info(?)', [table], READING);
  if (columns.length === 0)
    throw [{ ...READING, title: 'Не удалось обработать запрос', text: `Нет таблицы ${table}` }];
  return columns;
}

/** The keys of a record that have a column; what only the interface needs is not stored. */
export const getObjectKeysByTableSchema = (record: object, columns: readonly Column[]): string[] =>
  Object.keys(record).filter((key) => columns.some(({ name }) => name === key));

/**
 * Replaces the whole row without deleting it first: the rows of other tables that belong to it would go along.
 * Columns that the record has no value for are emptied.
 */
function upsert(table: string, columns: readonly Column[], record: object) {
  const { fields, values } = buildInsertFieldsAndValues(record);
  const changes = columns.filter(({ name }) => name !== 'id').map(({ name }) => `${name} = excluded.${name}`);
  const marks = values.map(() => '?').join(', ');
  const query = `INSERT INTO ${table} (${fields}) VALUES (${marks}) ON CONFLICT (id) DO UPDATE SET ${changes.join(', ')}`;
  return { query, values };
}

async function saveContacts(
  table: 'local_contacts' | 'tblLdapUser',
  contacts: readonly object[],
  asStored: (record: Record<string, unknown>) => object,
): Promise<SqlSummary> {
  const columns = await getTableSchema(table);
  const commands = contacts.map((contact) => {
    const known = getObjectKeysByTableSchema(contact, columns);
    const record = Object.fromEntries(known.map((key) => [key, (contact as Record<string, unknown>)[key]]));
    return upsert(table, columns, {
      ...asStored(record),
      id: record.id ? rowId(record.id as ContactId) : undefined,
      isInTheBasket: record.isInTheBasket ? 1 : 0,
    });
  });
  return changeDatabase(commands, SAVING);
}

/** A list as its JSON text; what is absent stays absent. */
const listText = (value: unknown): string | undefined => (value ? storedJson(value) : undefined);

/** For one contact the answer tells the row that it got. */
export const saveLocalContactsToDb = (contacts: readonly LocalContact[]): Promise<SqlSummary> =>
  saveContacts('local_contacts', contacts, (record) => ({
    ...record,
    emailArr: listText(record.emailArr),
    mobileNumber: listText(record.mobileNumber),
    certificates: listText(record.certificates),
  }));

export const saveLdapContactsToDb = (contacts: readonly object[]): Promise<SqlSummary> =>
  saveContacts('tblLdapUser', contacts, (record) => record);

/** The contacts leave their groups, too. */
export async function deleteLocalContactsFromDb(ids: readonly ContactId[]): Promise<true> {
  const commands = ids.map(rowId).flatMap((id) => [
    { query: 'DELETE FROM local_contacts WHERE id = ?', values: [id] },
    { query: 'DELETE FROM GroupByContact WHERE contactId = ?', values: [id] },
  ]);
  await changeDatabase(commands, DELETING);
  return true;
}

export async function deleteLdapContactsFromDb(ids: readonly ContactId[]): Promise<true> {
  const commands = ids.map((id) => ({ query: 'DELETE FROM tblLdapUser WHERE id = ?', values: [rowId(id)] }));
  await changeDatabase(commands, DELETING);
  return true;
}

/** A list that cannot be read is left out; the contact itself is not lost for it. */
function listOf(contact: string, name: string, text: unknown): object {
  if (typeof text !== 'string') return {};
  try {
    return { [name]: JSON.parse(text) as unknown };
  } catch (error) {
    console.error(`${name} of the contact ${contact}:`, error);
    return {};
  }
}

export async function loadLocalContacts(): Promise<LocalContact[]> {
  const rows = await queryDatabase<Record<string, unknown>>('SELECT * FROM local_contacts', [], READING);
  return rows.map(({ id, emailArr, mobileNumber, certificates, isInTheBasket, ...fields }) => {
    const contact = `${String(id)}.local`;
    return {
      ...fields,
      id: contact,
      ...listOf(contact, 'emailArr', emailArr),
      ...listOf(contact, 'mobileNumber', mobileNumber),
      ...listOf(contact, 'certificates', certificates),
      isInTheBasket: isInTheBasket === 1,
      type: AddressBookType.local,
    };
  });
}

/** The built-in address book comes first. */
export const loadLocalAddressBooks = (): Promise<Pick<ContactGroup, 'id' | 'name'>[]> =>
  requestMain('getLocalAddressBooks');

/** The groups directly inside an address book or group. */
export const loadAddressBookChildGroups = (id: number): Promise<ContactGroup[]> =>
  requestMain('getAddressBookChildGroups', id);

/** The contact leaves the group that it was in. */
export const requestPutContactIntoGroup = (contactId: ContactId, parentGroupId: number): Promise<void> =>
  requestMain('putContactIntoGroup', { contactId: rowId(contactId), parentGroupId });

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

/** Rejects with no list when the contact has none: that is no failure to tell of. */
export async function loadLdapContactCertificates(contactId: number): Promise<readonly PkiItem[]> {
  const query = 'SELECT x509 FROM tblLdapCertificate WHERE contactId = ?';
  const rows = await queryDatabase<PkiItem>(query, [contactId], READING);
  if (rows.length === 0) throw undefined;
  const { data, errorMsgs } = await requestMain('convertCertificate', { data: rows, type: 'x509toObject' });
  if (errorMsgs.length > 0) throw errorMsgs;
  return data as readonly PkiItem[];
}

export async function saveLdapConnectionProfile(profile: Partial<LdapProfile>): Promise<void> {
  const { fields, values } = buildInsertFieldsAndValues(profile);
  const marks = values.map(() => '?').join(', ');
  const query = `INSERT OR REPLACE INTO ldap_connection_params (${fields}) VALUES (${marks})`;
  await changeDatabase([{ query, values }], SAVING);
}

/** The address book goes with everything that came from its directory. */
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
