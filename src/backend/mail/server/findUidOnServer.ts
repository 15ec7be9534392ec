import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { MessageIdentity, NewPlace, NewPlaces } from '../../../../platform/mail/imap/types';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import type { ServerPlace } from './locateOnServer';
import { ensureFolderOpened, type ServerFolder } from './serverFolders';
import { isSameLetter, readStoredLetter, type StoredLetter } from './storedLetter';

/** Returns the UID of the letter in `folder`, or 0. Skips UIDs that are stored for other letters. */
export type Find = (session: IMAPSession, folder: ServerFolder, letter: StoredLetter) => Promise<number>;

export const findUidOnServer: Find = (session, folder, letter) =>
  createBatchFinder([letter.id])(session, folder, letter);

/** `findUidOnServer` for many letters: one search per folder serves them all. UIDs in `taken` are skipped. */
export function createBatchFinder(previewIds: readonly number[], taken: Iterable<number> = []): Find {
  const looks = new Map<number, { shown: Promise<Map<string, MessageIdentity[]>>; taken: Set<number> }>();
  const lookThrough = async (session: IMAPSession, { name }: ServerFolder) => {
    const letters = await Promise.all(previewIds.map(readStoredLetter));
    return groupByKey(await session.findManyAsync(name, letters), ({ messageId }) => messageId);
  };
  return async (session, folder, letter) => {
    await ensureFolderOpened(session, folder);
    const look = looks.get(folder.id) ?? { shown: lookThrough(session, folder), taken: new Set(taken) };
    looks.set(folder.id, look);
    for (const shown of (await look.shown).get(letter.messageId) ?? []) {
      const stored = dataBase.getPreviewId(folder.id, shown.uid);
      if (look.taken.has(shown.uid) || (stored && stored !== letter.id)) continue;
      if (!(await isSameLetter(letter, shown, session, folder.name))) continue;
      look.taken.add(shown.uid);
      return shown.uid;
    }
    return 0;
  };
}

const isTold = (place: NewPlace | undefined, { accountId, id }: ServerFolder): place is NewPlace =>
  Boolean(place?.uid) && place?.uidValidity === dataBase.messageGetUidValidity(accountId, id);

/**
 * Returns the UID of a letter that was just put into `folder`: from `place` if the server has reported it, or else by a search.
 * Returns 0 if the letter is not found.
 */
export async function uidOfArrival(
  session: IMAPSession,
  folder: ServerFolder,
  place: NewPlace,
  previewId: number,
): Promise<number> {
  await ensureFolderOpened(session, folder);
  return isTold(place, folder)
    ? place.uid
    : findUidOnServer(session, folder, await readStoredLetter(previewId));
}

/**
 * `uidOfArrival` for letters that were moved together. `told` has the new places that the server has reported, by old UID.
 * Returns the new UIDs by letter id, without letters that did not arrive.
 */
export async function uidsOfArrivals(
  session: IMAPSession,
  folder: ServerFolder,
  told: NewPlaces,
  letters: readonly ServerPlace[],
): Promise<Map<number, number>> {
  await ensureFolderOpened(session, folder);
  const uids = new Map<number, number>();
  for (const { id, UID } of letters) {
    const place = told.get(UID);
    if (isTold(place, folder)) uids.set(id, place.uid);
  }
  const untold = letters.flatMap(({ id }) => (uids.has(id) ? [] : id));
  const find = createBatchFinder(untold, uids.values());
  for (const id of untold) {
    const uid = await find(session, folder, await readStoredLetter(id));
    if (uid) uids.set(id, uid);
  }
  return uids;
}
