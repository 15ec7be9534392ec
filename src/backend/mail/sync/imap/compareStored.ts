import type { ServerMessage } from '../../../../../platform/mail/imap/types';
import type { ComparedMessage } from '../../../database/messages/unsettledMessages';
import { dataBase } from '../../../singletons';
import { removableLetters } from '../../server/removableLetters';
import type { ServerFolder } from '../../server/serverFolders';
import { chunked } from '../chunked';
import type { NumberRange } from './uidRanges';

/** Stored letters of a folder by their numbers on the server. */
export type StoredLetters = ReadonlyMap<number, ComparedMessage>;

const byUid = (letters: readonly ComparedMessage[]): StoredLetters =>
  new Map(letters.map((letter) => [letter.UID!, letter]));

export const storedBetween = (folder: ServerFolder, { first, last }: NumberRange): StoredLetters =>
  byUid(dataBase.getMessagesByUids(folder.id, first, last));

export const uidOf = ({ uid }: ServerMessage): number => uid;

/** For a few letters from all over the folder. */
export const storedUnder = (folder: ServerFolder, uids: readonly number[]): StoredLetters =>
  byUid(uids.flatMap((uid) => dataBase.getMessagesByUids(folder.id, uid, uid)));

/**
 * Takes over the flags that the server shows of stored letters; gives the numbers of those that differed. Flags that the
 * folder cannot keep are known here alone, and so are those that were changed here and not yet sent.
 */
export function takeFlags(
  { id: folderId, accountId }: ServerFolder,
  keptFlags: number,
  shown: readonly ServerMessage[],
  stored: StoredLetters,
): Promise<number[]> {
  const unsent = new Map(dataBase.getUnsentFlags(accountId).map((letter) => [letter.previewId, letter]));
  const letters = shown.flatMap(({ uid, flags }) => {
    const letter = stored.get(uid);
    // One that is being moved or deleted has flags of ours on the server.
    if (!letter?.isMirror) return [];
    const old = letter.allFlags ?? 0;
    const { added = 0, removed = 0 } = unsent.get(letter.id) ?? {};
    const taken = (((flags & keptFlags) | (old & ~keptFlags)) & ~removed) | added;
    return taken === old ? [] : { uid, flags: taken };
  });
  return dataBase.updateFlagsIfChanged({ accountId, folderId }, letters);
}

/** Removes letters that the server no longer has; gives the numbers of those that were here. */
export async function removeGone(
  folder: ServerFolder,
  uidNext: number,
  uids: readonly number[],
): Promise<number[]> {
  const removed: number[] = [];
  for await (const some of chunked(uids)) {
    // Read anew each time: by now some may be on their way elsewhere.
    const letters = removableLetters([...storedUnder(folder, some).values()], new Set(), uidNext);
    await dataBase.removeMessages(letters.map(({ id }) => id));
    removed.push(...letters.map(({ UID }) => UID!));
  }
  return removed;
}
