import { SECTION } from '../../../constants/sections';
import type { ListedAttachment, StoredAttachment } from '../../../types/messageAttachment';
import { isAttachFileWhole } from '../../database/messageFiles';
import { report } from '../../report';
import { dataBase } from '../../singletons';
import { reloadAttachmentsFromMessage } from './reloadAttachments';

export { saveMessageAttachments } from './saveMessageAttachments';

/** What a letter has; read again from the letter itself when the store has lost that. */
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

/** The attachments of a letter with their contents, read again from the letter itself when one has lost its own. */
export async function getAttachments(previewId: number): Promise<StoredAttachment[]> {
  try {
    const stored = await dataBase.getMessageAttachments(previewId);
    const areWhole = await Promise.all(stored.map(isWhole));
    if (stored.length > 0 && !areWhole.includes(false)) return stored;
    const again = await reloadAttachmentsFromMessage(previewId);
    // Of a letter that is not to be had, the sound ones are worth having all the same.
    return again.length > 0
      ? again
      : stored.map((one, place) => (areWhole[place] ? one : { ...one, content: '' }));
  } catch (error) {
    const title = `Ошибка вложений сообщения с ID ${previewId}`;
    report(error, { title, service: SECTION.mail, operation: 'Получение вложений сообщения' });
    return [];
  }
}
