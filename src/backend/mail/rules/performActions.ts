import { getObjectEntries } from '../../../shared/objects';
import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule, RuleActionName } from '../../../types/mailRules';
import { saveFlags } from '../letters/saveFlags';
import { reasonsOf, type AutomaticSender } from '../sending/AutomaticSender';
import { moveToFolder } from './moveToFolder';
import { queueAttachmentSave } from './queueAttachmentSave';
import type { LetterOfAccount } from './ruledLetter';
import { doTheSame, currentRule } from './rulesOf';
import { tellRuleErrors } from './tellRuleErrors';
import { retryLater, sayingThatItIsTriedAgain, type RuleFailure } from './ruleFailures';
import { writeLetters } from './writeLetters';

/** A letter that a rule has matched. */
export interface MatchedByRule extends LetterOfAccount {
  /** Rules may answer it and pass it on. */
  readonly mayWrite: boolean;
  /** A process that has ended meanwhile may have done some of it. */
  readonly isRepeated: boolean;
}

interface Performed {
  /** Those of one cause as one. */
  readonly errorMsgs: readonly ErrorMsg[];
  /** Letters to which the rule has not come before the user has switched it off or changed it. */
  readonly left: readonly MatchedByRule[];
}

/** Actions on all letters at once, in the order in which they are done. */
const TOGETHER = { markAsRead, moveTo: moveToFolder };

/** Returns what has failed without a rejection. */
type ActionOnLetter = (
  letter: MatchedByRule,
  rule: MailProcessingRule,
  sender: AutomaticSender,
) => Promise<readonly RuleFailure[] | void>;

/** Answers and forwards: what of both has failed is tried again together. */
const write: ActionOnLetter = async (letter, rule, sender) =>
  letter.mayWrite ? writeLetters(letter, rule, sender) : [];

/** Actions on one letter after another, in their order. The caller of `performActions` does `finishProcessing`. */
const ONE_BY_ONE: Readonly<
  Record<Exclude<RuleActionName, keyof typeof TOGETHER | 'finishProcessing'>, ActionOnLetter>
> = {
  autoReply: write,
  autoForward: write,
  saveAttachments: async (letter, rule) => queueAttachmentSave(letter, rule),
};

/** Does with letters what a rule says. No failure keeps the next action from its turn. */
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
    retryLater(failures);
    for (const { cause, retry } of failures) causes.add(retry ? sayingThatItIsTriedAgain(cause) : cause);
  };

  for (const [name, work] of getObjectEntries(TOGETHER)) if (action[name]) await attempt(work(letters, rule));
  const chosen = new Set(
    getObjectEntries(ONE_BY_ONE).flatMap(([name, work]) => (action[name] ? [work] : [])),
  );
  const left = [...letters];
  for (const letter of letters) {
    const now = currentRule(rule, letter.accountId);
    if (!now || !doTheSame(now, rule)) break;
    left.shift();
    for (const work of chosen) await attempt(work(letter, rule, sender));
  }
  return { errorMsgs: tellRuleErrors(idRule, causes), left };
}

async function markAsRead(letters: readonly MatchedByRule[]): Promise<void> {
  const { errorMsgs } = await saveFlags(
    letters.map(({ id, folderId, accountId }) => ({ previewId: id, folderId, accountId, isViewed: true })),
  );
  if (errorMsgs[0]) throw errorMsgs[0];
}
