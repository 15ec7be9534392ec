import { messageIdOf } from '../../../../../platform/mail/mime/messageId';
import type { PopMessage, POPSession } from '../../../../../platform/mail/pop3/POPSession';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { ListedLetter } from '../../../database/messages/popMessages';
import { dataBase } from '../../../singletons';
import { headerOnServer } from '../../server/isSamePopLetter';
import { dateHeader } from '../../server/letterHeader';
import { hasSameServer } from '../accountRun';

/**
 * Handles a POP3 mailbox that lists none of the stored letters, because it was emptied, moved or restored. Letters that it lists
 * under new ids get these ids; the others stay here as only copies, and their former ids are returned.
 */
export async function remapPopUids(
  session: POPSession,
  account: MailAccountProfile,
  listed: readonly PopMessage[],
  newestKnown: PopMessage | undefined,
): Promise<string[]> {
  const { id } = account;
  // This quick check is enough for most syncs, because the newest known letter is usually stored.
  if (newestKnown && dataBase.hasCopyOnPopServer(newestKnown.UID, id)) return [];
  const ids = new Set(listed.map(({ UID }) => UID));
  const stored = dataBase.getPOP3MessageUIDs(id);
  if (stored.some(({ popUID }) => ids.has(popUID!))) return [];
  // Some servers number the letters of an emptied mailbox from the beginning again. RFC 1939, 7 allows that.
  const areIdsReused = newestKnown !== undefined && (await isReused(session, id, newestKnown));
  // If the account is new, or deletes fetched letters from the server, none of the listed letters was fetched before.
  const mayHaveNewIds =
    (!newestKnown || areIdsReused) &&
    (stored.length > 0 || (!account.eraseMailFromServer && dataBase.hasOnlyCopies(id)));
  const letters = mayHaveNewIds ? await identify(session, listed) : [];
  if ((stored.length + letters.length === 0 && !areIdsReused) || !hasSameServer(session, id)) return [];
  // Store everything at once. If a broken connection or a killed process left only some new ids stored, the next sync would fetch
  // the other letters again, and delete those that the server lacks.
  return dataBase.transaction(() => {
    if (areIdsReused) dataBase.retirePopUids(id);
    dataBase.setNewPopUids(id, letters);
    const missing = dataBase.getPOP3MessageUIDs(id).filter(({ popUID }) => !ids.has(popUID!));
    dataBase.keepOnlyCopies(missing.map((letter) => letter.id));
    return missing.map(({ popUID }) => popUID!);
  });
}

/** Whether the id of a stored letter now belongs to a letter with another Message-ID. */
async function isReused(session: POPSession, accountId: number, message: PopMessage): Promise<boolean> {
  const stored = dataBase.getMessageIdsByPopUid(message.UID, accountId);
  const header = stored.length > 0 && (await headerOnServer(session, message));
  const messageId = header && messageIdOf(header);
  return Boolean(messageId) && !stored.includes(messageId as string);
}

/** Reads the headers of the listed letters. Leaves out letters without a Message-ID or date. */
async function identify(session: POPSession, listed: readonly PopMessage[]): Promise<ListedLetter[]> {
  const letters: ListedLetter[] = [];
  for (const message of listed) {
    const header = await headerOnServer(session, message);
    const letter = header && identityOf(message, header);
    if (letter) letters.push(letter);
  }
  return letters;
}

/** Undefined if the letter has no Message-ID or no date. */
export function identityOf({ UID: popUID }: PopMessage, header: Buffer): ListedLetter | undefined {
  const [messageId, date] = [messageIdOf(header), dateHeader(header)];
  return messageId && date ? { popUID, messageId, date } : undefined;
}
