/*
 * Works on the incoming letters that an account has already stored: counts those that match one
 * rule, or runs several rules on them. Both functions take the ids in pieces from `chunked` and
 * finish one piece before the next. The count reports failures as they occur and still returns a
 * number, while a run gathers the failures of its letters and reports them together at the end.
 */
import { SECTION } from '../../../constants/sections';
import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { report, reportAll } from '../../report';
import { dataBase } from '../../singletons';
import { chunked } from '../sync/chunked';
import { processMessagesWithRules } from './processMessagesWithRules';
import { checkMessageAgainstRule, isForAll, readLetter } from './ruledLetter';

const about = { service: SECTION.mail, operation: 'Сортировка писем' };

/** Returns how many stored incoming letters match a rule. Letters that cannot be read do not count. */
export async function getCountMessagesMatchRule(
  accountId: number,
  rule: MailProcessingRule,
): Promise<number> {
  const title = 'Произошла ошибка при подсчете правил.';
  // Reports without throwing, so that counting can go on.
  const tell = (error: unknown) =>
    void report(error, { ...about, title, functionName: 'getCountMessagesMatchRuleImpl' });
  let count = 0;
  try {
    const ids = dataBase.getAccountIncomeMsgIds(accountId);
    // A rule that applies to all letters needs none of them read.
    if (isForAll(rule)) return ids.length;
    for await (const piece of chunked(ids))
      for (const id of piece)
        try {
          const letter = await readLetter(id, [rule]);
          if (letter && checkMessageAgainstRule(letter, rule)) count++;
        } catch (error) {
          // A letter that fails is left out of the count, and the loop goes on with the next one.
          tell(error);
        }
  } catch (error) {
    // A failure outside a single letter, such as in reading the ids, ends the loop. The count
    // reached so far is returned.
    tell(error);
  }
  return count;
}

/** Runs rules on all stored incoming letters. Sends the failures to the window, each cause once. */
export async function applyRulesToIncoming(
  accountId: number,
  rules: readonly MailProcessingRule[],
): Promise<void> {
  const title = 'Произошла ошибка при применении правил.';
  const task = { ...about, title, functionName: 'applyRulesToIncoming' };
  try {
    const failures: ErrorMsg[] = [];
    // Each piece is awaited before the next is taken, so the rules do not run on two pieces at a
    // time.
    for await (const piece of chunked(dataBase.getAccountIncomeMsgIds(accountId)))
      failures.push(
        ...(await processMessagesWithRules(
          accountId,
          piece.map((previewId) => ({ previewId, mayWrite: true })),
          rules,
        )),
      );
    // Many letters may fail for the same reason, so equal texts are reported once.
    const errors = reportAll(
      firstOfEach(failures, ({ text }) => text),
      task,
    );
    // The window gets still fewer: only the text before the first semicolon is compared, so "a; 1"
    // and "a; 2" are shown as one error.
    const shown = firstOfEach(errors, ({ text }) => text?.split(';')[0]);
    if (shown.length > 0) sendMessageToRenderer('routeErrors', { route: '/mail', errors: shown });
  } catch (error) {
    // Unlike the failures of single letters, which are only reported, this one also reaches the
    // caller.
    throw report(error, task);
  }
}

/**
 * Keeps the first record for each key. `first!` relies on `groupByKey` making no empty groups.
 */
const firstOfEach = (records: readonly ErrorMsg[], keyOf: (record: ErrorMsg) => unknown): ErrorMsg[] =>
  [...groupByKey(records, keyOf).values()].map(([first]) => first!);
