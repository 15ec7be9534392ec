import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import type { LetterForRules } from '../../database/messages/lettersForRules';
import { asErrorMsg } from '../../failure';
import { AutomaticSender } from '../sending/AutomaticSender';
import { performActions, type MatchedByRule } from './performActions';
import { checkMessageAgainstRule, readLetter } from './ruledLetter';
import { isStillOn } from './rulesOf';
import { RULE_FAILED } from './tellRuleErrors';

/**
 * Runs the enabled rules on stored letters, in their order; each sees the letters as they were before the first. What a
 * rule does on servers it does for all letters together. Nobody answers reports. Gives the failures.
 */
export async function processMessagesWithRules(
  accountId: number,
  letters: readonly LetterForRules[],
  rules: readonly MailProcessingRule[],
): Promise<ErrorMsg[]> {
  const enabled = rules.filter(({ enable }) => enable);
  if (enabled.length === 0) return [];
  const errorMsgs: ErrorMsg[] = [];
  let waiting: MatchedByRule[] = [];
  for (const { previewId, mayWrite, isBegun = false } of letters)
    try {
      const letter = await readLetter(previewId, enabled);
      // The account is that of the rules: the letter may stand in another one by now.
      const order = { accountId, mayWrite: mayWrite && !letter?.isReport, isRepeated: isBegun };
      if (letter) waiting.push({ ...letter, ...order });
    } catch (error) {
      errorMsgs.push(asErrorMsg(error, 'processMessagesWithRules', RULE_FAILED));
    }
  const sender = new AutomaticSender();
  for (const rule of enabled) {
    if (!isStillOn(rule, accountId)) continue;
    const matched = new Set(waiting.filter((letter) => checkMessageAgainstRule(letter, rule)));
    if (matched.size > 0) errorMsgs.push(...(await performActions([...matched], rule, sender)));
    if (rule.action.finishProcessing) waiting = waiting.filter((letter) => !matched.has(letter));
  }
  return errorMsgs;
}
