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

/** Whether a server takes no letters just now, or is unreachable and the letter itself only there. */
const isPassing = (error: unknown): boolean =>
  error instanceof MailError ||
  (Array.isArray(error) && ['later', 'unreachable'].includes(obstacleIn(error) ?? ''));

/** Answers and forwards a letter as a rule says. What has gone out does not go out again. */
export async function writeLetters(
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
  // Without a Message-ID nobody knows who has already got an answer.
  const isRetried = messageId && errors.some(isPassing);
  const retry = isRetried ? { previewId, accountId, idRule, fromFolder: null } : undefined;
  return errors.map((error) => ({ cause: reasonsOf(error), retry }));
}
