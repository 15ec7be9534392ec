/*
 * Chooses the fetch by the account's protocol and hands both the same progress labels. A throw
 * from either fetch, or from opening the POP3 inbox, goes to `failedResult`, which builds an
 * unsuccessful result with the next connection error count. `synchronizeAllMailAccounts` relies on
 * this: one rejection would make its `Promise.all` reject.
 */
import type { MailAccountProfile } from '../../../types/mailAccount';
import { asErrorMsg } from '../../failure';
import { EMPTY_SYNC_RESULT, type LoginRejection } from './accountRun';
import { fetchMailWithImapForAllFolders } from './imap/fetchMailWithImapForAllFolders';
import { fetchMailWithPop3, type AccountSyncResult } from './pop3/fetchMailWithPop3';
import { inboxOfPop3 } from './pop3/inboxOfPop3';

/** Syncs an account. Errors are returned in the result, which is undefined for an unknown protocol. */
export async function synchronizeAccount(
  account: MailAccountProfile,
  fastSync: boolean,
): Promise<AccountSyncResult | undefined> {
  const progress = { syncType: fastSync ? 'Быстрая' : 'Полная', accountName: account.name ?? '' };
  try {
    // `||` also sends an empty protocol to IMAP.
    switch (account.incomeProtocol || 'imap') {
      case 'imap':
        // Without `await` a rejection would leave the function past the `catch`.
        return await fetchMailWithImapForAllFolders(account.id, fastSync, progress);
      case 'pop':
        return await fetchMailWithPop3(account, inboxOfPop3(account.id), fastSync, progress);
      default:
        return undefined;
    }
  } catch (error) {
    return failedResult(account, error);
  }
}

function failedResult(
  { id, name, email, errorCount }: MailAccountProfile,
  error: unknown,
): AccountSyncResult {
  const title = `Ошибка синхронизации почтового аккаунта ${name}`;
  const record = asErrorMsg(error, '', { title });
  const text = `${title} (email: ${email}, id: ${id}) ${record.text ?? ''}`;
  // A nonzero count carried by the error wins. Otherwise the stored count grows by one: 2 becomes
  // 3, a missing one becomes 1.
  const connErrorsCount = (error as Partial<LoginRejection>).errorCount || (errorCount ?? 0) + 1;
  return {
    result: {
      ...EMPTY_SYNC_RESULT,
      status: false,
      suberrors: [{ ...record, text }],
      profileChanges: { accountId: id, folderChanges: [], connErrorsCount },
    },
  };
}
