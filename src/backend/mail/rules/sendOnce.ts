import type { SendError } from '../../../types/messages';
import { dataBase } from '../../singletons';
import { obstacleIn, type AutomaticLetter, type AutomaticSender } from '../sending/AutomaticSender';
import { readMarks } from './automaticMarks';
import type { RuledLetter } from './ruledLetter';

/** Letters on their way to a server. Two accounts may answer one letter at the same time. */
const sending = new Set<string>();

/** Sends what a rule says about a letter, unless the same people have had the same from this account already. */
export async function sendOnce(
  sender: AutomaticSender,
  written: AutomaticLetter,
  { id, messageId }: RuledLetter,
  text = '',
): Promise<void> {
  const { account, message } = written;
  const { date: sentOn } = await readMarks(id);
  const about = { messageId: messageId ?? '', sentOn };
  const letter = { ...about, accountId: account.id, recipients: String(message.To), text };
  const key = JSON.stringify(letter);
  if (messageId && (sending.has(key) || dataBase.isRuleLetterSent(letter))) return;
  sending.add(key);
  try {
    // Noted when the server has all but the end of it: if the process is killed earlier, the letter is sent again.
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
