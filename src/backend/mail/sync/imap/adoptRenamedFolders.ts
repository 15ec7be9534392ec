import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { ServerFolder } from '../../../../../platform/mail/imap/types';
import type { MailFolder } from '../../../../types/mailFolder';
import { dataBase } from '../../../singletons';
import { isMadeUp, isPlainlySame } from '../../server/storedLetter';
import { shownFolderName } from '../../shownFolderName';

type StoredFolder = Pick<MailFolder, 'id' | 'name'>;

/** Some of these may have gone since. */
const MOST_COMPARED = 50;

/**
 * Gives folders that another program has renamed their new paths, and tells which these are. With the old folder would go what only this
 * computer knows of its letters, and the rules that move others there; those that are kept only here would go to the inbox.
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
      // Whoever goes on without an answer removes the folder. One that the server does not open is taken for a new one.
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

/** Some servers number all of their folders alike: then another letter may stand under the same number. */
async function hasLettersOf(session: IMAPSession, path: string, folderId: number): Promise<boolean> {
  const letters = dataBase
    .getMessagesByUids(folderId, 1, 2 ** 32)
    .filter(({ messageId }) => !isMadeUp(messageId ?? ''))
    .slice(-MOST_COMPARED);
  const ids = new Map(letters.map(({ UID, id }) => [UID!, id]));
  const shown = await session.identifyManyAsync(path, [...ids.keys()]);
  const areSame = await Promise.all(shown.map((letter) => isPlainlySame(ids.get(letter.uid)!, letter)));
  return shown.length > 0 && areSame.every(Boolean);
}
