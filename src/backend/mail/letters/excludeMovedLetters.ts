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
 * Leaves out letters that another program has put into another folder since the last synchronisation, and notes them as failures:
 * kept here, they would be there twice with the next one. What it has thrown away may be kept.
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
    // There each letter stands in several folders.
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
    // A folder that cannot be opened is none that letters are moved to.
    if (error instanceof MailError && error.failure === 'refused') return [];
    throw error;
  });
  const found: number[] = [];
  for (const letter of letters)
    for (const one of shown) if (await isSameLetter(letter, one, session, folder.name)) found.push(letter.id);
  return found;
}
