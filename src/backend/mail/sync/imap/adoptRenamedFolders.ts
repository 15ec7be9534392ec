import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { ServerFolder } from '../../../../../platform/mail/imap/types';
import type { MailFolder } from '../../../../types/mailFolder';
import { dataBase } from '../../../singletons';
import { isGeneratedMessageId, hasSameIdAndSize } from '../../server/storedLetter';
import { shownFolderName } from '../../shownFolderName';

type StoredFolder = Pick<MailFolder, 'id' | 'name'>;

/**
 * How many letters of a missing folder to look for in a new one, which may be the same folder under a new name. Several, because
 * some may have been deleted since.
 */
const MOST_COMPARED = 50;

/**
 * Finds folders that another program has renamed, stores their new paths and returns their ids. If they were deleted and added
 * again, rules would lose their target folder, and data that only this computer has would be lost.
 */
export async function adoptRenamedFolders(
  session: IMAPSession,
  accountId: number,
  gone: readonly StoredFolder[],
  added: readonly ServerFolder[],
): Promise<ReadonlySet<number>> {
  const renamed = new Set<number>();
  for (const folder of gone.length > 0 ? added : []) {
    const left = gone.filter(({ id }) => !renamed.has(id));
    const id = await formerOf(session, accountId, folder.path, left).catch((error: unknown) => {
      // If the connection is broken, throw, or else the caller would delete the old folder. If the server only cannot open the
      // folder, treat it as new.
      if (session.isDisconnected) throw error;
    });
    if (!id) continue;
    dataBase.moveFolderToServer(id, folder, shownFolderName(folder.path));
    renamed.add(id);
  }
  return renamed;
}

async function formerOf(
  session: IMAPSession,
  accountId: number,
  path: string,
  gone: readonly StoredFolder[],
): Promise<number | undefined> {
  const { uidValidity } = await session.folderStatusAsync(path);
  for (const { id } of gone)
    if (
      dataBase.messageGetUidValidity(accountId, id) === uidValidity &&
      (await hasLettersOf(session, path, id))
    )
      return id;
  return undefined;
}

/** Some servers use the same UIDVALIDITY for all folders, so compare the letters too. */
async function hasLettersOf(session: IMAPSession, path: string, folderId: number): Promise<boolean> {
  const letters = dataBase
    .getMessagesByUids(folderId, 1, 2 ** 32)
    .filter(({ messageId }) => !isGeneratedMessageId(messageId ?? ''))
    .slice(-MOST_COMPARED);
  const ids = new Map(letters.map(({ UID, id }) => [UID!, id]));
  const shown = await session.identifyManyAsync(path, [...ids.keys()]);
  const areSame = await Promise.all(shown.map((letter) => hasSameIdAndSize(ids.get(letter.uid)!, letter)));
  return shown.length > 0 && areSame.every(Boolean);
}
