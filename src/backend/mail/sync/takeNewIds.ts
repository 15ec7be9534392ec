import { messageIdOf } from '../../../../platform/mail/mime/messageId';
import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import {
  beginningOnServer,
  headerOnServer,
  isLetterAway,
  nameIn,
  nameOf,
  traitsIn,
  type LetterTraits,
} from '../server/isSamePopLetter';
import { readStoredLetter } from '../server/storedLetter';
import { inPieces } from './inPieces';

/**
 * Letters that are none of these, by account and server. An account may never fetch its oldest letters, and would ask for their headers
 * every few seconds.
 */
const others = new Map<string, Set<string>>();
/** Some servers give the id of one letter to another. */
const keyOf = ({ UID, size }: PopMessage): string => `${UID} ${size}`;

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
  // Some servers only guess sizes. They do not count when none of the stored letters has kept its id, and in no other case.
  const areAllNew = gone.length > 0 && unknown.length === listed.length;
  const sizeOf = ({ size }: { readonly size: number }): number => (areAllNew ? 0 : size);
  const bySize = groupByKey(sized, sizeOf);
  const named = new Map<number, Promise<Candidates>>();
  const away = new Set(dataBase.getPopLettersAway(accountId).filter(({ popUID }) => !ids.has(popUID)));
  const awayOf = groupByKey([...away], sizeOf);
  const left: { readonly message: PopMessage; readonly traits: LetterTraits }[] = [];
  let isFoundAgain = false;
  const server = `${accountId} ${session.server.hostname}`;
  const asked = others.get(server) ?? new Set();
  others.set(server, asked);
  for (const message of unknown) {
    if (asked.has(keyOf(message))) continue;
    const size = sizeOf(message);
    const stored = bySize.get(size) ?? [];
    if (stored.length === 0 && !awayOf.has(size)) continue;
    const header = await headerOnServer(session, message);
    if (header === undefined) {
      asked.add(keyOf(message));
      continue;
    }
    const messageId = messageIdOf(header);
    // Thousands may be of one size, as the letters of a machine are: each is read once.
    named.set(size, named.get(size) ?? byName(stored));
    const candidates = (await named.get(size)!).get(nameIn(header)) ?? new Set();
    const id = await findSame(session, message, messageId, candidates);
    if (id) {
      dataBase.setPopUid(id, message.UID);
      candidates.delete(id);
      isFoundAgain = true;
    } else left.push({ message, traits: traitsIn(header) });
  }
  // The next letter of a machine may have the Message-ID and size of a deleted one. Where no stored letter has come under a new id,
  // the server has given out none: then only the date can tell that a letter is not new. What has neither date nor Message-ID is.
  for (const { message, traits } of left) {
    const deleted = awayOf.get(sizeOf(message)) ?? [];
    const isLikely = isFoundAgain && traits.messageId !== '';
    const same = deleted.find((letter) => away.has(letter) && isLetterAway(letter, traits, isLikely));
    if (!same) {
      asked.add(keyOf(message));
      continue;
    }
    dataBase.setPopUidAway(same, message.UID);
    away.delete(same);
  }
}

/** Letters of one size by their names. */
type Candidates = ReadonlyMap<string, Set<number>>;

async function byName(letters: readonly { readonly id: number }[]): Promise<Candidates> {
  const candidates = new Map<string, Set<number>>();
  for (const { id } of letters) {
    const name = nameOf(await readStoredLetter(id));
    candidates.set(name, (candidates.get(name) ?? new Set()).add(id));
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
