import { MailError } from '../../../../platform/mail/connection/MailError';
import type { POPSession, PopMessage } from '../../../../platform/mail/pop3/POPSession';
import type { PreviewRow } from '../../../types/messagePreview';
import { dataBase } from '../../singletons';
import { isSamePopLetter } from './isSamePopLetter';

/**
 * Deletes letters on a POP3 server that are kept only here but are still listed there, because the session that should have
 * deleted them broke off.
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
    // Without a source here, the server has the only copy.
    if ((await dataBase.getSourceSize(id)) === 0) {
      dataBase.setMessageIsLocal(id, false);
      continue;
    }
    try {
      if (await isSamePopLetter(session, message, id)) await session.deleteMessage(message.index);
    } catch (error) {
      // A letter that the server refuses to delete stays there. Its id is known, so it does not come again.
      if (!(error instanceof MailError) || error.failure !== 'refused') throw error;
    }
  }
}
