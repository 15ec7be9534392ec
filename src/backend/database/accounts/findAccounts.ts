import { FAILURES_UNTIL_LEFT_OUT } from '../../../shared/mail/mailAccounts';
import type { MailAccountProfile } from '../../../types/mailAccount';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/** Returns all accounts except deleted ones whose saved letters were kept (`inactive`). */
export const getMailAccounts = (store: Store): MailAccountProfile[] =>
  store.rows('SELECT * FROM MailAccount WHERE inactive <> 1 ORDER BY id');

const isActive = ({ errorCount }: MailAccountProfile): boolean => (errorCount ?? 0) < FAILURES_UNTIL_LEFT_OUT;

/** Returns the accounts that periodic jobs work on. */
export const getActiveMailAccounts = (store: Store): MailAccountProfile[] =>
  getMailAccounts(store).filter(isActive);

/**
 * Returns accounts with several errors in a row, the last one a rejected login. Periodic jobs skip them until the user
 * synchronises the mail, saves the account or restarts the program.
 */
export const getLeftOutMailAccounts = (store: Store): MailAccountProfile[] =>
  getMailAccounts(store).filter((account) => !isActive(account));

export function getMailAccount(store: Store, accountId: number | string): MailAccountProfile {
  const query = 'SELECT * FROM MailAccount WHERE id = ?';
  const account = store.row<MailAccountProfile>(query, accountId);
  if (!account) throw new Error(`Error: account with id=${accountId} is not found`);
  return account;
}

/** Whether the account stores encrypted letters in decrypted form. */
export const getSaveDecryptContent = (store: Store, accountId: number): boolean =>
  hasRow(store, 'SELECT 1 FROM MailAccount WHERE id = ? AND inDecryptedForm <> 0', accountId);

/** Whether the account has letters that are stored only on this device. */
export const containsArchivedMessages = (store: Store, accountId: number): boolean =>
  hasRow(store, 'SELECT 1 FROM Preview WHERE accountId = ? AND localMessage = 1 LIMIT 1', accountId);
