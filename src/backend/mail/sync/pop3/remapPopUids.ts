import { messageIdOf } from '../../../../../platform/mail/mime/messageId';
import type { PopMessage, POPSession } from '../../../../../platform/mail/pop3/POPSession';
import type { ListedLetter } from '../../../database/messages/popMessages';
import { dataBase } from '../../../singletons';
import { headerOnServer } from '../../server/isSamePopLetter';
import { writtenOn } from '../../server/letterHeader';
import { isServedBy } from '../accountRun';

/**
 * Call this when a POP3 server lists no known id, because its mailbox was moved or restored. Finds stored letters by Message-ID
 * and date and stores their new ids, or else they would be fetched again.
 */
export async function remapPopUids(
  session: POPSession,
  accountId: number,
  listed: readonly PopMessage[],
): Promise<void> {
  // The account is new, or deletes fetched letters from the server, so none of the listed letters was fetched before.
  if (dataBase.getPOP3MessageUIDs(accountId).length === 0) return;
  const letters: ListedLetter[] = [];
  for (const message of listed) {
    const header = await headerOnServer(session, message);
    const [messageId, date] = header ? [messageIdOf(header), writtenOn(header)] : [];
    if (messageId && date) letters.push({ popUID: message.UID, messageId, date });
  }
  // Store all ids at once. If a broken connection left only some of them known, the next sync would fetch the other letters
  // again.
  if (isServedBy(session, accountId)) dataBase.setNewPopUids(accountId, letters);
}
