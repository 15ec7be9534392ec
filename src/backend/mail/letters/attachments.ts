import { SECTION } from '../../../constants/sections';
import type { ListedAttachment, StoredAttachment } from '../../../types/messageAttachment';
import { isAttachFileWhole } from '../../database/messageFiles';
import { report } from '../../report';
import { dataBase } from '../../singletons';
import { reloadAttachmentsFromMessage } from './reloadAttachments';

export { saveMessageAttachments } from './saveMessageAttachments';

/** Returns the attachments without their contents. If the store has lost them, reads them from the letter again. */
export async function listAttachments(previewId: number): Promise<ListedAttachment[]> {
  const listed = dataBase.getAttachesInfo(previewId);
  if (listed.length > 0 || !dataBase.getPreviewById(previewId)?.containAttachments) return listed;
  await reloadAttachmentsFromMessage(previewId);
  return dataBase.getAttachesInfo(previewId);
}

const isWhole = async (attachment: StoredAttachment): Promise<boolean> =>
  attachment.contentPath
    ? isAttachFileWhole(attachment)
    : Boolean(attachment.content) || attachment.size === 0;

/**
 * Returns the attachments with their contents. If none is stored, or the content of one is lost, reads all of them from the
 * letter again.
 */
export async function getAttachments(previewId: number): Promise<StoredAttachment[]> {
  try {
    const stored = await dataBase.getMessageAttachments(previewId);
    const areWhole = await Promise.all(stored.map(isWhole));
    if (stored.length > 0 && !areWhole.includes(false)) return stored;
    const again = await reloadAttachmentsFromMessage(previewId);
    // The letter cannot be read: return at least the intact attachments.
    return again.length > 0
      ? again
      : stored.map((one, place) => (areWhole[place] ? one : { ...one, content: '' }));
  } catch (error) {
    const title = `Ошибка вложений сообщения с ID ${previewId}`;
    report(error, { title, service: SECTION.mail, operation: 'Получение вложений сообщения' });
    return [];
  }
}
