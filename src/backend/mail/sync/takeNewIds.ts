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
  const sized: { readonly id: number; readonly size: number }[] = [];
  for await (const some of inPieces(gone))
    for (const { id } of some) sized.push({ id, size: await dataBase.getSourceSize(id) });
  // Some servers only guess sizes. The Message-ID alone tells when none of the stored letters has kept its id, and in no other case:
  // some machines give the same one to all of their letters.
  const areAllNew = gone.length > 0 && unknown.length === listed.length;
  const sizeOf = ({ size }: { readonly size: number }): number => (areAllNew ? 0 : size);
  const bySize = groupByKey(sized, sizeOf);
  const named = new Map<number, Promise<Candidates>>();
  const away = new Set(dataBase.getPopLettersAway(accountId).filter(({ popUID }) => !ids.has(popUID)));
  const awayOf = groupByKey([...away], sizeOf);
  for (const message of unknown) {
    const size = sizeOf(message);
    const stored = bySize.get(size) ?? [];
    const deleted = awayOf.get(size)?.filter((letter) => away.has(letter)) ?? [];
    if (stored.length === 0 && deleted.length === 0) continue;
    const messageId = await messageIdOnServer(session, message);
    if (messageId === undefined) continue;
    // Thousands may be of one size, as the letters of a machine are: each is read once.
    named.set(size, named.get(size) ?? byMessageId(stored));
    const candidates = (await named.get(size)!).get(messageId) ?? new Set();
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

/** Letters of one size by their Message-IDs. */
type Candidates = ReadonlyMap<string, Set<number>>;

async function byMessageId(letters: readonly { readonly id: number }[]): Promise<Candidates> {
  const candidates = new Map<string, Set<number>>();
  for (const { id } of letters) {
    const { messageId } = await readStoredLetter(id);
    candidates.set(messageId, (candidates.get(messageId) ?? new Set()).add(id));
  }
  return candidates;
}

async function findSame(
  session: POPSession,
  message: PopMessage,
  messageId: string,
  candidates: ReadonlySet<number>,
): Promise<number | undefined> {
  const [first] = candidates;
  if (first === undefined || messageId !== '') return first;
  const beginning = await beginningOnServer(session, message);
  for (const id of candidates) {
    const letter = await readStoredLetter(id);
    if (letter.beginning.equals(beginning.subarray(0, letter.beginning.length))) return id;
  }
  return undefined;
}
