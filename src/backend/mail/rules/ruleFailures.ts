import type { RuleRetry } from '../../database/messages/ruleRetries';
import { dataBase } from '../../singletons';

/** Delay before the failed actions of a rule are retried. */
export const RULE_RETRY_DELAY_MS = 5 * 60_000;

export const withRetryNote = (cause: string): string =>
  `Через несколько минут программа попробует ещё раз. ${cause}`;

/** Why a rule could not do something with a letter. */
export interface RuleFailure {
  readonly cause: string;
  /** Set if `retryRuleActions` may succeed later. */
  readonly retry?: RuleRetry;
}

export function retryLater(failures: readonly RuleFailure[]): void {
  const retries = failures.flatMap(({ retry }) => retry ?? []);
  if (retries.length === 0) return;
  dataBase.transaction(() => retries.forEach((retry) => dataBase.retryLater(retry, RULE_RETRY_DELAY_MS)));
}
