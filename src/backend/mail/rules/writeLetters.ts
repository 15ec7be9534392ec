import { MailError } from '../../../../platform/mail/connection/MailError';
import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import { dataBase } from '../../singletons';
import { AutomaticSender, obstacleIn, reasonsOf, type AutomaticLetter } from '../sending/AutomaticSender';
import { readLetterOf, type RuledLetter } from './ruledLetter';
import { sendOnce } from './sendOnce';
import { tellRuleErrors } from './tellRuleErrors';
import { sayingThatItIsTriedAgain, TRIED_AGAIN_AFTER_MS } from './triedAgain';
import { answersTo, forwardOf } from './writtenLetters';

/** Nobody waits for an automatic answer by then. */
const GIVEN_UP_AFTER_MS = 2 * 24 * 3_600_000;

interface Failure {
  readonly cause: string;
  /** A server takes no letters just now. */
  readonly isPassing: boolean;
}

const failureOf = (error: unknown): Failure => {
  const obstacle = Array.isArray(error) ? obstacleIn(error) : undefined;
  // The letter itself is on a server that is away.
  const isAway = error instanceof MailError;
  return {
    cause: reasonsOf(error),
    isPassing: isAway || obstacle === 'later' || obstacle === 'unreachable',
  };
};

/** Answers a letter and passes it on, as a rule says. What has gone out does not go out again. */
async function write(
  letter: RuledLetter,
  { action }: MailProcessingRule,
  sender: AutomaticSender,
): Promise<readonly Failure[]> {
  const failures: Failure[] = [];
  const attempt = (work: () => Promise<unknown>) =>
    work().catch((error: unknown) => void failures.push(failureOf(error)));
  const sendAll = (written: Promise<AutomaticLetter[]>, text?: string) =>
    attempt(async () => {
      for (const one of await written) await attempt(() => sendOnce(sender, one, letter, text));
    });
  if (action.autoReply) await sendAll(answersTo(letter, action), action.autoReplyMessage);
  if (action.autoForward) await sendAll(forwardOf(letter, action));
  return failures;
}

/** The same for the first time. Gives what has failed, also what is tried again later on. */
export async function writeLetters(
  letter: RuledLetter,
  rule: MailProcessingRule,
  sender: AutomaticSender,
): Promise<readonly string[]> {
  const failures = await write(letter, rule, sender);
  // Of a letter without a Message-ID nobody knows who has had an answer already.
  const isPutOff = letter.messageId && failures.some(({ isPassing }) => isPassing);
  if (!isPutOff) return failures.map(({ cause }) => cause);
  dataBase.writeLater(
    { previewId: letter.id, accountId: letter.accountId!, idRule: rule.id },
    TRIED_AGAIN_AFTER_MS,
  );
  return failures.map(({ cause, isPassing }) => (isPassing ? sayingThatItIsTriedAgain(cause) : cause));
}

/** Writes what servers have not taken before. Gives what will not go out any more. */
export async function writeAgain(
  accountId: number,
  rules: readonly MailProcessingRule[],
): Promise<ErrorMsg[]> {
  const sender = new AutomaticSender();
  const errorMsgs: ErrorMsg[] = [];
  for (const { since, ...order } of dataBase.getLettersToWrite(accountId)) {
    const rule = rules.find(({ id, enable }) => id === order.idRule && enable);
    const letter = rule && (await readLetterOf(rule, order.previewId));
    const failures = letter ? await write({ ...letter, accountId }, rule, sender) : [];
    const isEarly = Date.now() - since < GIVEN_UP_AFTER_MS;
    if (isEarly && failures.some(({ isPassing }) => isPassing))
      dataBase.writeLater(order, TRIED_AGAIN_AFTER_MS);
    else {
      dataBase.forgetLetterToWrite(order);
      errorMsgs.push(...tellRuleErrors(order.idRule, new Set(failures.map(({ cause }) => cause))));
    }
  }
  return errorMsgs;
}
