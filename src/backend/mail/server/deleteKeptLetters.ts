import { MailError } from '../../../../platform/mail/connection/MailError';
import type { POPSession, PopMessage } from '../../../../platform/mail/pop3/POPSession';
import type { PreviewRow } from '../../../types/messagePreview';
import { dataBase } from '../../singletons';
import { beginningOnServer, headerOnServer, isHeaderOf } from './isSamePopLetter';
import { readStoredLetter } from './storedLetter';

/**
 * Deletes on the server of a POP3 account what is kept only here and yet listed there. Such servers delete nothing before
 * their session has ended well, so the store says it first, and a session that was cut off leaves the letters behind.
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
    try {
      if (await isKeptLetter(session, message, id)) await session.deleteMessage(message.index);
    } catch (error) {
      // What the server refuses stays there. It is known, so it does not come again.
      if (!(error instanceof MailError) || error.failure !== 'refused') throw error;
    }
  }
}

/** A server may give the id of a letter to another one. */
async function isKeptLetter(session: POPSession, message: PopMessage, previewId: number): Promise<boolean> {
  const letter = await readStoredLetter(previewId);
  if (letter.size === 0) {
    // Without a source here the server's copy is the only one after all.
    dataBase.setMessageIsLocal(previewId, false);
    return false;
  }
  const header = await headerOnServer(session, message);
  if (header && !isHeaderOf(letter, header)) return false;
  if (header && (letter.messageId !== '' || letter.size === message.size)) return true;
  const beginning = await beginningOnServer(session, message);
  return letter.beginning.equals(beginning.subarray(0, letter.beginning.length));
}
