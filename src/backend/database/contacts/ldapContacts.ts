import { AddressBookType } from '../../../constants/addressBooks';
import { contactId } from '../../../shared/contacts/contactIds';
import type { LdapAttribute, LdapEntry, LocalContact } from '../../../types/contacts';
import type { Row } from '../schema';
import { insertRow, IN_JSON_LIST, saveRow } from '../statements';
import type { Store } from '../Store';
import { trySavepoint } from '../trySavepoint';
import { ensureFolders, type KnownFolders, readFolders } from './ldapFolders';

/** LDAP attributes, in lower case, and the columns that store their first values. */
const COLUMNS: Readonly<Record<string, string>> = {
  modifytimestamp: 'modifyTimeStamp',
  company: 'organization',
  o: 'organization',
  cn: 'cn',
  title: 'title',
  department: 'organizationUnit',
  description: 'description',
  photo: 'photo',
};

/** Attributes with several values, each stored in a row of its own. */
const LISTS = [
  {
    table: 'tblLdapTelephone',
    types: ['telephonenumber', 'mobile', 'homephone'],
    rowOf: (type: string, number: string) => ({ type, number }),
  },
  {
    table: 'tblLdapEmail',
    types: ['mail', 'msexchconferencemailboxbl'],
    rowOf: (type: string, email: string) => ({ type, email }),
  },
  {
    table: 'tblLdapAddress',
    types: ['streetaddress', 'homepostaladdress'],
    rowOf: (type: string, address: string) => ({ type, address }),
  },
  {
    table: 'tblLdapCertificate',
    types: ['usercertificate', 'usersmimecertificate', 'msdrm-identitycertificate'],
    rowOf: (_: string, x509: string) => ({ x509 }),
  },
] as const;

/** The name in lower case without options: some servers send "userCertificate;binary". */
const nameOf = (type: string): string => type.toLowerCase().replace(/;.*$/s, '');

const textOf = (value: string | Uint8Array): string =>
  typeof value === 'string' ? value : Buffer.from(value).toString('base64');

/** Returns a directory contact with its addresses, phone numbers and certificates. */
export function getLdapContact(store: Store, id: number): LocalContact {
  const person = store.row<Row<'tblLdapUser'>>('SELECT * FROM tblLdapUser WHERE id = ?', id);
  if (!person) throw new Error(`Контакт с идентификатором ${id} не найден`);
  const valuesOf = (column: string, table: string): string[] =>
    store
      .rows<{ value: string }>(`SELECT ${column} AS value FROM ${table} WHERE contactId = ? ORDER BY id`, id)
      .map(({ value }) => value);
  const emails = valuesOf('email', 'tblLdapEmail');
  const { name, organization, organizationUnit, title, description, photo, isInTheBasket } = person;
  return {
    id: contactId(AddressBookType.LDAP, id),
    type: AddressBookType.LDAP,
    name,
    organization,
    organizationUnit,
    title,
    note: description,
    photo: photo && `data:image/jpeg;base64,${photo}`,
    email: emails[0],
    emailArr: emails.map((value) => ({ value })),
    mobileNumber: valuesOf('number', 'tblLdapTelephone').map((value) => ({ value })),
    address: valuesOf('address', 'tblLdapAddress')[0],
    certificates: valuesOf('x509', 'tblLdapCertificate').map((x509) => ({ x509 })),
    isInTheBasket: isInTheBasket === 1,
  };
}

const ENTRIES_AT_ONCE = 200;

/** Inserts or updates directory entries. Entries that cannot be stored are logged. Returns the number of stored entries. */
export function ldapUpdateContacts(store: Store, entries: readonly LdapEntry[], profileId: number): number {
  let stored = 0;
  for (let start = 0; start < entries.length; start += ENTRIES_AT_ONCE)
    store.transaction(() => {
      let folders = readFolders(store, profileId);
      for (const entry of entries.slice(start, start + ENTRIES_AT_ONCE)) {
        const result = trySavepoint(store, () => storeEntry(store, entry, folders));
        if (result.status === 'fulfilled') {
          stored++;
          continue;
        }
        console.error(`A directory entry is not stored (${entry.dn}):`, result.reason);
        // The rollback has also deleted the organizational units that were created for this entry, so read the list of units
        // again.
        folders = readFolders(store, profileId);
      }
    });
  return stored;
}

/**
 * Deletes contacts that are no longer in the directory (`entries`), and organizational units that contain none of its entries.
 */
export function deleteOtherLdapContacts(
  store: Store,
  entries: readonly Pick<LdapEntry, 'dn' | 'path'>[],
  profileId: number,
): void {
  const used = new Set<string>();
  for (const { path } of entries)
    for (
      let unit = path.toLowerCase();
      unit && !used.has(unit);
      unit = unit.slice(0, Math.max(unit.lastIndexOf('/'), 0))
    )
      used.add(unit);
  store.transaction(() => {
    const unused = [...readFolders(store, profileId).paths.values()].filter(
      (path) => !used.has(path.toLowerCase()),
    );
    const listed = (texts: readonly string[]): string => JSON.stringify(texts);
    store.run(
      `DELETE FROM tblLdapFolders WHERE adressBookId = ? AND path ${IN_JSON_LIST}`,
      profileId,
      listed(unused),
    );
    const others = `DELETE FROM tblLdapUser WHERE adressBookId = ? AND dn NOT ${IN_JSON_LIST}`;
    store.run(others, profileId, listed(entries.map(({ dn }) => dn)));
  });
}

function storeEntry(store: Store, entry: LdapEntry, folders: KnownFolders): void {
  const { dn, cn } = entry;
  const { adressBookId } = folders;
  const parent = ensureFolders(store, entry.path, folders);
  const attributes = entry.attributes.map(({ type, vals }) => ({ type, vals: vals.map(textOf) }));
  const known = store.row<{ id: number }>(
    'SELECT id FROM tblLdapUser WHERE adressBookId = ? AND dn = ?',
    adressBookId,
    dn,
  );
  const contactId = saveRow(store, 'tblLdapUser', {
    ...firstValues(attributes),
    dn,
    adressBookId,
    parent,
    name: cn,
    other: JSON.stringify(attributes),
    ...known,
  });
  for (const { table } of LISTS) store.run(`DELETE FROM ${table} WHERE contactId = ?`, contactId);
  addLists(store, { contactId, adressBookId }, attributes);
}

type Texts = readonly (LdapAttribute & { readonly vals: readonly string[] })[];

function addLists(
  store: Store,
  person: { readonly contactId: number; readonly adressBookId: number | null },
  attributes: Texts,
): void {
  for (const { table, types, rowOf } of LISTS)
    for (const { type, vals } of attributes)
      if ((types as readonly string[]).includes(nameOf(type)))
        for (const value of vals) insertRow(store, table, { ...rowOf(type, value), ...person });
}

/**
 * Restores addresses, numbers and certificates of directory contacts from the column `other`, which holds the whole LDAP entry.
 * In earlier versions, contacts lost them when the user deleted or restored them.
 */
export function restoreContactDetails(store: Store): void {
  const holders = LISTS.map(({ table }) => `SELECT contactId FROM ${table} WHERE contactId IS NOT NULL`);
  const bare = store.rows<{ id: number }>(
    `SELECT id FROM tblLdapUser WHERE other > '' AND id NOT IN (${holders.join(' UNION ')})`,
  );
  for (const { id } of bare) {
    const { other, adressBookId } = store.row<Row<'tblLdapUser'>>(
      'SELECT other, adressBookId FROM tblLdapUser WHERE id = ?',
      id,
    )!;
    const result = trySavepoint(store, () => {
      const attributes = JSON.parse(other!) as LdapAttribute[];
      const texts = attributes.map(({ type, vals }) => ({ type, vals: vals.map(textOf) }));
      addLists(store, { contactId: id, adressBookId }, texts);
    });
    if (result.status === 'rejected') console.error(`Directory entry ${id} is not restored:`, result.reason);
  }
}

/** Columns without an attribute are set to null, because the value was deleted from the directory. */
function firstValues(attributes: Texts): object {
  const filled = attributes.flatMap(({ type, vals: [first] }) => {
    const column = COLUMNS[nameOf(type)];
    return column && first !== undefined ? [[column, first]] : [];
  });
  const empty = Object.values(COLUMNS).map((column) => [column, null]);
  return Object.fromEntries([...empty, ...filled]) as object;
}
