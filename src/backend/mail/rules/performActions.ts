import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { failure } from '../../failure';
import { saveFlags } from '../letters/saveFlags';
import { reasonsOf, type AutomaticLetter, type AutomaticSender } from '../sending/AutomaticSender';
import { moveToFolder } from './moveToFolder';
import type { RuledLetter } from './ruledLetter';
import { saveAttachments } from './saveAttachments';
import { sendOnce } from './sendOnce';
import { answersTo, forwardOf } from './writtenLetters';

export const RULE_FAILED = {
  title: 'Ошибка обработки писем. Одно или несколько правил работает некорректно.',
  service: 'MailAccounts',
  operation: 'Настройки почтового аккаунта',
};

/** A letter that a rule has matched. */
export interface MatchedByRule extends RuledLetter {
  /** Rules may answer it and pass it on. */
  readonly mayWrite: boolean;
}

/** Does with letters what a rule says. Gives the failures, those of one cause as one: none keeps the next action from its turn. */
export async function performActions(
  letters: readonly MatchedByRule[],
  { id: idRule, action }: MailProcessingRule,
  sender: AutomaticSender,
): Promise<ErrorMsg[]> {
  const causes = new Set<string>();
  const attempt = (work: () => Promise<unknown>) =>
    work().catch((error: unknown) => void causes.add(reasonsOf(error)));
  const sendAll = (about: RuledLetter, written: Promise<AutomaticLetter[]>, text?: string) =>
    attempt(async () => {
      for (const letter of await written) await attempt(() => sendOnce(sender, letter, about, text));
    });

  if (action.markAsRead) await attempt(() => markAsRead(letters));
  if (action.moveTo)
    await attempt(() =>
      moveToFolder(
        letters.map(({ id }) => id),
        action.moveToFolderId,
      ),
    );
  for (const letter of letters) {
    if (action.autoReply && letter.mayWrite)
      await sendAll(letter, answersTo(letter, action), action.autoReplyMessage);
    if (action.autoForward && letter.mayWrite) await sendAll(letter, forwardOf(letter, action));
    if (action.saveAttachments) await attempt(() => saveAttachments(letter, action.saveAttachmentsPath));
  }

  const errorMsgs = [...causes].map((text) => failure({ ...RULE_FAILED, text }));
  if (errorMsgs.length > 0)
    sendMessageToRenderer(
      'ruleErrors',
      errorMsgs.map((record) => ({ idRule, ...record })),
    );
  return errorMsgs;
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
