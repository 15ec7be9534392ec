import { setTimeout as delay } from 'node:timers/promises';
import { Autosynchronizer } from '../../Autosynchronizer';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { failure } from '../../failure';
import { logger } from '../../journal';
import { report } from '../../report';
import { MAILING, MailingMemory, MailingRun, type MailingFailure } from './MailingRun';
import { SETTLING_MS } from './watchedFiles';

const keyOf = ({ idMailing, text }: MailingFailure): string => `${idMailing} ${text}`;

/** Sends the files of watched folders again and again. */
export class Mailer extends Autosynchronizer {
  private current?: MailingRun;
  /** What the last pass has failed with. */
  private told = new Set<string>();

  /** In milliseconds. */
  constructor(syncGap: number, startupSyncDelay: number, settle = () => delay(SETTLING_MS)) {
    super(syncGap, startupSyncDelay);
    const memory = new MailingMemory();
    this.syncCallbackAsync = async () => {
      this.current = new MailingRun(settle, memory);
      await this.current.run();
      this.tell(this.current);
    };
  }

  override logCatchedError(error: unknown): void {
    const title = 'Automailer callback error';
    report(error, { ...MAILING, title, functionName: 'Automailer.syncCallbackAsync error' });
  }

  /** There may be thousands of files still to be sent. */
  override Shutdown(): Promise<void> {
    if (this.current) this.current.isStopped = true;
    return super.Shutdown();
  }

  private tell({ results, sent, failures }: MailingRun): void {
    if (sent.length > 0)
      logger.info(failure({ ...MAILING, title: 'Отправлены файлы', text: sent.map(lineOf).join('') }));
    // A folder may be away for days: it is told once.
    const news = failures.filter((record) => !this.told.has(keyOf(record)));
    this.told = new Set(failures.map(keyOf));
    if (sent.length > 0 || news.length > 0) sendMessageToRenderer('autoSyncMail', { data: results });
    if (news.length === 0) return;
    const errors = news.map(({ idMailing: _, ...record }) => report(record, MAILING));
    sendMessageToRenderer('routeErrors', { route: '/mail', errors });
    sendMessageToRenderer('autoMailingErrors', news);
  }
}

function lineOf({ name, recipients }: MailingRun['sent'][number]): string {
  const addresses = recipients.map((address) => `\n - ${address}`).join('');
  return `Файл "${name} отправлен${addresses && ` получателям:\n${addresses}`}\n\n`;
}
