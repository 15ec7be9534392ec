/*
 * Builds the functions that answer requests of pages about files in letters. Files are written by
 * the backend worker, which is reached through `router`, while dialogs, opening and showing go
 * through `shell`. Pictures in the text are read from and saved to the database directly. Failures
 * mostly end as a rejected request with a title for the user, but reading pictures returns its
 * error beside the data.
 */
import { chmod, mkdtemp } from 'node:fs/promises';
import { basename } from 'node:path';
import { addInlineAttachmentForMessage } from '../../src/backend/mail/pictures/addInlineAttachmentForMessage';
import { takeInlineImages } from '../../src/backend/mail/pictures/takeInlineImages';
import { failure, isErrorMsg, messageOf } from '../../src/backend/failure';
import { getFileInfo, MAIL_TEMP_DIRS } from '../../src/backend/files';
import { dataBase } from '../../src/backend/singletons';
import { report, reporting } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { WriteAttachmentsRequest, WrittenAttachment } from '../../src/types/fileRequests';
import type { AttachmentRequests, Handlers, InlineImage } from '../../src/types/messages';
import type { Application } from '../Application';
import { openFile } from '../files/openFile';

const SAVING = { service: SECTION.letters, operation: 'Сохранение файлов' };

/** Handles attachments of letters, pictures in their text, and the context menu of a letter. */
export function attachmentHandlers(app: Application): Handlers<AttachmentRequests> {
  const { shell, router } = app;

  /** Returns the paths of the written files. */
  async function write(order: WriteAttachmentsRequest): Promise<string[]> {
    // The worker answers with either error messages or paths. Callers run this outside
    // `reporting`, so its error messages are thrown just as they came.
    const answer = await router.callBackendApiFromMain('writeAttachments', order);
    if (answer?.errorMsgs) throw answer.errorMsgs;
    return answer?.result ?? [];
  }

  return {
    saveFile: async ({ attachedFiles }) => {
      const folder = await reporting(
        { functionName: 'saveFile', title: 'Не удалось сохранить вложения', ...SAVING },
        () => shell.chooseFolder({ title: 'Сохранение файла' }),
      );
      const isArchive = attachedFiles.length > 1;
      // A cancelled dialog gives no folder, and then nothing is written. One file is saved as it
      // is; two or more set `isArchive`.
      if (folder !== undefined && attachedFiles.length > 0) await write({ attachedFiles, folder, isArchive });
    },

    saveFileInTmp: async ({ attachedFiles, justOpen }) => {
      const about = { functionName: 'saveFileInTmp', title: 'Не удалось сохранить файл', ...SAVING };
      // Each call gets a new folder with a random ending, so files of the same name from different
      // calls do not meet.
      const folder = await reporting(about, () => mkdtemp(MAIL_TEMP_DIRS));
      const paths = await write({ attachedFiles, folder });
      return reporting(about, async () => {
        const written: WrittenAttachment[] = [];
        // Paths are matched with attachments by position: `paths[1]` belongs to
        // `attachedFiles[1]`. The worker has to keep this order and must not return more paths
        // than it was given files.
        for (const [index, path] of paths.entries()) {
          if (justOpen) {
            // Read-only, because changes would be lost when the temporary folder is deleted.
            await chmod(path, 0o400);
            await openFile(shell, path);
          }
          const { content: _, ...rest } = attachedFiles[index]!;
          // The order of the spreads matters: facts about the written file replace those of the
          // attachment, and the name comes from the path last, as it may differ from the one asked
          // for. The content is left out, since the file now holds it.
          written.push({ ...rest, ...(await getFileInfo(path)), filename: basename(path), fromTmpDir: true });
        }
        return justOpen ? undefined : written;
      });
    },

    addInlineAttachmentForMessage: async (request) => {
      try {
        return await addInlineAttachmentForMessage(request);
      } catch (error) {
        // An error that already is a message for the user would lose its meaning as plain text, so
        // its title becomes the text here.
        throw failure({
          service: SECTION.mail,
          operation: 'Отправление письма',
          title: 'Ошибка при скачивании файла',
          text: isErrorMsg(error) ? error.title : messageOf(error),
        });
      }
    },

    restoreInlineImages: ({ messageId, images }) => {
      for (const image of images) dataBase.saveMessageDraftInlineAttach(image, messageId);
    },

    getInlineAttachesFromDB: (question) => {
      const data: InlineImage[] = [];
      try {
        // Pictures are added one at a time, so those taken before a failure are still returned. If
        // the third one throws, the answer has two pictures and one error.
        for (const image of takeInlineImages(dataBase, question)) data.push(image);
        return { data, errorMsgs: [] };
      } catch (error) {
        const about = { service: SECTION.mail, operation: 'Получение изображений подписи' };
        const title = 'Не удалось получить файлы с базы данных';
        const record = report(error, { functionName: 'getInlineAttachesFromDB', title, ...about });
        return { data, errorMsgs: [record] };
      }
    },

    getInlneAttachPath: () =>
      reporting({ functionName: 'getInlneAttachPath', title: 'Не удалось выбрать файл' }, () =>
        shell.chooseFile({
          title: 'Выбор изображения',
          filters: [{ name: 'All Files', extensions: ['jpeg', 'jpg', 'png'] }],
        }),
      ),

    showMessageContextMenu: async (isTextSelected) => {
      const key = process.platform === 'darwin' ? 'Command' : 'Ctrl';
      // Without a main window no menu appears, and the request still succeeds.
      await app.mainWindow?.popupMenu([
        { id: 'selectAll', label: 'Выделить всё', shortcut: `${key}+A`, edit: 'selectAll' },
        { id: 'copy', label: 'Копировать', shortcut: `${key}+C`, edit: 'copy', isDisabled: !isTextSelected },
      ]);
    },
  };
}
