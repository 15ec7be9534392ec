import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { asGone } from '../../database/messages/lostPopUids';
import { dataBase } from '../../singletons';
import { headerOnServer, isHeaderOf, isLetterAway, traitsIn } from './isSamePopLetter';
import { readStoredLetter } from './storedLetter';

/** The newest known letters as their servers have shown them last, by account and id. */
const shown = new Map<number, ReadonlyMap<string, string>>();

/**
 * Some POP3 servers give the id of a letter that has gone to a new one, which may also be as long. The former one loses the id then:
 * the new one would never come, or be deleted in its place. New letters are listed last: as soon as a known one is still the one that
 * is stored, so are those before it. Gives the ids.
 */
export async function freeNewestIds(
  session: POPSession,
  accountId: number,
  listed: readonly PopMessage[],
): Promise<ReadonlySet<string>> {
  const before = shown.get(accountId);
  const now = new Map<string, string>();
  const freed = new Set<string>();
  for (const message of listed.toReversed()) {
    const { UID } = message;
    if (!dataBase.checkMessageByPopUID(UID, accountId)) continue;
    const header = await headerOnServer(session, message);
    if (!header) break;
    const traits = JSON.stringify(traitsIn(header));
    now.set(UID, traits);
    if (before?.get(UID) === traits || !(await freeIfReused(accountId, UID, header))) break;
    freed.add(UID);
  }
  shown.set(accountId, now);
  return freed;
}

async function freeIfReused(accountId: number, UID: string, header: Buffer): Promise<boolean> {
  const id = dataBase.findMessageByPopUID(UID, accountId)?.id;
  if (id) {
    if (isHeaderOf(await readStoredLetter(id), header)) return false;
    dataBase.setPopUid(id, asGone(UID));
    return true;
  }
  const away = dataBase.getPopLettersAway(accountId).find(({ popUID }) => popUID === UID);
  if (!away || isLetterAway(away, traitsIn(header), true)) return false;
  dataBase.setPopUidAway(away, asGone(UID));
  return true;
}
