import { MailError } from '../../../../../platform/mail/connection/MailError';
import type { PopMessage, POPSession } from '../../../../../platform/mail/pop3/POPSession';
import { inTempSubfolder } from '../../../files';
import { dataBase } from '../../../singletons';
import { putSource } from '../../letters/letterSource';
import { reloadAttachmentsFromMessage } from '../../letters/reloadAttachments';
import { isMailboxWanted } from '../../server/popMailbox';
import { isServedBy } from '../accountRun';
import { scheduleFolderRefresh } from '../notify/folderRefresh';

/**
 * Earlier versions took a POP3 letter for the first one with its Message-ID: that got its attachments, and nobody its source. When a
 * server had given new ids to all letters, none was left whole. As long as the server has them, both get their own here.
 */
export async function restorePopLetters(
  session: POPSession,
  accountId: number,
  listed: readonly PopMessage[],
): Promise<void> {
  const byId = new Map(listed.map((message) => [message.UID, message]));
  const whole = new Set<number>();
  for (const { id, popUID } of dataBase.getPopLettersWithoutSource(accountId)) {
    if (isMailboxWanted(accountId) || !isServedBy(session, accountId)) return;
    const message = byId.get(popUID!);
    const letter = dataBase.getPreviewById(id);
    if (!message || !letter) continue;
    const { folderId, messageId } = letter;
    const first = dataBase.previewIdByUid(accountId, folderId, 0, messageId ?? '') ?? id;
    try {
      await inTempSubfolder(async (folder) => {
        const source = await session.fetchMessage(message, folder);
        // Before this letter is whole: after a kill the next run comes to it again.
        if (!whole.has(first)) await reloadAttachmentsFromMessage(first);
        await putSource(id, accountId, source, folder);
      });
    } catch (error) {
      // What the server refuses now is asked for again.
      if (error instanceof MailError && error.failure === 'refused') continue;
      throw error;
    }
    await reloadAttachmentsFromMessage(id);
    whole.add(first).add(id);
    scheduleFolderRefresh(accountId, folderId);
  }
}
