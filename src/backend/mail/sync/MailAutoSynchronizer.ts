import type { ErrorMsg } from '../../../types/errors';
import { Autosynchronizer } from '../../Autosynchronizer';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { report } from '../../report';
import type { AccountSyncResult } from './fetchMailWithPop3';
import { journalResult } from './journalResult';
import { synchronizeAllMailAccounts } from './synchronizeAllMailAccounts';

const service = 'Почта';
const operation = 'Синхронизация почты для всех аккаунтов';

/** Accounts that have failed last time, whichever job it was: the user is told once, the journal each time. */
const failing = new Set<number>();

interface MailJob {
  readonly fastSync: boolean;
  /** In milliseconds, as is the next. */
  readonly syncGap: number;
  readonly startupSyncDelay: number;
}

/** Brings all mail accounts up to date again and again: the fast job fetches what is new, the full one compares everything. */
export class MailAutoSynchronizer extends Autosynchronizer {
  constructor({ fastSync, syncGap, startupSyncDelay }: MailJob) {
    super(syncGap, startupSyncDelay);
    this.syncCallbackAsync = () => synchronizeAndTell(fastSync);
  }

  override logCatchedError(error: unknown): void {
    const about = { title: 'Autosynchronizer callback error', service, operation: 'Синхронизация' };
    report(error, { functionName: 'Autosynchronizer.syncCallbackAsync error', ...about });
  }
}

/** Brings all accounts up to date, and tells the window what has come of it. */
export async function synchronizeAndTell(fastSync: boolean): Promise<void> {
  try {
    const results = await synchronizeAllMailAccounts(fastSync);
    sendMessageToRenderer('autoSyncMail', {
      data: results.map(({ result }) => result),
      errorMsgs: results.flatMap(newFailures),
    });
  } catch (error) {
    const title = 'Не удалось синхронизировать почту';
    sendMessageToRenderer('autoSyncMail', {
      data: [],
      errorMsgs: [report(error, { title, service, operation })],
    });
  }
}

/** What the user is told of an account that could not be brought up to date: the first of several failures in a row. */
function newFailures(outcome: AccountSyncResult): ErrorMsg[] {
  const { result, logInfo } = outcome;
  const { status, profileChanges } = result;
  const isIdle = status && !result.messagesRecieved && !result.messagesChanged && !result.messagesRemoved;
  // Several times a minute nothing has happened: the journal would soon hold little else.
  const failures = journalResult({ result, logInfo: isIdle ? undefined : logInfo }, operation);
  // A run that another one has kept out says nothing about the account.
  if (!profileChanges) return [];
  const { accountId, connErrorsCount = 1 } = profileChanges;
  const isNew = connErrorsCount === 1 && !failing.has(accountId);
  if (status) failing.delete(accountId);
  else failing.add(accountId);
  return isNew && !status ? failures : [];
}
