import type { SendError } from '../../../types/messages';
import { dataBase } from '../../singletons';
import { obstacleIn, type AutomaticLetter, type AutomaticSender } from '../sending/AutomaticSender';
import { readAutomationHeaders } from './readAutomationHeaders';
import type { RuledLetter } from './ruledLetter';

/** Keys of letters that are being sent, because the rules of two accounts may try to send the same answer at the same time. */
const sending = new Set<string>();

/** Sends an answer or a forwarded letter, unless this account has already sent the same to the same recipients. */
export async function sendOnce(
  sender: AutomaticSender,
  written: AutomaticLetter,
  { id, messageId }: RuledLetter,
  text = '',
): Promise<void> {
  const { account, message } = written;
  const { date: sentOn } = await readAutomationHeaders(id);
  const about = { messageId: messageId ?? '', sentOn };
  const letter = { ...about, accountId: account.id, recipients: String(message.To), text };
  const key = JSON.stringify(letter);
  if (messageId && (sending.has(key) || dataBase.isRuleLetterSent(letter))) return;
  sending.add(key);
  try {
    // `noteRuleLetter` runs just before the end of the letter is transmitted. If the process is killed earlier, the server has
    // not accepted the letter, and it is sent again.
    await sender.send(written, () => void (messageId && dataBase.noteRuleLetter(letter)));
  } catch (error) {
    const mayHaveGone =
      obstacleIn(error) === 'uncertain' || (error as readonly SendError[]).some(({ sent }) => sent);
    if (!mayHaveGone) dataBase.forgetRuleLetter(letter);
    throw error;
  } finally {
    sending.delete(key);
  }
}
