import { MailError } from '../../../../platform/mail/connection/MailError';
import type { POPSession, PopMessage } from '../../../../platform/mail/pop3/POPSession';
import type { PreviewRow } from '../../../types/messagePreview';
import { dataBase } from '../../singletons';
import { isSamePopLetter } from './isSamePopLetter';

/**
 * Deletes the server's copies of POP3 letters that are stored only on this device. They are still there if the session that
 * should have deleted them was interrupted.
 */
export async function deleteKeptLetters(
  session: POPSession,
  kept: readonly Pick<PreviewRow, 'id' | 'popUID'>[],
  listed: readonly PopMessage[],
): Promise<void> {
  const byId = new Map(listed.map((message) => [message.UID, message]));
  for (const { id, popUID } of kept) {
    const message = byId.get(popUID!);
    if (!message) continue;
    // The source of the letter is not stored here, so the server has the only copy. Keep that copy, and no longer treat the
    // letter as stored only on this device.
    if ((await dataBase.getSourceSize(id)) === 0) {
      dataBase.setMessageIsLocal(id, false);
      continue;
    }
    try {
      if (await isSamePopLetter(session, message, id)) await session.deleteMessage(message.index);
    } catch (error) {
      // A letter that the server refuses to delete stays there. Its id is known, so it is not fetched again.
      if (!(error instanceof MailError) || error.failure !== 'refused') throw error;
    }
  }
}
