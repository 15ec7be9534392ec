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
  /** Lines for the journal. */
  readonly logsInfo: readonly ErrorMsg[];
}

/**
 * Sends a letter, signed and encrypted as asked, and stores a copy of it. Rejects with a list of `SendError`. An error with
 * `sent` means that the letter was sent all the same.
 */
export async function buildAndSendMessage(
  params: SendMessageParams,
  account?: MailAccountProfile,
  /** Marks the letter as written by a program, so that no other program answers it. */
  isAutomatic = false,
  /** Called right before the server can accept the letter. If this throws, the letter is not sent. */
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
