import type { ErrorMsg } from '../../../../types/errors';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { MailSyncResult } from '../../../../types/mailResults';
import type { SyncStatInfo } from '../../../../types/syncProgress';
import { withAccountSyncLock } from '../accountRun';
import { PopRun } from './PopRun';
import { SyncProgress } from '../notify/progress';

/** What came of an account, and the line about it for the journal. */
export interface AccountSyncResult {
  readonly result: MailSyncResult;
  readonly logInfo?: ErrorMsg;
}

/**
 * Brings the inbox of a POP3 account up to date. `fetchLast` is for the first synchronisation, which holds the account
 * already: only so many of the newest letters are fetched.
 */
export function fetchMailWithPop3(
  mailAccount: MailAccountProfile,
  inboxFolderId: number,
  fastSync: boolean,
  statInfoValues: SyncStatInfo,
  fetchLast?: number,
): Promise<AccountSyncResult> {
  const progress = new SyncProgress(statInfoValues);
  const run = () =>
    new PopRun({ account: mailAccount, inboxFolderId, fastSync, fetchLast, progress })
      .run()
      .finally(() => progress.tell({ endOfSynchronization: true }));
  if (fetchLast) return run();
  // Most servers let only one session into a mailbox: a fast and a full run would shut each other out.
  return withAccountSyncLock(mailAccount, 'fast', () => withAccountSyncLock(mailAccount, 'full', run));
}
