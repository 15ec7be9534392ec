/*
 * Finds one signature by its id among those that `signaturesIn` takes from the account's row, or
 * undefined if the account or signature is missing.
 */
import { signaturesIn } from '../../../shared/mail/mailAccounts';
import type { MailSignature } from '../../../types/mailAccount';
import type { Store } from '../Store';

export function getMessageSignatureById(
  store: Store,
  accountId: number,
  signId: string,
): MailSignature | undefined {
  const query = 'SELECT signParams FROM MailAccount WHERE id = ?';
  const account = store.row<{ signParams: string | null }>(query, accountId);
  return account && signaturesIn(account).find(({ id }) => id === signId);
}
