import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { sourceRecord } from '../letters/sourceRecord';
import type { ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { secondOf, fetchDateHeader } from './fetchDateHeader';

const secondOfStored = (previewId: number): number =>
  secondOf(new Date(dataBase.getPreviewById(previewId)?.date ?? 0));

/**
 * Many services file what is sent through them by themselves. Then the letter that is stored here stands for that copy, with
 * what only its sender knows: who was in Bcc, and the text of a letter that he cannot decrypt. False when there is none.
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
    // Automatic answers to one letter may share their Message-ID, and so may what two computers have sent of one draft.
    const second = stored ? secondOfStored(stored) : await fetchDateHeader(session, folder.name, uid);
    if (second !== secondOfStored(previewId)) continue;
    if (size !== (await dataBase.getSourceSize(previewId)))
      await inTempSubfolder(async (place) => {
        // The service has added something of its own.
        for await (const letter of session.fetchLetters(folder.name, [uid], place)) {
          if ('error' in letter) throw letter.error;
          await dataBase.saveSourceMessage(
            { ...sourceRecord(letter), decryptedContent: htmlBody },
            previewId,
          );
        }
      });
    // A synchronisation may have been faster, and so may another process with this letter.
    if (stored && stored !== previewId) dataBase.messageRemove(stored, folder.id);
    dataBase.markAsOnServer(previewId, uid);
    return true;
  }
  return false;
}
