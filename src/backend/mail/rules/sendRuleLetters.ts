import { MailError } from '../../../../platform/mail/connection/MailError';
import type { MailProcessingRule } from '../../../types/mailRules';
import {
  obstacleIn,
  reasonsOf,
  type AutomaticLetter,
  type AutomaticSender,
} from '../sending/AutomaticSender';
import type { LetterOfAccount } from './ruledLetter';
import { sendOnce } from './sendOnce';
import type { RuleFailure } from './ruleFailures';
import { answersTo, forwardOf } from './writtenLetters';

/** Whether a retry may succeed: a mail server was unreachable, or accepts no letters at the moment. */
const isTemporary = (error: unknown): boolean =>
  error instanceof MailError ||
  (Array.isArray(error) && ['later', 'unreachable'].includes(obstacleIn(error) ?? ''));

/** Answers and forwards a letter as a rule says. `sendOnce` skips what was already sent. */
export async function sendRuleLetters(
  letter: LetterOfAccount,
  { id: idRule, action }: MailProcessingRule,
  sender: AutomaticSender,
): Promise<readonly RuleFailure[]> {
  const errors: unknown[] = [];
  const attempt = (work: () => Promise<unknown>) => work().catch((error: unknown) => void errors.push(error));
  const sendAll = (written: Promise<AutomaticLetter[]>, text?: string) =>
    attempt(async () => {
      for (const one of await written) await attempt(() => sendOnce(sender, one, letter, text));
    });
  if (action.autoReply) await sendAll(answersTo(letter, action), action.autoReplyMessage);
  if (action.autoForward) await sendAll(forwardOf(letter, action));
  const { id: previewId, accountId, messageId } = letter;
  // Without a Message-ID, a retry cannot tell which answers were already sent.
  const isRetried = messageId && errors.some(isTemporary);
  const retry = isRetried ? { previewId, accountId, idRule, fromFolder: null } : undefined;
  return errors.map((error) => ({ cause: reasonsOf(error), retry }));
}
