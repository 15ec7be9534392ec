/*
 * Stores those rule failures that carry a retry, to come due after five minutes, and skips the
 * rest.
 */
import type { RuleRetry } from '../../database/messages/ruleRetries';
import { dataBase } from '../../singletons';

export const RULE_RETRY_DELAY_MS = 5 * 60_000;

export const withRetryNote = (cause: string): string =>
  `Через несколько минут программа попробует ещё раз. ${cause}`;

export interface RuleFailure {
  readonly cause: string;
  /** Set if `retryRuleActions` may succeed later. */
  readonly retry?: RuleRetry;
}

export function queueRetries(failures: readonly RuleFailure[]): void {
  const retries = failures.flatMap(({ retry }) => retry ?? []);
  if (retries.length === 0) return;
  // `retryRuleActions` calls this inside its own transaction, so `dataBase.transaction` must allow
  // nesting.
  dataBase.transaction(() => retries.forEach((retry) => dataBase.retryLater(retry, RULE_RETRY_DELAY_MS)));
}
