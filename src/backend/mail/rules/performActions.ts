import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import { saveFlags } from '../letters/saveFlags';
import { reasonsOf, type AutomaticSender } from '../sending/AutomaticSender';
import { moveToFolder } from './moveToFolder';
import type { RuledLetter } from './ruledLetter';
import { isStillOn } from './rulesOf';
import { saveInTurn } from './saveInTurn';
import { tellRuleErrors } from './tellRuleErrors';
import { writeLetters } from './writeLetters';

/** A letter that a rule has matched. */
export interface MatchedByRule extends RuledLetter {
  /** Rules may answer it and pass it on. */
  readonly mayWrite: boolean;
  /** A process that has ended meanwhile may have done some of it. */
  readonly isRepeated: boolean;
}

/** Does with letters what a rule says. Gives the failures, those of one cause as one: none keeps the next action from its turn. */
export async function performActions(
  letters: readonly MatchedByRule[],
  rule: MailProcessingRule,
  sender: AutomaticSender,
): Promise<ErrorMsg[]> {
  const { id: idRule, action } = rule;
  const causes = new Set<string>();
  const attempt = (work: () => Promise<unknown>) =>
    work().catch((error: unknown) => void causes.add(reasonsOf(error)));

  if (action.markAsRead) await attempt(() => markAsRead(letters));
  if (action.moveTo)
    await attempt(() =>
      moveToFolder(
        letters.map(({ id }) => id),
        action.moveToFolderId,
      ),
    );
  for (const letter of letters) {
    if (!isStillOn(rule, letter.accountId!)) break;
    if (letter.mayWrite) for (const cause of await writeLetters(letter, rule, sender)) causes.add(cause);
    if (action.saveAttachments) await attempt(() => saveInTurn(letter, action.saveAttachmentsPath, idRule));
  }
  return tellRuleErrors(idRule, causes);
}

async function markAsRead(letters: readonly RuledLetter[]): Promise<void> {
  const { errorMsgs } = await saveFlags(
    letters.map(({ id, folderId, accountId }) => ({
      previewId: id,
      folderId,
      accountId: accountId!,
      isViewed: true,
    })),
  );
  if (errorMsgs[0]) throw errorMsgs[0];
}
