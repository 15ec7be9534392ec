import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MailSyncResult } from '../../../types/mailResults';
import type { SyncStatInfo } from '../../../types/syncProgress';
import { notYet } from '../notYet';

/** What came of an account, and the line about it for the journal. */
export interface AccountSyncResult {
  readonly result: MailSyncResult;
  readonly logInfo?: ErrorMsg;
}

/** Brings the inbox of a POP3 account up to date; with `fetchLast` only so many of the newest letters are fetched. */
export const fetchMailWithPop3 = (
  _mailAccount: MailAccountProfile,
  _inboxFolderId: number,
  _fastSync: boolean,
  _statInfoValues: SyncStatInfo,
  _fetchLast?: number,
): Promise<AccountSyncResult> => notYet('fetchMailWithPop3');
