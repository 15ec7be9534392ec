import type { AttachmentWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { isFileExists } from '../../files';
import { dataBase } from '../../singletons';
import { attempt } from './attempt';

/** Attachments of stored letters, as the documents archive lists them. */
export const attachmentFunctions: WorkerHandlers<AttachmentWorkerFunctions> = {
  getMailAttachmentsCount: async () => {
    const about = {
      title: 'Ошибка получения числа вложений',
      text: 'При получении колличества вложений произошла ошибка: ',
      service: 'Контакты',
      operation: 'Список вложений',
    };
    const { data = 0, errorMsgs } = await attempt(about, () => dataBase.getMailAttachmentsCount());
    return { result: data, errorMsgs };
  },

  getMailAttachmentsList: async () => {
    const about = {
      title: 'Не удалось получить список вложений',
      text: 'getMailAttachmentsList: ',
      service: 'Почта',
      operation: 'Список вложений',
    };
    const { data = [], errorMsgs } = await attempt(about, () => dataBase.getMailAttachmentsList());
    return { result: data, errorMsgs };
  },

  checkAttachmentFileAvailability: async (path) => ({ result: await isFileExists(path) }),
};
