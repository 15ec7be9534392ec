import { SECTION } from '../../../../constants/sections';
import type { ErrorMsg } from '../../../../types/errors';
import { failure } from '../../../failure';
import { logger } from '../../../journal';
import type { AccountSyncResult } from '../pop3/fetchMailWithPop3';
import { journalResult } from './journalResult';

const operation = 'Синхронизация почты для всех аккаунтов';

interface Failing {
  readonly reason: string;
  /** What the user was told since the account began to fail. */
  readonly titles: ReadonlySet<string>;
}

/** Accounts whose last run has failed, whichever kind it was. */
const failing = new Map<number, Failing>();

/** What has gone wrong in the last run of each kind that has got through. */
const complaints = new Map<string, string>();

const inWords = (records: readonly ErrorMsg[]): string =>
  records.map(({ title, text }) => `${title}: ${text}`).join('\n');

/**
 * Writes into the journal what has come of a run that nobody has asked for, several a minute: of a failing account the first
 * failure, a changed reason and the recovery. Gives what the user is to see: the first failure, and another kind of it.
 */
export function journalRun(outcome: AccountSyncResult, fastSync: boolean): ErrorMsg[] {
  const { result, logInfo } = outcome;
  const { status, suberrors, profileChanges } = result;
  // A run that another one has kept out says nothing about the account.
  if (!profileChanges) return [];
  const { accountId, connErrorsCount = 1 } = profileChanges;
  const before = failing.get(accountId);
  if (!status) {
    const records = logInfo ? [...suberrors, logInfo] : suberrors;
    const titles = records.map(({ title }) => title ?? '');
    const reason = inWords(records);
    failing.set(accountId, { reason, titles: new Set([...(before?.titles ?? []), ...titles]) });
    if (before?.reason === reason) return [];
    const failures = journalResult(outcome, operation);
    const isNew = before ? titles.some((title) => !before.titles.has(title)) : connErrorsCount === 1;
    return isNew ? failures : [];
  }
  if (failing.delete(accountId)) {
    const title = 'Синхронизация почтового аккаунта восстановлена';
    logger.info({ ...failure({ title, text: logInfo?.text }), service: SECTION.mail, operation });
  }
  const kind = `${accountId} ${fastSync}`;
  const reason = inWords(suberrors);
  const isKnown = complaints.get(kind) === reason;
  complaints.set(kind, reason);
  const isIdle = !result.messagesRecieved && !result.messagesChanged && !result.messagesRemoved;
  const news = { ...result, suberrors: isKnown ? [] : suberrors };
  journalResult({ result: news, logInfo: isIdle ? undefined : logInfo }, operation);
  return [];
}
