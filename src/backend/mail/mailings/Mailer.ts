import { setTimeout as delay } from 'node:timers/promises';
import { Autosynchronizer } from '../../Autosynchronizer';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { failure } from '../../failure';
import { report } from '../../report';
import { waitAtMost } from '../../concurrency';
import { dataBase } from '../../singletons';
import { AutomaticSender } from '../sending/AutomaticSender';
import { foldersToMail, MAILING, MailingMemory, MailingRun, type MailingFailure } from './MailingRun';
import { SETTLING_MS } from './watchedFiles';

const keyOf = ({ idMailing, text }: MailingFailure): string => `${idMailing} ${text}`;

/**
 * In each pass, the job starts a run for each watched folder. It waits for the runs for this share of the time between two
 * passes. Slower runs continue in the background.
 */
const MAX_WAIT_SHARE = 1 / 20;

/**
 * Periodically sends the files of watched folders. Each folder has its own run, so that an unresponsive network drive or a folder
 * with thousands of files does not delay the others.
 */
export class Mailer extends Autosynchronizer {
  /**
   * Unfinished runs by folder, so that the next pass does not start them again. The key '' stands for the cleanup of the
   * database.
   */
  private readonly runs = new Map<string, Promise<void>>();
  private readonly memory = new MailingMemory();
  /** Failures of each folder's last run, as keys (`keyOf`). The next run does not report them again. */
  private readonly told = new Map<string, ReadonlySet<string>>();
  /** Text of the last unexpected error in the previous pass and in this one. If it is the same, it is not shown again. */
  private failures: { readonly before?: string; now?: string } = {};
  private readonly end = new AbortController();

  /** `syncGap` and `startupSyncDelay` are in milliseconds. */
  constructor(
    syncGap: number,
    startupSyncDelay: number,
    private readonly settle: (end: AbortSignal) => Promise<unknown> = settled,
  ) {
    super(syncGap, startupSyncDelay);
    this.syncCallbackAsync = async () => {
      this.failures = { before: this.failures.now };
      this.tellOfWaiting();
      const sender = new AutomaticSender();
      const mail = (folder: string) => this.once(folder, () => this.mailFolder(folder, sender));
      await waitAtMost(syncGap * MAX_WAIT_SHARE, Promise.all([...foldersToMail()].map(mail)));
      const clean = this.once('', () => dataBase.cleanResolvedMailingFileErrors());
      await waitAtMost(syncGap * MAX_WAIT_SHARE, clean);
    };
  }

  private async once(key: string, work: () => Promise<void>): Promise<void> {
    if (this.runs.has(key)) return;
    const run = work()
      .catch((error: unknown) => this.logCatchedError(error))
      .finally(() => this.runs.delete(key));
    this.runs.set(key, run);
    await run;
  }

  /**
   * Returns a function that reports the failures of a run. It skips those of the previous run, as a folder may be unreachable for
   * days.
   */
  private tellingNews(key: string): (record: MailingFailure) => void {
    const [before, now] = [this.told.get(key), new Set<string>()];
    this.told.set(key, now);
    return (record) => {
      now.add(keyOf(record));
      if (!before?.has(keyOf(record))) tell(record);
    };
  }

  private tellOfWaiting(): void {
    const fail = this.tellingNews('');
    const title = 'Рассылка остановлена';
    for (const { id: idMailing, name, email } of dataBase.getWaitingMailings()) {
      const text = `Файлы рассылки "${name}" ждут: почтовый сервер не принимает логин и пароль аккаунта ${email}. Проверьте их в настройках аккаунта`;
      fail({ idMailing, ...failure({ ...MAILING, title, text }) });
    }
  }

  private async mailFolder(folder: string, sender: AutomaticSender): Promise<void> {
    const fail = this.tellingNews(folder);
    const settle = () => this.settle(this.end.signal);
    const run = new MailingRun(folder, sender, settle, this.memory, fail);
    await run.run();
    if (run.results.length > 0) sendMessageToRenderer('autoSyncMail', { data: run.results });
  }

  override logCatchedError(error: unknown): void {
    const title = 'Не удалось выполнить рассылки';
    const failed = report(error, { ...MAILING, title, functionName: 'Automailer.syncCallbackAsync error' });
    this.failures.now = failed.text;
    // Show a lasting problem, such as a full disk, only once.
    if (failed.text !== this.failures.before)
      sendMessageToRenderer('routeErrors', { route: '/mail', errors: [failed] });
  }

  /** Waits only for the files that are being sent, as thousands of others may still be waiting. */
  override async Shutdown(): Promise<void> {
    this.memory.isStopped = true;
    this.end.abort();
    await Promise.all([super.Shutdown(), ...this.runs.values()]);
  }
}

/** Waits for `SETTLING_MS`, or until the program ends. */
const settled = (signal: AbortSignal): Promise<void> =>
  delay(SETTLING_MS, undefined, { signal }).catch(() => undefined);

function tell(record: MailingFailure): void {
  const { idMailing: _, ...failed } = record;
  sendMessageToRenderer('routeErrors', { route: '/mail', errors: [report(failed, MAILING)] });
  sendMessageToRenderer('autoMailingErrors', [record]);
}
