import { MailError } from '../../../../platform/mail/connection/MailError';
import { FolderFlag } from '../../../constants';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { serverFolder, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { isSameLetter, readStoredLetter } from '../server/storedLetter';

const { FolderFlagAllMail, FolderFlagNoSelect, FolderFlagTrash } = FolderFlag;
const has = (flag: number) => (folder: { readonly flags: number | null }) =>
  ((folder.flags ?? 0) & flag) !== 0;

/**
 * Returns those letters that may be marked as stored only on this device because the server no longer has them. Letters that
 * another program has moved to another folder there are added to `failures` instead: the next sync fetches them from that folder,
 * so they would be shown twice. Letters in the server's trash are returned, as the user may still keep them here.
 */
export async function excludeMovedLetters(
  sessions: ServerSessions,
  previewIds: readonly number[],
  failures: Map<number, unknown>,
): Promise<number[]> {
  const places = [...dataBase.getMessagePlaces(previewIds).values()];
  const mirrors = places.filter(({ folderId, localMessage }) => localMessage !== 1 && serverFolder(folderId));
  for (const [accountId, letters] of groupByKey(mirrors, (place) => place.accountId)) {
    const left = new Set(letters.map(({ folderId }) => folderId));
    const folders = dataBase.getMessagesFolders(accountId);
    // On servers with labels, letters are in several folders at once: finding one elsewhere does not mean that it was moved.
    if (folders.some(has(FolderFlagAllMail))) continue;
    for (const { id, flags } of folders) {
      const folder = has(FolderFlagNoSelect | FolderFlagTrash)({ flags }) ? undefined : serverFolder(id);
      if (!folder || left.has(id)) continue;
      const sought = letters.map((letter) => letter.id).filter((letter) => !failures.has(letter));
      for (const letter of await findIn(sessions, folder, sought))
        failures.set(
          letter,
          new MailError('gone', 'Письма здесь больше нет, его переместила другая программа'),
        );
    }
  }
  return previewIds.filter((id) => !failures.has(id));
}

async function findIn(
  sessions: ServerSessions,
  folder: ServerFolder,
  previewIds: readonly number[],
): Promise<number[]> {
  const session = await sessions.of(folder.accountId);
  const letters = await Promise.all(previewIds.map(readStoredLetter));
  const shown = await session.findManyAsync(folder.name, letters).catch((error: unknown) => {
    // If the server refuses to open a folder, no letter can have been moved there.
    if (error instanceof MailError && error.failure === 'refused') return [];
    throw error;
  });
  const found: number[] = [];
  for (const letter of letters)
    for (const one of shown) if (await isSameLetter(letter, one, session, folder.name)) found.push(letter.id);
  return found;
}
