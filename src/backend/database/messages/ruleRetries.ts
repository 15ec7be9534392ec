import { IS_DUE } from '../statements';
import type { Store } from '../Store';

/** An action of a rule that failed on a server and is to be retried: answering, forwarding or moving a letter. */
export interface RuleRetry {
  readonly previewId: number;
  /** The account of the rule. The letter may be in another one. */
  readonly accountId: number;
  readonly idRule: string;
  /** The letter's folder when it could not be moved; null if the rule answers or forwards it. */
  readonly fromFolder: number | null;
}

export interface DueRetry extends RuleRetry {
  /** Time of the first failure, in ms since 1970. */
  readonly since: number;
}

const IS_SAME = `previewId = @previewId AND accountId = @accountId AND idRule = @idRule AND fromFolder IS @fromFolder`;

/** Inserts the retry, or delays it again. */
export const retryLater = (store: Store, retry: RuleRetry, delayMs: number): void =>
  store.transaction(() => {
    const times = { ...retry, now: Date.now(), notBefore: Date.now() + delayMs };
    if (store.run(`UPDATE RuleRetry SET notBefore = @notBefore WHERE ${IS_SAME}`, times).changes > 0) return;
    store.run(
      `INSERT INTO RuleRetry (previewId, accountId, idRule, since, notBefore, fromFolder)
       VALUES (@previewId, @accountId, @idRule, @now, @notBefore, @fromFolder)`,
      times,
    );
  });

export const getDueRetries = (store: Store, accountId: number): DueRetry[] =>
  store.rows(
    `SELECT previewId, accountId, idRule, since, fromFolder FROM RuleRetry
     WHERE accountId = @accountId AND ${IS_DUE} ORDER BY id`,
    { accountId, now: Date.now() },
  );

export const forgetRetry = (store: Store, { previewId, accountId, idRule, fromFolder }: RuleRetry): void =>
  void store.run(`DELETE FROM RuleRetry WHERE ${IS_SAME}`, { previewId, accountId, idRule, fromFolder });
