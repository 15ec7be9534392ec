import { SPECIAL_FOLDERS } from '../../../constants';
import type { MailFolder } from '../../../types/mailFolder';
import { dataBase } from '../../singletons';

/**
 * Call this when a folder that was only on this device exists on the server, too. Queues its letters for upload if it is a Sent
 * folder. Drafts are never queued here, because some are still to be encrypted.
 */
export function queueSentForUpload(
  { id, flags }: Pick<MailFolder, 'id' | 'flags'>,
  letters = dataBase.getKeptMessages(id),
): void {
  if ((flags ?? 0) & SPECIAL_FOLDERS.Sent)
    dataBase.transaction(() => letters.forEach((previewId) => dataBase.markAsUnfiled(previewId)));
}
