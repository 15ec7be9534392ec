import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { FolderStatus } from '../../../../platform/mail/imap/types';
import type { MailFolder } from '../../../types/mailFolder';
import { dataBase } from '../../singletons';

/** A folder that an IMAP server has. */
export interface ServerFolder extends Pick<MailFolder, 'id' | 'accountId'> {
  /** The server's path. */
  readonly name: string;
}

/** Nothing for a folder that exists only here, as do all those of POP3 accounts. */
export const serverFolder = (folderId: number): ServerFolder | undefined =>
  dataBase.getServerFolder(folderId);

/**
 * Asks for the state of a folder. When the server has numbered its letters anew, the store forgets them first: they come
 * again under their new numbers. Those whose only copy is here, or that are on their way elsewhere, it keeps, and so it does those of
 * which it knows more than the server.
 */
export async function openFolder(session: IMAPSession, folder: ServerFolder): Promise<FolderStatus> {
  const { id, accountId, name } = folder;
  const status = await session.folderStatusAsync(name);
  const known = dataBase.messageGetUidValidity(accountId, id);
  if (known !== status.uidValidity) {
    if (known) {
      dataBase.markAsToldHere(id);
      await dataBase.messageClearFolderData(accountId, id);
    }
    dataBase.messageSetUidValidity(accountId, id, status.uidValidity);
  }
  return status;
}

/** The same for whoever only wants the numbers to hold: opening a large folder takes the server a while. */
export async function expectNumbers(session: IMAPSession, folder: ServerFolder): Promise<void> {
  if (!session.isFolderKnown(folder.name)) await openFolder(session, folder);
}
