import type { SendError } from '../../../types/messages';
import { dataBase } from '../../singletons';
import { obstacleIn, type AutomaticLetter, type AutomaticSender } from '../sending/AutomaticSender';
import { readMarks } from './automaticMarks';
import type { RuledLetter } from './ruledLetter';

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
  if (messageId && !dataBase.beginRuleLetter(letter)) return;
  try {
    await sender.send(written);
  } catch (error) {
    const mayHaveGone =
      obstacleIn(error) === 'uncertain' || (error as readonly SendError[]).some(({ sent }) => sent);
    if (!mayHaveGone) dataBase.forgetRuleLetter(letter);
    throw error;
  }
}
