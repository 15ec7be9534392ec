import { SPECIAL_FOLDERS } from '../../../constants';
import type { MailFolder } from '../../../types/mailFolder';
import { dataBase } from '../../singletons';

/**
 * Has letters put on the server that their folder has come to belong to. Those that have gone out belong there; drafts do not, for
 * some hold what is to be encrypted.
 */
export function queueSentForUpload(
  { id, flags }: Pick<MailFolder, 'id' | 'flags'>,
  letters = dataBase.getKeptMessages(id),
): void {
  if ((flags ?? 0) & SPECIAL_FOLDERS.Sent)
    dataBase.transaction(() => letters.forEach((previewId) => dataBase.markAsUnfiled(previewId)));
}
