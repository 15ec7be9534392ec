import { contactRowId } from '../../../shared/contacts/contactIds';
import { toLocalContact } from '../../../shared/contacts/localContacts';
import { saveContactStatement } from '../../../shared/contacts/saveContactStatement';
import type { LocalContact, StoredLocalContact } from '../../../types/contacts';
import { createTable, TABLES } from '../schema';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { getTableSchemaQuery } from './contactStatements';

export function getLocalContact(store: Store, id: number): LocalContact {
  const row = store.row<StoredLocalContact>('SELECT * FROM local_contacts WHERE id = ?', id);
  if (!row) throw new Error(`Контакт с идентификатором ${id} не найден`);
  return toLocalContact(row);
}

/** Returns the contacts in the order of `ids`, including those marked as deleted (`isInTheBasket`). Skips ids without a row. */
export function getLocalContacts(store: Store, ids: readonly number[]): LocalContact[] {
  const rows = store.rows<StoredLocalContact>(
    `SELECT * FROM local_contacts WHERE id ${IN_JSON_LIST}`,
    JSON.stringify(ids),
  );
  const known = new Map(rows.map((row) => [row.id, toLocalContact(row)]));
  return [...new Set(ids)].flatMap((id) => known.get(id) ?? []);
}

/** Stores contacts and returns their row ids. Contacts without an id are inserted as new ones. */
export function saveLocalContacts(store: Store, contacts: readonly LocalContact[]): number[] {
  const columns = store.rows<{ name: string }>(getTableSchemaQuery('local_contacts'));
  return store.transaction(() =>
    contacts.map((contact) => {
      const { text, values } = saveContactStatement('local_contacts', contact, columns);
      const { lastInsertRowid } = store.run(text, values);
      return contact.id ? contactRowId(contact.id) : lastInsertRowid;
    }),
  );
}

/**
 * Writes new contacts to a temporary table. The returned function copies them to `local_contacts` and returns their row ids. Only
 * this quick second step keeps other processes from writing.
 */
export function prepareNewContacts(store: Store, contacts: readonly LocalContact[]): () => number[] {
  const columns = Object.keys(TABLES.local_contacts.columns).map((name) => ({ name }));
  store.run(createTable('NewContact', { ...TABLES.local_contacts, temporary: true }));
  store.run('DELETE FROM NewContact');
  for (const contact of contacts) {
    const { text, values } = saveContactStatement('NewContact', { ...contact, id: undefined }, columns);
    store.run(text, values);
  }
  const names = columns.flatMap(({ name }) => (name === 'id' ? [] : `"${name}"`)).join(', ');
  return () => {
    const { changes, lastInsertRowid } = store.run(
      `INSERT INTO local_contacts (${names}) SELECT ${names} FROM NewContact ORDER BY id`,
    );
    store.run('DELETE FROM NewContact');
    return contacts.map((_, index) => lastInsertRowid - changes + 1 + index);
  };
}

/** Returns the ids of all contacts by UID. If several contacts have the same UID, the oldest one counts. */
export const getLocalContactUids = (store: Store): Map<string, number> =>
  new Map(
    store
      .rows<{ id: number; UID: string }>(
        'SELECT id, UID FROM local_contacts WHERE UID IS NOT NULL ORDER BY id DESC',
      )
      .map(({ id, UID }) => [UID, id]),
  );
