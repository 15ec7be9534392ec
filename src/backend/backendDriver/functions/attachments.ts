/*
 * Answers the window's questions about attachments of stored letters, from the database and the
 * file system. Failures of the two listing functions and of saving come back as error messages
 * beside or inside the result. The search for missing files goes further: it tries to restore them
 * from their letters and reports just those that are still absent.
 */
import { createHash } from 'node:crypto';
import { SECTION } from '../../../constants/sections';
import type { AttachmentQuestion, AttachmentWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { isFileExists } from '../../files';
import {
  checkAttachmentFileAvailability,
  restoreAttachmentFiles,
} from '../../mail/letters/reloadAttachments';
import { writeAttachments } from '../../mail/letters/writeAttachments';
import { reporting, resultOf } from '../../report';
import { forEachConcurrent } from '../../concurrency';
import { dataBase } from '../../singletons';

const isOfItsLetter = ({ path, previewId }: AttachmentQuestion): boolean =>
  dataBase.findAttachmentByPath(path) === previewId;

async function missingOf(files: readonly AttachmentQuestion[]): Promise<AttachmentQuestion[]> {
  const missing: AttachmentQuestion[] = [];
  // A path that the database assigns to another letter, or to none, counts as missing without a
  // look at the disk. The disk check uses `wanted`, while callers get `path` back.
  const find = async (file: AttachmentQuestion): Promise<boolean> =>
    isOfItsLetter(file) && isFileExists(file.wanted);
  await forEachConcurrent(files, find, (isThere, file) => !isThere && missing.push(file));
  return missing;
}

/** Functions for attachments of stored letters, which the window lists among the documents. */
export const attachmentFunctions: WorkerHandlers<AttachmentWorkerFunctions> = {
  getMailAttachmentsCount: async () => {
    const about = {
      title: 'Ошибка получения числа вложений',
      functionName: 'При получении колличества вложений произошла ошибка',
      service: SECTION.contacts,
      operation: 'Список вложений',
    };
    const { data = 0, errorMsgs } = await resultOf(about, () => dataBase.getMailAttachmentsCount());
    return { result: data, errorMsgs };
  },

  getMailAttachmentsList: async ({ known }) => {
    const about = {
      title: 'Не удалось получить список вложений',
      functionName: 'getMailAttachmentsList',
      service: SECTION.mail,
      operation: 'Список вложений',
    };
    const { data, errorMsgs } = await resultOf(about, () => dataBase.getMailAttachmentsList());
    if (!data) return { result: {}, errorMsgs };
    // The window sends back the mark of the list it holds. If the new hash is equal, the answer
    // carries the mark alone, and the whole list need not be sent again.
    const mark = createHash('sha256').update(JSON.stringify(data)).digest('base64');
    return { result: mark === known ? { mark } : { data, mark } };
  },

  writeAttachments: async (order) => {
    const about = {
      title: 'Не удалось сохранить вложения',
      functionName: 'writeAttachments',
      service: SECTION.letters,
      operation: 'Сохранение файлов',
    };
    return { result: await reporting(about, () => writeAttachments(order)) };
  },

  checkAttachmentFileAvailability: async (path) => ({
    result: await checkAttachmentFileAvailability(path),
  }),

  findMissingAttachments: async (files) => {
    const lost = await missingOf(files);
    // With two lost files of letter 7 and one whose path is not of its letter, the set is {7}: one
    // restore covers both files, and the third stays missing.
    const letters = new Set(lost.filter(isOfItsLetter).map(({ previewId }) => previewId));
    // A failed restore is logged and the loop goes on, so one bad letter does not keep the others
    // from being restored.
    for (const letter of letters) await restoreAttachmentFiles(letter).catch(console.error);
    const missing = letters.size > 0 ? await missingOf(lost) : lost;
    return { result: missing.map(({ path }) => path) };
  },
};
