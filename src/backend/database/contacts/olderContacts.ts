/*
 * Writes a contact and its emails, phone numbers, addresses and certificates into separate tables,
 * linked by the id of the contact row. That row is therefore inserted first, and its id is passed
 * on to the functions that fill the other tables. Those functions can also be called alone for a
 * contact that exists; they add rows without looking for equal ones.
 */
import { insertRow } from '../statements';
import type { Store } from '../Store';

interface OlderAddress {
  readonly type?: string;
  readonly region?: string;
  readonly city?: string;
  readonly street?: string;
  readonly house?: string;
  readonly corps?: string;
  readonly building?: string;
  readonly apartment?: string;
  readonly index?: string;
}

interface OlderContact {
  readonly surname?: string;
  readonly name?: string;
  readonly patronymic?: string;
  readonly photo?: string;
  readonly organization?: string;
  readonly title?: string;
  readonly birthday?: string;
  readonly emails?: readonly { readonly type?: string; readonly email: string }[];
  readonly telephones?: readonly { readonly type?: string; readonly number: string }[];
  readonly addr?: readonly OlderAddress[];
  readonly certs?: readonly string[];
}

/**
 * Stores a contact in the tables of earlier versions (`UNUSED_TABLES`), which the window does not show. Returns its id, or -1 if
 * it has no name.
 */
export function newContact(store: Store, contact: OlderContact): number {
  const { surname, name, patronymic, photo, organization, title, birthday } = contact;
  // Empty and missing parts leave no extra spaces: surname Иванова and name Анна without a
  // patronymic give "Иванова Анна".
  const fullname = [surname, name, patronymic].filter(Boolean).join(' ');
  if (!fullname) return -1;
  // The helpers called here open transactions of their own, so store.transaction has to accept
  // nested calls.
  return store.transaction(() => {
    const contactId = insertRow(store, 'tblContact', { fullname, photo, organization, title, birthday });
    addContactEmails(store, contactId, contact.emails ?? []);
    addContactTelephone(store, contactId, contact.telephones ?? []);
    addContactAddress(store, contactId, contact.addr ?? []);
    for (const certificate of contact.certs ?? [])
      insertRow(store, 'tblCertificate', { contactID: contactId, certificate });
    return contactId;
  });
}

export function addContactEmails(
  store: Store,
  contactId: number,
  emails: NonNullable<OlderContact['emails']>,
): void {
  store.transaction(() => {
    for (const { type, email } of emails) insertRow(store, 'tblEmail', { contactId, type, email });
  });
}

export function addContactTelephone(
  store: Store,
  contactId: number,
  telephones: NonNullable<OlderContact['telephones']>,
): void {
  store.transaction(() => {
    for (const { type, number } of telephones) insertRow(store, 'tblTelephone', { contactId, type, number });
  });
}

export function addContactAddress(store: Store, contactId: number, addresses: readonly OlderAddress[]): void {
  store.transaction(() => {
    for (const { type, region, city, street, house, corps, building, apartment, index } of addresses) {
      // The order here fixes the order in the stored text. Missing parts leave no gap, so city
      // Тверь and house 1 become "Тверь,1", and the text no longer tells which part is which.
      const parts = [region, city, street, house, corps, building, apartment, index];
      insertRow(store, 'tblAddress', { contactId, type, address: parts.filter(Boolean).join(',') });
    }
  });
}
