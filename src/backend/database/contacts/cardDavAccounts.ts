/*
 * Stores CardDAV accounts, their address books and the state of their synchronization. Changing or
 * reading a single account throws if the id is unknown, while the other functions accept such an
 * id silently. The result of the last sync is kept in two columns of the account row, a failure
 * flag and a time, which are written separately.
 */
import type { CardDavAccount, CardDavAccountForm, CardDavAddressBook } from '../../../types/contacts';
import { insertRow, updateRow } from '../statements';
import type { Store } from '../Store';

const notFound = (id: number): Error =>
  new Error(`Ошибка поиска в базе данных: аккаунт c идентификатором (id) ${id} не найден.`);

/** Returns the id of the new account. */
export function saveCardDavAccount(store: Store, account: CardDavAccountForm): number {
  // `id` comes after the spread, so an id that the form may carry at run time is not stored.
  return insertRow(store, 'CardDavAccount', { ...account, id: undefined });
}

export function modifyCardDavAccount(
  store: Store,
  account: Partial<CardDavAccountForm> & Pick<CardDavAccount, 'id'>,
): true {
  // No updated row means that no account has this id.
  if (updateRow(store, 'CardDavAccount', account) === 0) throw notFound(account.id);
  return true;
}

export const getCardDavAccounts = (store: Store): CardDavAccount[] =>
  store.rows('SELECT * FROM CardDavAccount ORDER BY id');

export function getCardDavAccount(store: Store, id: number): CardDavAccount {
  const query = 'SELECT * FROM CardDavAccount WHERE id = ?';
  const account = store.row<CardDavAccount>(query, id);
  if (!account) throw notFound(id);
  return account;
}

/** Also deletes the account's address books and contacts. */
export function deleteCardDavAccount(store: Store, id: number): true {
  // Deleting an account that is already gone is no error: the result is `true` either way.
  store.run('DELETE FROM CardDavAccount WHERE id = ?', id);
  return true;
}

/** Stores an address book if it is new. Returns its id. */
export function saveCardDavAddressBook(store: Store, book: Omit<CardDavAddressBook, 'id'>): number {
  const { cdAccountId, url } = book;
  // The search and the insert share a transaction, so they take effect as one step. The same URL
  // under another account counts as a different book.
  return store.transaction(() => {
    const known = store.row<Pick<CardDavAddressBook, 'id'>>(
      'SELECT id FROM CardDavAddressBook WHERE cdAccountId = ? AND url = ?',
      cdAccountId,
      url,
    );
    // A known book is left as it is, and its id is returned.
    return known?.id ?? insertRow(store, 'CardDavAddressBook', { cdAccountId, url });
  });
}

export const getCardDavAddressBook = (store: Store, accountId: number): CardDavAddressBook[] =>
  store.rows('SELECT * FROM CardDavAddressBook WHERE cdAccountId = ? ORDER BY id', accountId);

export function setCardDavSyncFailFlag(store: Store, accountId: number, hasFailed: boolean): void {
  // This leaves `lastSyncTimestamp` alone, so the time of the last success survives a failure.
  store.run('UPDATE CardDavAccount SET syncFailed = ? WHERE id = ?', hasFailed, accountId);
}

/** End of the last successful periodic sync, in milliseconds since the epoch; 0 if none. */
export const getLastUpdateTime = (store: Store, accountId: number): number =>
  store.row<Pick<CardDavAccount, 'lastSyncTimestamp'>>(
    'SELECT lastSyncTimestamp FROM CardDavAccount WHERE id = ?',
    accountId,
  )?.lastSyncTimestamp ?? 0;

export function setLastUpdateTime(store: Store, accountId: number, milliseconds: number): void {
  // The failure flag is not cleared here; that takes a call of `setCardDavSyncFailFlag`.
  store.run('UPDATE CardDavAccount SET lastSyncTimestamp = ? WHERE id = ?', milliseconds, accountId);
}
