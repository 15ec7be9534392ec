import type { StoredAttachment } from '../../../types/messageAttachment';
import { report } from '../../report';
import { dataBase } from '../../singletons';
import { reloadAttachmentsFromMessage } from './reloadAttachments';

export { saveMessageAttachments } from './saveMessageAttachments';

/** The attachments of a letter with their contents, read again from the letter itself when one has lost its own. */
export async function getAttachments(previewId: number): Promise<StoredAttachment[]> {
  try {
    const stored = await dataBase.getMessageAttachments(previewId);
    const isWhole = stored.length > 0 && stored.every(({ content, size }) => content || size === 0);
    return isWhole ? stored : await reloadAttachmentsFromMessage(previewId);
  } catch (error) {
    const title = `Ошибка вложений сообщения с ID ${previewId}`;
    report(error, { title, service: 'Почта', operation: 'Получение вложений сообщения' });
    return [];
  }
}
