import { FAILURES_UNTIL_LEFT_OUT } from '../../../shared/mail/mailAccounts';
import type { MailAccountProfile } from '../../../types/mailAccount';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/** All accounts but those of which only the saved letters are kept. */
export const getMailAccounts = (store: Store): MailAccountProfile[] =>
  store.rows('SELECT * FROM MailAccount WHERE inactive <> 1 ORDER BY id');

const isActive = ({ errorCount }: MailAccountProfile): boolean => (errorCount ?? 0) < FAILURES_UNTIL_LEFT_OUT;

/** The accounts that the periodic jobs work on. */
export const getActiveMailAccounts = (store: Store): MailAccountProfile[] =>
  getMailAccounts(store).filter(isActive);

/** Those whose servers have not let them in several times: they are not tried again until the user says so. */
export const getLeftOutMailAccounts = (store: Store): MailAccountProfile[] =>
  getMailAccounts(store).filter((account) => !isActive(account));

export function getMailAccount(store: Store, accountId: number | string): MailAccountProfile {
  const query = 'SELECT * FROM MailAccount WHERE id = ?';
  const account = store.row<MailAccountProfile>(query, accountId);
  if (!account) throw new Error(`Error: account with id=${accountId} is not found`);
  return account;
}

/** Whether letters that came encrypted are kept in decrypted form. */
export const getSaveDecryptContent = (store: Store, accountId: number): boolean =>
  hasRow(store, 'SELECT 1 FROM MailAccount WHERE id = ? AND inDecryptedForm <> 0', accountId);

/** Whether letters of the account are kept only here. */
export const containsArchivedMessages = (store: Store, accountId: number): boolean =>
  hasRow(store, 'SELECT 1 FROM Preview WHERE accountId = ? AND localMessage = 1 LIMIT 1', accountId);
