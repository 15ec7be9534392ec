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

/** Of the time between two passes: so long one waits for its folders before the next may begin. */
const PATIENCE = 1 / 20;

/**
 * Sends the files of watched folders again and again, each folder by itself: one that lies on a silent network drive, or has
 * thousands of files, keeps no other waiting.
 */
export class Mailer extends Autosynchronizer {
  /** What is under way; a pass begins nothing of it anew. */
  private readonly runs = new Map<string, Promise<void>>();
  private readonly memory = new MailingMemory();
  /** What the newest run of each folder has failed with. */
  private readonly told = new Map<string, ReadonlySet<string>>();
  /** The last failure of a whole run, in the pass before and in this one. */
  private failures: { readonly before?: string; now?: string } = {};
  private readonly end = new AbortController();

  /** In milliseconds. */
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
      await waitAtMost(syncGap * PATIENCE, Promise.all([...foldersToMail()].map(mail)));
      const clean = this.once('', () => dataBase.cleanResolvedMailingFileErrors());
      await waitAtMost(syncGap * PATIENCE, clean);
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

  /** Tells what a run fails with, unless the run before has failed with the same: a folder may be away for days. */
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
    // A disk may be full for days.
    if (failed.text !== this.failures.before)
      sendMessageToRenderer('routeErrors', { route: '/mail', errors: [failed] });
  }

  /** There may be thousands of files still to be sent. */
  override async Shutdown(): Promise<void> {
    this.memory.isStopped = true;
    this.end.abort();
    await Promise.all([super.Shutdown(), ...this.runs.values()]);
  }
}

/** The end of the program is not to wait for it. */
const settled = (signal: AbortSignal): Promise<void> =>
  delay(SETTLING_MS, undefined, { signal }).catch(() => undefined);

function tell(record: MailingFailure): void {
  const { idMailing: _, ...failed } = record;
  sendMessageToRenderer('routeErrors', { route: '/mail', errors: [report(failed, MAILING)] });
  sendMessageToRenderer('autoMailingErrors', [record]);
}
