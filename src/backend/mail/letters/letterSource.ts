import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { parseMessage } from '../../../../platform/mail/parseMessage';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { locateOnServer } from '../server/locateOnServer';
import { ServerSessions } from '../server/ServerSessions';
import { sourceRecord } from './sourceRecord';
import { storedTexts } from './storedTexts';

/**
 * Returns the source of a letter. If the store has lost it, fetches it from the server and stores it again. Returns undefined
 * if that fails, too.
 */
export const letterSource = async (previewId: number): Promise<LetterSource | undefined> =>
  (await storedSource(previewId)) ?? reloadMessage(previewId);

/** Returns the source of a letter from the store, without asking a server. */
export async function storedSource(previewId: number): Promise<LetterSource | undefined> {
  if ((await dataBase.getSourceSize(previewId)) === 0) return undefined;
  const file = dataBase.getSourceFile(previewId);
  return file ? { file } : { content: await dataBase.getSourceMessage(previewId) };
}

/**
 * Fetches a letter from its server and replaces the stored source. If the server is unreachable or lacks the letter, the store
 * stays as it is.
 */
async function reloadMessage(previewId: number): Promise<LetterSource | undefined> {
  const sessions = ServerSessions.shared();
  try {
    const place = await locateOnServer(sessions, previewId);
    if (!place) return undefined;
    const session = await sessions.of(place.accountId);
    return await inTempSubfolder(async (folder) => {
      for await (const letter of session.fetchLetters(place.path, [place.UID], folder)) {
        if ('error' in letter) throw letter.error;
        await putSource(previewId, place.accountId, letter, folder);
        return storedSource(previewId);
      }
      return undefined;
    });
  } catch (error) {
    console.error(`Letter ${previewId} cannot be fetched again:`, error);
    return undefined;
  } finally {
    void sessions.end();
  }
}

/** Stores the source of a letter that was fetched again because the store lacks it, and its text if that differs. */
export async function putSource(
  previewId: number,
  accountId: number,
  source: LetterSource,
  folder: string,
): Promise<void> {
  const letter = await parseMessage(source, folder);
  const { htmlBody, plainText, isDecrypted: decryptStatus } = storedTexts(letter, accountId);
  await dataBase.saveSourceMessage({ ...sourceRecord(source), decryptedContent: htmlBody }, previewId);
  if (letter.isEncrypted && !decryptStatus) return;
  if (dataBase.getPreviewById(previewId)?.htmlBody === htmlBody) return;
  // The window shows the stored text. It must match the source, because the signature covers only the source.
  const containAttachments = letter.attachments.length;
  dataBase.updateDecryptResult(previewId, { decryptStatus, plainText, htmlBody, containAttachments });
}
