import { SPECIAL_FOLDERS } from '../../../constants';
import type { MailFolder } from '../../../types/mailFolder';
import { dataBase } from '../../singletons';

/**
 * Queues the letters of a Sent folder for upload, once the server has such a folder. Drafts are never queued here, because some
 * are still to be encrypted.
 */
export function queueSentForUpload(
  { id, flags }: Pick<MailFolder, 'id' | 'flags'>,
  letters = dataBase.getKeptMessages(id),
): void {
  if ((flags ?? 0) & SPECIAL_FOLDERS.Sent)
    dataBase.transaction(() => letters.forEach((previewId) => dataBase.markAsUnfiled(previewId)));
}
