import type { ErrorMsg } from '../../../../types/errors';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { MailSyncResult } from '../../../../types/mailResults';
import type { SyncStatInfo } from '../../../../types/syncProgress';
import { withAccountSyncLock } from '../accountRun';
import { PopRun } from './PopRun';
import { SyncProgress } from '../notify/progress';

/** The result of a sync, and its entry for the journal. */
export interface AccountSyncResult {
  readonly result: MailSyncResult;
  readonly logInfo?: ErrorMsg;
}

/**
 * Syncs the inbox of a POP3 account. `fetchLast` limits the number of letters. Only the initial sync sets it. It has already
 * locked the account, so this function does not lock it again.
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
  // Most servers allow only one session for a mailbox, so a fast and a full sync must not run at the same time.
  return withAccountSyncLock(mailAccount, 'fast', () => withAccountSyncLock(mailAccount, 'full', run));
}
