import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import type { SendError } from '../../../types/messages';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { prefixError } from '../sync/prefixError';
import { submitLetter, submitHiddenCopies } from './submitLetter';
import { journalLines } from './journalLines';
import { saveSentCopy } from './saveSentCopy';
import { writeLetter } from './writeLetter';

export interface SendResult {
  readonly result: MailOperationResult;
  /** What the journal is told. */
  readonly logsInfo: readonly ErrorMsg[];
}

/**
 * Sends a letter, signed and encrypted as asked, and files a copy of it. Is rejected with a list of `SendError`; those with
 * `sent` say that the letter has gone out all the same. `isAutomatic` marks letters that nobody has written by hand, so that
 * no other machine answers them. `beforeEnd` is called before the server can take the letter; when it fails, nothing is sent.
 */
export async function buildAndSendMessage(
  params: SendMessageParams,
  account?: MailAccountProfile,
  isAutomatic = false,
  beforeEnd?: () => void,
): Promise<SendResult> {
  let isSent = false;
  try {
    return await inTempSubfolder(async (folder) => {
      const sender = account ?? dataBase.getMailAccount(params.message.profileId);
      const letter = await writeLetter(params, sender, isAutomatic, folder);
      const logsInfo = await journalLines(letter);
      await submitLetter(letter, beforeEnd);
      isSent = true;
      const unsent = await submitHiddenCopies(letter);
      const result = await saveSentCopy(letter, folder).catch((error: unknown) => {
        throw [...unsent, ...[error].flat()];
      });
      if (unsent.length > 0) throw unsent;
      return { result, logsInfo };
    });
  } catch (error) {
    const title = isSent ? 'Письмо отправлено. Не удалось сохранить сообщение' : 'Ошибка при отправке письма';
    const records: readonly unknown[] = Array.isArray(error) ? error : [error];
    throw records.map((record): SendError => ({
      ...prefixError(record, 'buildAndSendMessage', title),
      ...(isSent && { sent: true }),
    }));
  }
}
