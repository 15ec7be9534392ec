import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import { saveFlags } from '../letters/saveFlags';
import { reasonsOf, type AutomaticSender } from '../sending/AutomaticSender';
import { moveOrPutOff } from './moveLater';
import type { RuledLetter } from './ruledLetter';
import { doTheSame, presentRule } from './rulesOf';
import { saveInTurn } from './saveInTurn';
import { tellRuleErrors } from './tellRuleErrors';
import { writeLetters } from './writeLetters';

/** A letter that a rule has matched. */
export interface MatchedByRule extends RuledLetter {
  /** The account of the rule. */
  readonly accountId: number;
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

/** Does with letters what a rule says. No failure keeps the next action from its turn. */
export async function performActions(
  letters: readonly MatchedByRule[],
  rule: MailProcessingRule,
  sender: AutomaticSender,
): Promise<Performed> {
  const { id: idRule, action } = rule;
  const causes = new Set<string>();
  const attempt = (work: () => Promise<unknown>) =>
    work().catch((error: unknown) => void causes.add(reasonsOf(error)));

  if (action.markAsRead) await attempt(() => markAsRead(letters));
  if (action.moveTo) await attempt(() => moveOrPutOff(letters, rule));
  const left = [...letters];
  for (const letter of letters) {
    const now = presentRule(rule, letter.accountId);
    if (!now || !doTheSame(now, rule)) break;
    left.shift();
    if (letter.mayWrite) for (const cause of await writeLetters(letter, rule, sender)) causes.add(cause);
    if (action.saveAttachments) await attempt(() => saveInTurn(letter, action.saveAttachmentsPath, idRule));
  }
  return { errorMsgs: tellRuleErrors(idRule, causes), left };
}

async function markAsRead(letters: readonly MatchedByRule[]): Promise<void> {
  const { errorMsgs } = await saveFlags(
    letters.map(({ id, folderId, accountId }) => ({ previewId: id, folderId, accountId, isViewed: true })),
  );
  if (errorMsgs[0]) throw errorMsgs[0];
}
