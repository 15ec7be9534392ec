import { getObjectEntries } from '../../../shared/objects';
import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule, RuleActionName } from '../../../types/mailRules';
import { saveFlags } from '../letters/saveFlags';
import { reasonsOf, type AutomaticSender } from '../sending/AutomaticSender';
import { moveToFolder } from './moveToFolder';
import { queueAttachmentSave } from './queueAttachmentSave';
import type { LetterOfAccount } from './ruledLetter';
import { areRulesEquivalent, currentRule } from './rulesOf';
import { markRuleAsFailed } from './markRuleAsFailed';
import { queueRetries, withRetryNote, type RuleFailure } from './ruleFailures';
import { sendRuleLetters } from './sendRuleLetters';

export interface MatchedByRule extends LetterOfAccount {
  /** Whether rules may answer and forward the letter. */
  readonly mayWrite: boolean;
  /** True if the program ended while rules were running for this letter. Some of their actions may already be done. */
  readonly isRepeated: boolean;
}

interface Performed {
  /** The failures of the rule, one record for each different cause. */
  readonly errorMsgs: readonly ErrorMsg[];
  /** Letters for which `LETTER_ACTIONS` have not run, because the user has disabled or changed the rule. */
  readonly left: readonly MatchedByRule[];
}

/** Actions that run once for all letters, in this order. */
const BULK_ACTIONS = { markAsRead, moveTo: moveToFolder };

/** Returns the failures. A rejection counts as one failure. */
type ActionOnLetter = (
  letter: MatchedByRule,
  rule: MailProcessingRule,
  sender: AutomaticSender,
) => Promise<readonly RuleFailure[] | void>;

/** Answers and forwards a letter. This is one action, because both are retried together. */
const answerAndForward: ActionOnLetter = async (letter, rule, sender) =>
  letter.mayWrite ? sendRuleLetters(letter, rule, sender) : [];

/** Actions that run for each letter, in this order. The caller of `performActions` handles `finishProcessing`. */
const LETTER_ACTIONS: Readonly<
  Record<Exclude<RuleActionName, keyof typeof BULK_ACTIONS | 'finishProcessing'>, ActionOnLetter>
> = {
  autoReply: answerAndForward,
  autoForward: answerAndForward,
  saveAttachments: async (letter, rule) => queueAttachmentSave(letter, rule),
};

/** Runs the actions of a rule on letters. If one action fails, the others still run. */
export async function performActions(
  letters: readonly MatchedByRule[],
  rule: MailProcessingRule,
  sender: AutomaticSender,
): Promise<Performed> {
  const { id: idRule, action } = rule;
  const causes = new Set<string>();
  const attempt = async (work: Promise<readonly RuleFailure[] | void>) => {
    const failures: readonly RuleFailure[] | void = await work.catch((error: unknown) => [
      { cause: reasonsOf(error) },
    ]);
    if (!failures) return;
    queueRetries(failures);
    for (const { cause, retry } of failures) causes.add(retry ? withRetryNote(cause) : cause);
  };

  for (const [name, work] of getObjectEntries(BULK_ACTIONS))
    if (action[name]) await attempt(work(letters, rule));
  const chosen = new Set(
    getObjectEntries(LETTER_ACTIONS).flatMap(([name, work]) => (action[name] ? [work] : [])),
  );
  const left = [...letters];
  for (const letter of letters) {
    const now = currentRule(rule, letter.accountId);
    if (!now || !areRulesEquivalent(now, rule)) break;
    left.shift();
    for (const work of chosen) await attempt(work(letter, rule, sender));
  }
  return { errorMsgs: markRuleAsFailed(idRule, causes), left };
}

async function markAsRead(letters: readonly MatchedByRule[]): Promise<void> {
  const { errorMsgs } = await saveFlags(
    letters.map(({ id, folderId, accountId }) => ({ previewId: id, folderId, accountId, isViewed: true })),
  );
  if (errorMsgs[0]) throw errorMsgs[0];
}
