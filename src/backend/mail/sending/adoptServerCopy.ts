import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { sourceRecord } from '../letters/sourceRecord';
import type { ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { toUnixSeconds, fetchDateHeader } from './fetchDateHeader';

const secondOfStored = (previewId: number): number =>
  toUnixSeconds(new Date(dataBase.getPreviewById(previewId)?.date ?? 0));

/**
 * Many mail services store a copy of each sent letter themselves. Links the letter stored here to that copy, because only the
 * letter stored here has the Bcc recipients and the text of an encrypted letter. Returns false if there is no copy.
 */
export async function adoptServerCopy(
  sessions: ServerSessions,
  folder: ServerFolder,
  previewId: number,
): Promise<boolean> {
  const session = await sessions.of(folder.accountId);
  const { messageId, htmlBody } = dataBase.getPreviewById(previewId)!;
  for (const { uid, size } of await session.findMessagesAsync(folder.name, messageId!, 0)) {
    const stored = dataBase.getPreviewId(folder.id, uid);
    // The date must match, too. The Message-ID is not enough: automatic answers to one letter may share it, and so may two
    // letters sent from one draft on two computers.
    const second = stored ? secondOfStored(stored) : await fetchDateHeader(session, folder.name, uid);
    if (second !== secondOfStored(previewId)) continue;
    if (size !== (await dataBase.getSourceSize(previewId)))
      await inTempSubfolder(async (place) => {
        // The sizes differ because the service has added something, such as headers. Store its version.
        for await (const letter of session.fetchLetters(folder.name, [uid], place)) {
          if ('error' in letter) throw letter.error;
          await dataBase.saveSourceMessage(
            { ...sourceRecord(letter), decryptedContent: htmlBody },
            previewId,
          );
        }
      });
    // A sync may have stored the server's copy as a letter of its own: delete that row.
    if (stored && stored !== previewId) dataBase.messageRemove(stored, folder.id);
    dataBase.markAsOnServer(previewId, uid);
    return true;
  }
  return false;
}
