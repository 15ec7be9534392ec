import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { NewPlace } from '../../../../platform/mail/imap/types';
import { dataBase } from '../../singletons';
import { expectNumbers, type ServerFolder } from './serverFolders';
import { isSameLetter, readStoredLetter, type StoredLetter } from './storedLetter';

/** The number of the letter in a folder of its server, or 0. What another letter is stored for is not it. */
export async function findAgain(
  session: IMAPSession,
  folder: ServerFolder,
  letter: StoredLetter,
): Promise<number> {
  await expectNumbers(session, folder);
  const { messageId, size } = letter;
  if (!messageId && !size) return 0;
  for (const shown of await session.findMessagesAsync(folder.name, messageId, size)) {
    const stored = dataBase.getPreviewId(folder.id, shown.uid);
    if (stored && stored !== letter.id) continue;
    if (await isSameLetter(letter, shown, session, folder.name)) return shown.uid;
  }
  return 0;
}

/** The number of a letter that was just put into the folder: as the server has told it, else as it is found there. */
export async function uidOfArrival(
  session: IMAPSession,
  folder: ServerFolder,
  place: NewPlace,
  previewId: number,
): Promise<number> {
  await expectNumbers(session, folder);
  const isKnown = place.uidValidity === dataBase.messageGetUidValidity(folder.accountId, folder.id);
  if (place.uid && isKnown) return place.uid;
  return findAgain(session, folder, await readStoredLetter(previewId));
}
