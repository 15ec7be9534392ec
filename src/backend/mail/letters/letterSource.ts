import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { parseMessage } from '../../../../platform/mail/parseMessage';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { placeOf } from '../server/placeOf';
import { ServerSessions } from '../server/ServerSessions';
import { sourceRecord } from './sourceRecord';
import { storedTexts } from './storedTexts';

/**
 * The letter as it came: from the store, or fetched again from its server and stored when the store has lost it. Nothing when
 * it is not to be had anywhere.
 */
export const letterSource = async (previewId: number): Promise<LetterSource | undefined> =>
  (await storedSource(previewId)) ?? reloadMessage(previewId);

/** The letter as the store has it. */
export async function storedSource(previewId: number): Promise<LetterSource | undefined> {
  if ((await dataBase.getSourceSize(previewId)) === 0) return undefined;
  const file = dataBase.getSourceFile(previewId);
  return file ? { file } : { content: await dataBase.getSourceMessage(previewId) };
}

/**
 * Fetches the letter from its server again, and stores it in place of what is there. When the server does not have it, or
 * cannot be reached, the store keeps what it has.
 */
async function reloadMessage(previewId: number): Promise<LetterSource | undefined> {
  const sessions = ServerSessions.shared();
  try {
    const place = await placeOf(sessions, previewId);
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

/** Stores what a server has given of a letter whose source the store had lost. */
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
  // What is shown must be what the letter says, and its signature covers.
  if (dataBase.getPreviewById(previewId)?.htmlBody === htmlBody) return;
  const containAttachments = letter.attachments.length;
  dataBase.updateDecryptResult(previewId, { decryptStatus, plainText, htmlBody, containAttachments });
}
