import { MailError } from '../../../../platform/mail/connection/MailError';
import { messageIdOf } from '../../../../platform/mail/mime/messageId';
import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { dataBase } from '../../singletons';
import { dateHeader } from './letterHeader';

/** Undefined if the server refuses: TOP is an optional command (RFC 1939, 7). */
export const headerOnServer = (session: POPSession, { index }: PopMessage): Promise<Buffer | undefined> =>
  session.fetchHeader(index).catch((error: unknown) => {
    if (error instanceof MailError && error.failure === 'refused') return undefined;
    throw error;
  });

/**
 * Whether the POP3 id still belongs to the stored letter: compares the Message-ID, or the date if there is none. True if the
 * server does not return the header. Call this before deleting a letter on the server, because a few servers give the id of a
 * deleted letter to a new one.
 */
export async function isSamePopLetter(
  session: POPSession,
  message: PopMessage,
  previewId: number,
): Promise<boolean> {
  const header = await headerOnServer(session, message);
  if (!header) return true;
  const stored = dataBase.getPreviewById(previewId);
  const [messageId, date] = [messageIdOf(header), dateHeader(header)];
  return messageId ? messageId === stored?.messageId : !date || date === stored?.date;
}
