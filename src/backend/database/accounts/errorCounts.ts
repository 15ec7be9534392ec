import type { Store } from '../Store';

/**
 * How often in a row an account could not be reached. From the third time on, the periodic jobs leave it out until its
 * count is cleared.
 */
export const FAILURES_UNTIL_LEFT_OUT = 3;

/** Adds one failure; gives the new count. */
export function incrementMailAccountErrorCount(store: Store, accountId: number): number {
  const [row] = store.executeQuery<{ errorCount: number }>(
    'UPDATE MailAccount SET errorCount = coalesce(errorCount, 0) + 1 WHERE id = ? RETURNING errorCount',
    true,
    accountId,
  );
  return row?.errorCount ?? 1;
}

export function clearMailAccountErrorCount(store: Store, accountId: number): void {
  store.executeCommand('UPDATE MailAccount SET errorCount = 0 WHERE id = ?', true, accountId);
}

export function clearAllMailAccountsErrorCount(store: Store): void {
  store.executeCommand('UPDATE MailAccount SET errorCount = 0 WHERE errorCount <> 0', true);
}
