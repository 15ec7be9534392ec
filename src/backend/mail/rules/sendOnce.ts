import type { SendError } from '../../../types/messages';
import { dataBase } from '../../singletons';
import { obstacleIn, type AutomaticLetter, type AutomaticSender } from '../sending/AutomaticSender';
import type { RuledLetter } from './ruledLetter';

/** Sends what a rule says about a letter, unless the same people have had the same from this account already. */
export async function sendOnce(
  sender: AutomaticSender,
  written: AutomaticLetter,
  { messageId }: RuledLetter,
  text = '',
): Promise<void> {
  const { account, message } = written;
  const letter = { accountId: account.id, messageId: messageId ?? '', recipients: String(message.To), text };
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
