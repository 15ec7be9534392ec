/*
 * Runs one whole sync of an IMAP account under its lock. After the login, the stored folder list
 * is matched with the server's, and only then are the folders read from the database and their
 * letters fetched, so folders added in this run are included. The steps share one
 * `ServerSessions`, which is ended last.
 */
import type { SyncStatInfo } from '../../../../types/syncProgress';
import { failure } from '../../../failure';
import { dataBase } from '../../../singletons';
import { ServerSessions } from '../../server/ServerSessions';
import { withAccountSyncLock, journalText, logIn } from '../accountRun';
import { fetchFolders } from './fetchFolders';
import type { AccountSyncResult } from '../pop3/fetchMailWithPop3';
import { SyncProgress } from '../notify/progress';
import { syncFolders } from './syncFolders';

/** Syncs an IMAP account. Rejects with an `ErrorMsg` if the login fails or the server does not list its folders. */
export function fetchMailWithImapForAllFolders(
  accountId: number,
  fastSync: boolean,
  statInfoValues: SyncStatInfo,
): Promise<AccountSyncResult> {
  const account = dataBase.getMailAccount(accountId);
  return withAccountSyncLock(account, fastSync ? 'fast' : 'full', async () => {
    const progress = new SyncProgress(statInfoValues);
    const sessions = new ServerSessions();
    try {
      const session = await sessions.of(accountId);
      await logIn(session, account);
      const { errorMsgs, needToRefreshFolders } = await syncFolders(session, accountId);
      const fetched = await fetchFolders({
        accountId,
        sessions,
        fastSync,
        folders: dataBase.getMessagesFolders(accountId),
        progress,
        functionName: 'fetchMailWithImapForAllFolders',
      });
      // `account` was read before the run, so this is the count from earlier runs. It stays if
      // `fetchFolders` has just counted a broken connection.
      if (account.errorCount && !fetched.profileChanges?.connErrorsCount)
        dataBase.clearMailAccountErrorCount(accountId);
      // Errors from the folder list come first but leave `status` alone: two folders that could
      // not be stored still give a successful run with a log entry.
      const result = { ...fetched, needToRefreshFolders, suberrors: [...errorMsgs, ...fetched.suberrors] };
      if (!result.status) return { result };
      const title = 'Синхронизация почтового аккаунта';
      return { result, logInfo: failure({ title, text: journalText(account, result) }) };
    } finally {
      // Also reached when the login or the folder list fails.
      progress.tell({ endOfSynchronization: true });
      await sessions.end();
    }
  });
}
