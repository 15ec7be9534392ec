import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { MessageIdentity, NewPlace, NewPlaces } from '../../../../platform/mail/imap/types';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import type { ServerPlace } from './placeOf';
import { expectNumbers, openFolder, type ServerFolder } from './serverFolders';
import { isSameLetter, readStoredLetter, type StoredLetter } from './storedLetter';

/** The number of the letter in a folder of its server, or 0. What another letter is stored for is not it. */
export async function findAgain(
  session: IMAPSession,
  folder: ServerFolder,
  letter: StoredLetter,
  taken: ReadonlySet<number> = new Set(),
): Promise<number> {
  await expectNumbers(session, folder);
  const { messageId, size } = letter;
  if (!messageId && !size) return 0;
  const shown = await session.findMessagesAsync(folder.name, messageId, size);
  return findAmong(session, folder, letter, shown, taken);
}

async function findAmong(
  session: IMAPSession,
  folder: ServerFolder,
  letter: StoredLetter,
  candidates: readonly MessageIdentity[],
  taken: ReadonlySet<number>,
): Promise<number> {
  for (const shown of candidates) {
    const stored = dataBase.getPreviewId(folder.id, shown.uid);
    if (taken.has(shown.uid) || (stored && stored !== letter.id)) continue;
    if (await isSameLetter(letter, shown, session, folder.name)) return shown.uid;
  }
  return 0;
}

const isTold = (place: NewPlace | undefined, { accountId, id }: ServerFolder): place is NewPlace =>
  Boolean(place?.uid) && place?.uidValidity === dataBase.messageGetUidValidity(accountId, id);

/** The number of a letter that was just put into the folder: as the server has told it, else as it is found there. */
export async function uidOfArrival(
  session: IMAPSession,
  folder: ServerFolder,
  place: NewPlace,
  previewId: number,
): Promise<number> {
  await expectNumbers(session, folder);
  return isTold(place, folder) ? place.uid : findAgain(session, folder, await readStoredLetter(previewId));
}

/**
 * The same for letters that were moved there together, by their ids; `told` is by their numbers in the folder that they have
 * left. Those that did not arrive are missing.
 */
export async function uidsOfArrivals(
  session: IMAPSession,
  folder: ServerFolder,
  told: NewPlaces,
  letters: readonly ServerPlace[],
): Promise<Map<number, number>> {
  await expectNumbers(session, folder);
  const uids = new Map<number, number>();
  for (const { id, UID } of letters) {
    const place = told.get(UID);
    if (isTold(place, folder)) uids.set(id, place.uid);
  }
  const untold = letters.filter(({ id }) => !uids.has(id));
  if (untold.length === 0) return uids;
  const latest = groupByKey(await latestOf(session, folder, 2 * letters.length), (shown) => shown.messageId);
  const taken = new Set(uids.values());
  for (const { id } of untold) {
    const letter = await readStoredLetter(id);
    const uid =
      (await findAmong(session, folder, letter, latest.get(letter.messageId) ?? [], taken)) ||
      (await findAgain(session, folder, letter, taken));
    if (uid) uids.set(id, uid);
    taken.add(uid);
  }
  return uids;
}

/** What has come into the folder last: to look for each of many letters would take minutes in a large one. */
async function latestOf(
  session: IMAPSession,
  folder: ServerFolder,
  count: number,
): Promise<MessageIdentity[]> {
  const { uidNext } = await openFolder(session, folder);
  const uids = Array.from({ length: Math.min(count, uidNext - 1) }, (_, index) => uidNext - 1 - index);
  return session.identifyManyAsync(folder.name, uids);
}
