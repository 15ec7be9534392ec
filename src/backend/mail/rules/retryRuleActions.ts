import { groupByKey } from '../../../shared/lists';
import { ONE_DAY } from '../../../constants';
import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import type { RuleRetry } from '../../database/messages/ruleRetries';
import { dataBase } from '../../singletons';
import { AutomaticSender, reasonsOf } from '../sending/AutomaticSender';
import { moveToFolder } from './moveToFolder';
import { readLetterOf, type LetterOfAccount } from './ruledLetter';
import { currentRule } from './rulesOf';
import { markRuleAsFailed } from './markRuleAsFailed';
import { queueRetries, type RuleFailure } from './ruleFailures';
import { sendRuleLetters } from './sendRuleLetters';

const isMove = ({ fromFolder }: RuleRetry): boolean => fromFolder !== null;

/**
 * Returns how long an action is retried, in ms. An answer is useless after two days. A move that fails for a month is refused by
 * the server, not delayed by an outage.
 */
const limitOf = (retry: RuleRetry): number => (isMove(retry) ? 30 : 2) * ONE_DAY;

/** Retries the failed actions of an account's rules. Returns the errors of those that are given up. */
export async function retryRuleActions(accountId: number): Promise<ErrorMsg[]> {
  const sender = new AutomaticSender();
  const retries = dataBase.getDueRetries(accountId);
  // Two rules may have to move the same letter. Read all places before the first move, or else the second rule would find the
  // letter in another folder and skip it.
  const places = dataBase.getMessagePlaces(retries.map(({ previewId }) => previewId));
  const isInPlace = (retry: RuleRetry) =>
    !isMove(retry) || places.get(retry.previewId)?.folderId === retry.fromFolder;
  const errorMsgs: ErrorMsg[] = [];
  for (const due of groupByKey(retries, (retry) => `${retry.idRule} ${isMove(retry)}`).values()) {
    const { idRule } = due[0]!;
    const rule = currentRule({ id: idRule }, accountId);
    const failures = rule ? await repeat(rule, due.filter(isInPlace), sender) : [];
    const since = new Map(due.map((retry) => [retry.previewId, retry.since]));
    const isWaiting = ({ retry }: RuleFailure) =>
      retry !== undefined && Date.now() - since.get(retry.previewId)! < limitOf(retry);
    const waiting = failures.filter(isWaiting);
    const waitingIds = new Set(waiting.map(({ retry }) => retry!.previewId));
    dataBase.transaction(() => {
      queueRetries(waiting);
      for (const retry of due) if (!waitingIds.has(retry.previewId)) dataBase.forgetRetry(retry);
    });
    const ended = failures.filter((failure) => !isWaiting(failure));
    errorMsgs.push(...markRuleAsFailed(idRule, new Set(ended.map(({ cause }) => cause))));
  }
  return errorMsgs;
}

/**
 * Retries a failed action of a rule: moving letters, or answering and forwarding them. `due` has only retries of the same action.
 * Skips letters that the rule no longer matches.
 */
async function repeat(
  rule: MailProcessingRule,
  due: readonly RuleRetry[],
  sender: AutomaticSender,
): Promise<readonly RuleFailure[]> {
  const letters: LetterOfAccount[] = [];
  const failures: RuleFailure[] = [];
  for (const retry of due)
    try {
      const letter = await readLetterOf(rule, retry.previewId);
      if (letter) letters.push({ ...letter, accountId: retry.accountId });
    } catch (error) {
      failures.push({ cause: reasonsOf(error), retry });
    }
  if (letters.length === 0) return failures;
  if (isMove(due[0]!)) return rule.action.moveTo ? [...failures, ...(await moveToFolder(letters, rule))] : [];
  for (const letter of letters) failures.push(...(await sendRuleLetters(letter, rule, sender)));
  return failures;
}
