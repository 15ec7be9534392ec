import { createWriteStream } from 'node:fs';
import { chmod, mkdtemp } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { addInlineAttachmentForMessage } from '../../src/backend/messages/addInlineAttachmentForMessage';
import { takeInlineImages } from '../../src/backend/messages/takeInlineImages';
import { failure, isErrorMsg, messageOf } from '../../src/backend/failure';
import {
  cleanFileName,
  fillNewFile,
  getFileInfo,
  MAIL_TEMP_DIRS,
  namesTogether,
  writeNewFile,
} from '../../src/backend/files';
import { dataBase } from '../../src/backend/singletons';
import { report, reporting } from '../../src/backend/report';
import type { AttachedFiles, WrittenAttachment } from '../../src/types/fileRequests';
import type { AttachmentRequests, Handlers, InlineImage } from '../../src/types/messages';
import type { Application } from '../Application';
import { withContents } from '../attachmentContents';
import { openFile } from '../openFile';

const SAVING = { service: 'Сообщения', operation: 'Сохранение файлов' };

type Attachment = AttachedFiles['attachedFiles'][number];

/** One plain name, whatever the letter says. */
function nameOf({ filename }: Attachment): string {
  const name = filename ?? '';
  return /^(\s*|\.{1,2})$/.test(name) ? 'Вложение' : cleanFileName(name);
}

function bytesOf({ content, size }: Attachment): Buffer {
  // An empty file in its place would look like the real one.
  if (!content && size) throw new Error('Содержимое вложения не загружено');
  return Buffer.from(content ?? '', 'base64');
}

async function saveArchive(attachments: readonly Attachment[], path: string): Promise<void> {
  const zip = new ZipFile();
  const names = await namesTogether(attachments.map(nameOf));
  for (const [index, attachment] of attachments.entries()) {
    zip.addBuffer(bytesOf(attachment), names[index]!, { compressionLevel: 9 });
  }
  zip.end();
  await fillNewFile(path, (free) => pipeline(zip.outputStream, createWriteStream(free)));
}

/** Attachments of letters, pictures in their texts, and the menu over a letter. */
export function attachmentHandlers(app: Application): Handlers<AttachmentRequests> {
  const { shell, router } = app;

  return {
    saveFile: ({ attachedFiles }) =>
      reporting({ functionName: 'saveFile', title: 'Не удалось сохранить вложения', ...SAVING }, async () => {
        const folder = await shell.chooseFolder({ title: 'Сохранение файла' });
        if (folder === undefined) return;
        const files = await withContents(router, attachedFiles);
        const [first, ...more] = files;
        if (!first) return;
        if (more.length > 0) await saveArchive(files, join(folder, 'files.zip'));
        else await writeNewFile(join(folder, nameOf(first)), bytesOf(first));
      }),

    saveFileInTmp: ({ attachedFiles, justOpen }) =>
      reporting({ functionName: 'saveFileInTmp', ...SAVING }, async () => {
        let target = MAIL_TEMP_DIRS;
        try {
          const folder = await mkdtemp(target);
          const written: WrittenAttachment[] = [];
          for (const attachment of await withContents(router, attachedFiles)) {
            target = join(folder, nameOf(attachment));
            const path = await writeNewFile(target, bytesOf(attachment));
            if (justOpen) {
              // What somebody changes in this copy would go with it.
              await chmod(path, 0o400);
              await openFile(shell, path);
            }
            const { content: _, ...rest } = attachment;
            written.push({
              ...rest,
              ...(await getFileInfo(path)),
              filename: basename(path),
              fromTmpDir: true,
            });
          }
          return justOpen ? undefined : written;
        } catch (error) {
          // It was saved, but nothing opens it.
          if (isErrorMsg(error)) throw error;
          const title = `Не удалось сохранить файл ${target}`;
          throw failure({ ...SAVING, title, text: `saveFileInTmp${messageOf(error)}` });
        }
      }),

    addInlineAttachmentForMessage: async (request) => {
      try {
        return await addInlineAttachmentForMessage(request);
      } catch (error) {
        throw failure({
          service: 'Почта',
          operation: 'Отправление письма',
          title: 'Ошибка при скачивании файла',
          text: isErrorMsg(error) ? error.title : messageOf(error),
        });
      }
    },

    getInlineAttachesFromDB: (question) => {
      const data: InlineImage[] = [];
      try {
        for (const image of takeInlineImages(dataBase, question)) data.push(image);
        return { data, errorMsgs: [] };
      } catch (error) {
        const about = { service: 'Почта', operation: 'Получение изображений подписи' };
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
      await app.mainWindow?.popupMenu([
        { id: 'selectAll', label: 'Выделить всё', shortcut: `${key}+A`, edit: 'selectAll' },
        { id: 'copy', label: 'Копировать', shortcut: `${key}+C`, edit: 'copy', isDisabled: !isTextSelected },
      ]);
    },
  };
}
