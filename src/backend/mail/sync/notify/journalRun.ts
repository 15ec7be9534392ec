import { SECTION } from '../../../../constants/sections';
import type { ErrorMsg } from '../../../../types/errors';
import { failure } from '../../../failure';
import { logger } from '../../../journal';
import type { AccountSyncResult } from '../pop3/fetchMailWithPop3';
import { journalResult } from './journalResult';

const operation = 'Синхронизация почты для всех аккаунтов';

interface Failing {
  readonly reason: string;
  /** Titles of all errors since the account began to fail. */
  readonly titles: ReadonlySet<string>;
}

/** Accounts whose last sync has failed, fast or full. */
const failing = new Map<number, Failing>();

/** Minor errors of the last successful sync, by account and kind of sync. */
const complaints = new Map<string, string>();

const inWords = (records: readonly ErrorMsg[]): string =>
  records.map(({ title, text }) => `${title}: ${text}`).join('\n');

/**
 * Writes the result of an automatic sync to the journal. As syncs run several times a minute, a failing account is logged only
 * when it begins to fail, when the reason changes and when it recovers. Returns the errors that are new to the user.
 */
export function journalRun(outcome: AccountSyncResult, fastSync: boolean): ErrorMsg[] {
  const { result, logInfo } = outcome;
  const { status, suberrors, profileChanges } = result;
  // A sync that was blocked by another one says nothing about the account.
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
