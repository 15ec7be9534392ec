/*
 * Keeps the account timers in step with the accounts that are active in the database. At its own
 * interval, the outer synchronizer stops the timers of accounts that have left the list and starts
 * timers for new ones. An account's timer then syncs that account alone, and the journaled outcome
 * or the caught error goes to the window as `autoSyncMail`.
 */
import { SECTION } from '../../../constants/sections';
import { Autosynchronizer } from '../../Autosynchronizer';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { report } from '../../report';
import { dataBase } from '../../singletons';
import { isRemoved } from './accountRun';
import { journalRun } from './notify/journalRun';
import { synchronizeAccount } from './synchronizeAccount';
import { removeEmptyFolders } from './synchronizeAllMailAccounts';

const service = SECTION.mail;
const operation = 'Синхронизация почты для всех аккаунтов';

interface MailJob {
  readonly fastSync: boolean;
  /** In milliseconds, like `startupSyncDelay`. */
  readonly syncGap: number;
  readonly startupSyncDelay: number;
}

/**
 * Syncs all mail accounts periodically. One instance fetches what is new, another one compares everything. Each account has its
 * own timer, so that an unresponsive server does not delay the others; this class starts and stops the timers.
 */
export class MailAutoSynchronizer extends Autosynchronizer {
  private readonly accounts = new Map<number, Autosynchronizer>();

  constructor(private readonly job: MailJob) {
    super(job.syncGap, job.startupSyncDelay);
    this.syncCallback = () => this.lookAfterAccounts();
  }

  override logCatchedError(error: unknown): void {
    const title = 'Не удалось синхронизировать почту';
    const errorMsgs = [report(error, { title, service, operation })];
    sendMessageToRenderer('autoSyncMail', { data: [], errorMsgs });
  }

  override async Shutdown(): Promise<void> {
    await Promise.all([super.Shutdown(), ...[...this.accounts.values()].map((one) => one.Shutdown())]);
  }

  private lookAfterAccounts(): void {
    const active = new Set(dataBase.getActiveMailAccounts().map(({ id }) => id));
    // With timers for 1 and 2 and active accounts 1 and 3, timer 2 is dropped, 3 gets one, and 1
    // keeps its own. A Map may lose its current entry during iteration.
    for (const [id, runs] of this.accounts) {
      if (active.has(id)) continue;
      void runs.Shutdown();
      this.accounts.delete(id);
    }
    for (const id of active) if (!this.accounts.has(id)) this.accounts.set(id, this.beginRuns(id));
    removeEmptyFolders();
  }

  private beginRuns(accountId: number): Autosynchronizer {
    const { fastSync, syncGap } = this.job;
    // The outer timer has already waited for `startupSyncDelay`, so the first run for an account
    // needs only 1 ms.
    const runs = new Autosynchronizer(syncGap, 1);
    runs.syncCallbackAsync = () => synchronizeAndReport(accountId, fastSync);
    runs.logCatchedError = (error) => this.logCatchedError(error);
    return runs;
  }
}

/** Syncs an account and sends the result to the window. */
export async function synchronizeAndReport(accountId: number, fastSync: boolean): Promise<void> {
  // Looked up anew on each run: the profile may have changed since the timer began, and an account
  // that is no longer active gives undefined and is not synced.
  const account = dataBase.getActiveMailAccounts().find(({ id }) => id === accountId);
  const outcome = account && (await synchronizeAccount(account, fastSync));
  // The account may be deleted while its sync is awaited; the outcome is then neither journaled
  // nor sent.
  if (!outcome || isRemoved(accountId)) return;
  const errorMsgs = journalRun(outcome, fastSync);
  sendMessageToRenderer('autoSyncMail', { data: [outcome.result], errorMsgs });
}
