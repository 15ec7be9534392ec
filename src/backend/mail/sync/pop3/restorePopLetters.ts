import { MailError } from '../../../../../platform/mail/connection/MailError';
import type { PopMessage, POPSession } from '../../../../../platform/mail/pop3/POPSession';
import { inTempSubfolder } from '../../../files';
import { dataBase } from '../../../singletons';
import { putSource } from '../../letters/letterSource';
import { reloadAttachmentsFromMessage } from '../../letters/reloadAttachments';
import { isMailboxWanted } from '../../server/popMailbox';
import { hasSameServer } from '../accountRun';
import { scheduleFolderRefresh } from '../notify/folderRefresh';

/**
 * Repairs letters that earlier versions confused because of the same Message-ID: the first one got the attachments of all, and
 * the others were stored without a source. Skips letters that the server no longer has.
 */
export async function restorePopLetters(
  session: POPSession,
  accountId: number,
  listed: readonly PopMessage[],
): Promise<void> {
  const byId = new Map(listed.map((message) => [message.UID, message]));
  const whole = new Set<number>();
  for (const { id, popUID } of dataBase.getPopLettersWithoutSource(accountId)) {
    if (isMailboxWanted(accountId) || !hasSameServer(session, accountId)) return;
    const message = byId.get(popUID!);
    const letter = dataBase.getPreviewById(id);
    if (!message || !letter) continue;
    const { folderId, messageId } = letter;
    const first = dataBase.previewIdByUid(accountId, folderId, 0, messageId ?? '') ?? id;
    try {
      await inTempSubfolder(async (folder) => {
        const source = await session.fetchMessage(message, folder);
        // Letters to repair are found by the missing source of `id`. So repair the first letter before `id` gets its source, or
        // else the first one would stay damaged if the process is killed in between.
        if (!whole.has(first)) await reloadAttachmentsFromMessage(first);
        await putSource(id, accountId, source, folder);
      });
    } catch (error) {
      // If the server refuses the letter, the next full sync tries again.
      if (error instanceof MailError && error.failure === 'refused') continue;
      throw error;
    }
    await reloadAttachmentsFromMessage(id);
    whole.add(first).add(id);
    scheduleFolderRefresh(accountId, folderId);
  }
}
