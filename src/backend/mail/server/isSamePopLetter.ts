import { MailError } from '../../../../platform/mail/connection/MailError';
import { beginningOf, wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { messageIdOf } from '../../../../platform/mail/mime/messageId';
import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { inTempSubfolder } from '../../files';
import { readStoredLetter } from './storedLetter';

/** Whether a POP3 server lists this stored letter: some give the id of one that has gone to another. */
export async function isSamePopLetter(
  session: POPSession,
  message: PopMessage,
  previewId: number,
): Promise<boolean> {
  const letter = await readStoredLetter(previewId);
  if (letter.size === message.size) return true;
  const messageId = await messageIdOnServer(session, message);
  if (messageId || letter.size === 0) return !messageId || messageId === letter.messageId;
  const beginning = await beginningOnServer(session, message);
  return letter.beginning.equals(beginning.subarray(0, letter.beginning.length));
}

/** Nothing from a server that does not show headers alone. */
export const headerOnServer = (session: POPSession, { index }: PopMessage): Promise<Buffer | undefined> =>
  session.fetchHeader(index).catch((error: unknown) => {
    if (error instanceof MailError && error.failure === 'refused') return undefined;
    throw error;
  });

export async function messageIdOnServer(
  session: POPSession,
  message: PopMessage,
): Promise<string | undefined> {
  const header = await headerOnServer(session, message);
  return header && messageIdOf(header);
}

/** Only the letter itself tells one without a Message-ID from others. */
export const beginningOnServer = (session: POPSession, message: PopMessage): Promise<Buffer> =>
  inTempSubfolder(async (folder) => {
    const letter = await session.fetchMessage(message, folder);
    return beginningOf(await wholeOf(letter), message.size);
  });
