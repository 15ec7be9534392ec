/*
 * Keeps the number of an account's errors in a row, by which `isActive` decides whether periodic
 * jobs still work on it.
 */
import type { Store } from '../Store';

/** Returns the new count. */
export function incrementMailAccountErrorCount(store: Store, accountId: number): number {
  const row = store.row<{ errorCount: number }>(
    'UPDATE MailAccount SET errorCount = coalesce(errorCount, 0) + 1 WHERE id = ? RETURNING errorCount',
    accountId,
  );
  // An account that is no longer there yields no row, which counts as one error.
  return row?.errorCount ?? 1;
}

export function clearMailAccountErrorCount(store: Store, accountId: number): void {
  store.run('UPDATE MailAccount SET errorCount = 0 WHERE id = ?', accountId);
}

export function clearAllMailAccountsErrorCount(store: Store): void {
  store.run('UPDATE MailAccount SET errorCount = 0 WHERE errorCount <> 0');
}
