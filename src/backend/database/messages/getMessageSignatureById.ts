/*
 * Picks one signature by id out of the JSON array in the account's `signParams` column.
 */
import type { Store } from '../Store';

/** One of the texts that an account puts under its letters. */
export interface MailSignature {
  readonly id: string;
  readonly signTextHtml?: string;
}

export function getMessageSignatureById(
  store: Store,
  accountId: number,
  signId: string,
): MailSignature | undefined {
  const query = 'SELECT signParams FROM MailAccount WHERE id = ?';
  const [account] = store.executeQuery<{ signParams: string | null }>(query, false, accountId);
  // A missing account, null or an empty string becomes an empty list, so the search returns
  // undefined; malformed JSON throws.
  const signatures = JSON.parse(account?.signParams || '[]') as MailSignature[];
  return signatures.find(({ id }) => id === signId);
}
