import type { ServerMessage } from '../../../../../platform/mail/imap/types';
import type { ComparedMessage } from '../../../database/messages/unsettledMessages';
import { dataBase } from '../../../singletons';
import { removableLetters } from '../../server/removableLetters';
import type { ServerFolder } from '../../server/serverFolders';
import { chunked } from '../chunked';
import type { NumberRange } from './uidRanges';

/** Stored letters of a folder, by UID. */
export type StoredLetters = ReadonlyMap<number, ComparedMessage>;

const byUid = (letters: readonly ComparedMessage[]): StoredLetters =>
  new Map(letters.map((letter) => [letter.UID!, letter]));

export const storedBetween = (folder: ServerFolder, { first, last }: NumberRange): StoredLetters =>
  byUid(dataBase.getMessagesByUids(folder.id, first, last));

export const uidOf = ({ uid }: ServerMessage): number => uid;

/** Returns the stored letters with these UIDs, with one query for each. For a range, use `storedBetween`. */
export const storedByUids = (folder: ServerFolder, uids: readonly number[]): StoredLetters =>
  byUid(uids.flatMap((uid) => dataBase.getMessagesByUids(folder.id, uid, uid)));

/**
 * Updates the flags of stored letters from the server and returns the UIDs of changed letters. Keeps flags that the folder cannot
 * store on the server (not in `keptFlags`), and changes made here that are not sent yet.
 */
export function updateStoredFlags(
  { id: folderId, accountId }: ServerFolder,
  keptFlags: number,
  shown: readonly ServerMessage[],
  stored: StoredLetters,
): Promise<number[]> {
  const unsent = new Map(dataBase.getUnsentFlags(accountId).map((letter) => [letter.previewId, letter]));
  const letters = shown.flatMap(({ uid, flags }) => {
    const letter = stored.get(uid);
    // Skip a letter that is being moved or deleted: for that, this program may have set flags on the server, such as \Deleted.
    if (!letter?.isMirror) return [];
    const old = letter.allFlags ?? 0;
    const { added = 0, removed = 0 } = unsent.get(letter.id) ?? {};
    const taken = (((flags & keptFlags) | (old & ~keptFlags)) & ~removed) | added;
    return taken === old ? [] : { uid, flags: taken };
  });
  return dataBase.updateFlagsIfChanged({ accountId, folderId }, letters);
}

/** Deletes stored letters that the server no longer has. Returns their UIDs. */
export async function removeMissingLetters(
  folder: ServerFolder,
  uidNext: number,
  uids: readonly number[],
): Promise<number[]> {
  const removed: number[] = [];
  for await (const some of chunked(uids)) {
    // Read the letters again for each chunk, because the user may have begun to move some of them to another folder.
    const letters = removableLetters([...storedByUids(folder, some).values()], new Set(), uidNext);
    await dataBase.removeMessages(letters.map(({ id }) => id));
    removed.push(...letters.map(({ UID }) => UID!));
  }
  return removed;
}
