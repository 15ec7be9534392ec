import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { beginningOnServer, messageIdOnServer } from '../server/isSamePopLetter';
import { readStoredLetter } from '../server/storedLetter';
import { inPieces } from './inPieces';

/**
 * A POP3 server that was moved or restored lists its letters under new ids. Those that are stored take them: they would come a
 * second time otherwise, and the first ones would go. Those that were deleted here would come back.
 */
export async function takeNewIds(
  session: POPSession,
  accountId: number,
  listed: readonly PopMessage[],
  unknown: readonly PopMessage[],
): Promise<void> {
  if (unknown.length === 0) return;
  const ids = new Set(listed.map(({ UID }) => UID));
  const gone = dataBase.getPOP3MessageUIDs(accountId).filter(({ popUID }) => !ids.has(popUID!));
  const bySize = new Map<number, Set<number>>();
  for await (const some of inPieces(gone))
    for (const { id } of some) {
      const size = await dataBase.getSourceSize(id);
      bySize.set(size, (bySize.get(size) ?? new Set()).add(id));
    }
  const away = new Set(dataBase.getPopLettersAway(accountId).filter(({ popUID }) => !ids.has(popUID)));
  const awayOf = groupByKey([...away], ({ size }) => size);
  for (const message of unknown) {
    const candidates = bySize.get(message.size) ?? new Set();
    const deleted = awayOf.get(message.size)?.filter((letter) => away.has(letter)) ?? [];
    if (candidates.size === 0 && deleted.length === 0) continue;
    const messageId = await messageIdOnServer(session, message);
    if (messageId === undefined) continue;
    const id = await findSame(session, message, messageId, candidates);
    if (id) {
      dataBase.setPopUid(id, message.UID);
      candidates.delete(id);
      continue;
    }
    const same = deleted.find((letter) => letter.messageId === messageId);
    if (!same) continue;
    dataBase.setPopUidAway(same, message.UID);
    away.delete(same);
  }
}

async function findSame(
  session: POPSession,
  message: PopMessage,
  messageId: string,
  candidates: ReadonlySet<number>,
): Promise<number | undefined> {
  if (candidates.size === 0) return undefined;
  const beginning = messageId === '' ? await beginningOnServer(session, message) : undefined;
  for (const id of candidates) {
    const letter = await readStoredLetter(id);
    if (letter.messageId !== messageId) continue;
    if (!beginning || letter.beginning.equals(beginning.subarray(0, letter.beginning.length))) return id;
  }
  return undefined;
}
