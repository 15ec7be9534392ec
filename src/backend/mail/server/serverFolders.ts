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

/** Nothing for a folder that exists only here, as do all those of POP3 accounts. */
export const serverFolder = (folderId: number): ServerFolder | undefined =>
  dataBase.getServerFolder(folderId);

/**
 * Asks for the state of a folder. When the server has numbered its letters anew, the store forgets them first: they come
 * again under their new numbers. Those whose only copy is here, or that are on their way elsewhere, it keeps, and so it does those of
 * which it knows more than the server.
 */
export async function openFolder(session: IMAPSession, folder: ServerFolder): Promise<FolderStatus> {
  const status = await session.folderStatusAsync(folder.name);
  await takeNumbering({ ...folder, uidValidity: status.uidValidity });
  return status;
}

/** A run that comes upon it meanwhile waits: the letters that the first one finds again would be forgotten once more. */
const takeNumbering = serializeByKey(
  ({ id }) => String(id),
  async ({ id, accountId, uidValidity }: ServerFolder & Pick<FolderStatus, 'uidValidity'>) => {
    const known = dataBase.messageGetUidValidity(accountId, id);
    if (known === uidValidity) return;
    if (known) {
      dataBase.markAsToldHere(id);
      await dataBase.messageClearFolderData(accountId, id);
    }
    dataBase.messageSetUidValidity(accountId, id, uidValidity);
  },
);

/** The same for whoever only wants the numbers to hold: opening a large folder takes the server a while. */
export async function expectNumbers(session: IMAPSession, folder: ServerFolder): Promise<void> {
  if (!session.isFolderKnown(folder.name)) await openFolder(session, folder);
}
