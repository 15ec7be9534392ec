import { MailError } from '../../../../platform/mail/connection/MailError';
import { messageIdOf } from '../../../../platform/mail/mime/messageId';
import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { dataBase } from '../../singletons';
import { writtenOn } from './letterHeader';

/** Undefined if the server refuses: TOP is an optional command (RFC 1939, 7). */
export const headerOnServer = (session: POPSession, { index }: PopMessage): Promise<Buffer | undefined> =>
  session.fetchHeader(index).catch((error: unknown) => {
    if (error instanceof MailError && error.failure === 'refused') return undefined;
    throw error;
  });

/**
 * Whether the letter that a POP3 server lists under the id of a stored one has its Message-ID, or its date if it has none. Ask this
 * before deleting it there: a few servers give the id of a deleted letter to a new one.
 */
export async function isSamePopLetter(
  session: POPSession,
  message: PopMessage,
  previewId: number,
): Promise<boolean> {
  const header = await headerOnServer(session, message);
  if (!header) return true;
  const stored = dataBase.getPreviewById(previewId);
  const [messageId, date] = [messageIdOf(header), writtenOn(header)];
  return messageId ? messageId === stored?.messageId : !date || date === stored?.date;
}
