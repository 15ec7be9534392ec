import { dataBase } from '../../singletons';
import { serverFolder } from '../server/serverFolders';
import { withSessions } from '../server/ServerSessions';

/**
 * Call this if a letter cannot be read. If its server is unreachable, rejects with the connection error, so that the rule is
 * retried. Otherwise a retry would not help.
 */
export async function throwIfServerUnreachable(previewId: number): Promise<void> {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  const folder = folderId && !dataBase.getMessageIsLocal(previewId) ? serverFolder(folderId) : undefined;
  if (folder)
    await withSessions(async (sessions) => (await sessions.of(folder.accountId)).loginIfNeededAsync());
}
