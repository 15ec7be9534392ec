import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { FolderStatus } from '../../../../platform/mail/imap/types';
import type { MailFolder } from '../../../types/mailFolder';
import { serializeByKey } from '../../concurrency';
import { dataBase } from '../../singletons';

/** A folder that an IMAP server has. */
export interface ServerFolder extends Pick<MailFolder, 'id' | 'accountId'> {
  /** The server's path. */
  readonly name: string;
}

/** Undefined for a folder that exists only here, such as all folders of POP3 accounts. */
export const serverFolder = (folderId: number): ServerFolder | undefined =>
  dataBase.getServerFolder(folderId);

/**
 * Opens a folder and returns its state. If its UIDVALIDITY has changed, deletes the stored letters, because the next sync fetches
 * them again under new UIDs. Letters that the server could not replace stay: local ones, those being moved, and those with data
 * that only this computer has.
 */
export async function openFolder(session: IMAPSession, folder: ServerFolder): Promise<FolderStatus> {
  const status = await session.folderStatusAsync(folder.name);
  await takeNumbering({ ...folder, uidValidity: status.uidValidity });
  return status;
}

/**
 * Stores a new UIDVALIDITY. One call at a time for each folder, or else a second sync would delete the letters that the first one
 * has just fetched again.
 */
const takeNumbering = serializeByKey(
  ({ id }) => String(id),
  async ({ id, accountId, uidValidity }: ServerFolder & Pick<FolderStatus, 'uidValidity'>) => {
    const known = dataBase.messageGetUidValidity(accountId, id);
    if (known === uidValidity) return;
    if (known) {
      dataBase.keepUntilFound(id);
      await dataBase.messageClearFolderData(accountId, id);
    }
    dataBase.messageSetUidValidity(accountId, id, uidValidity);
  },
);

/**
 * Opens a folder to learn its current UIDVALIDITY. Does nothing if this session knows it already, because opening a large folder
 * is slow.
 */
export async function ensureFolderOpened(session: IMAPSession, folder: ServerFolder): Promise<void> {
  if (!session.isFolderKnown(folder.name)) await openFolder(session, folder);
}
