import { dataBase } from '../../singletons';
import { serverFolder } from '../server/serverFolders';
import { withSessions } from '../server/ServerSessions';

/**
 * For a letter that is not to be had: fails as a connection does when its server cannot be reached, which may have it. Otherwise
 * it is nowhere.
 */
export async function throwIfServerUnreachable(previewId: number): Promise<void> {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  const folder = folderId && !dataBase.getMessageIsLocal(previewId) ? serverFolder(folderId) : undefined;
  if (folder)
    await withSessions(async (sessions) => (await sessions.of(folder.accountId)).loginIfNeededAsync());
}
