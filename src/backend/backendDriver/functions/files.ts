import { readdir, stat, unlink } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { ErrorMsg, ServiceResult } from '../../../types/errors';
import type {
  DescribedFile,
  FileRemoval,
  FileWorkerFunctions,
  ListedFile,
  WorkerHandlers,
} from '../../../types/messages';
import type { SignerProps } from '../../../types/signatures';
import { sideBySide } from '../../batches/sideBySide';
import { getSignProps } from '../../crypto/getSignProps';
import { droppedFiles } from '../../droppedFiles';
import { asErrorMsg, failure, messageOf } from '../../failure';
import { getFileInfo, isBinExtension, isDirectory } from '../../files';
import { logger } from '../../journal';
import { sendMessageToRendererChannel } from '../workerMessages';
import { journalErrors } from './attempt';

const service = 'Документы';
const PROPERTIES = { service, operation: 'Получение свойств документа' };

/** A ".bin" file is signed only when a signature is found in it. */
const signPropsOf = (path: string): Promise<SignerProps[] | undefined> =>
  getSignProps(path).catch(() => undefined);

/** Files as the lists of a tab hold them. Those that cannot be read are told about, and the tab is marked. */
async function describeAll(
  paths: readonly string[],
  earlierFailures: readonly ErrorMsg[],
  fullRoute?: string,
): Promise<ServiceResult<ListedFile[]>> {
  const data: ListedFile[] = [];
  const failures = [...earlierFailures];
  const describe = async (path: string): Promise<ListedFile | ErrorMsg> => {
    try {
      const info = await getFileInfo(path);
      const signProps = isBinExtension(info.extname) ? await signPropsOf(path) : undefined;
      return { ...info, signProps, id: path };
    } catch (error) {
      return asErrorMsg(error, 'getPropertiesByFilePath', {});
    }
  };
  await sideBySide(paths, describe, (found) => {
    if ('id' in found) data.push(found);
    else failures.push(found);
  });
  if (failures.length > 0 && fullRoute) sendMessageToRendererChannel('routeError', fullRoute);
  return { data, errorMsgs: journalErrors(failures, PROPERTIES) };
}

/** Files on disk, which the user has chosen or dropped. */
export const fileFunctions: WorkerHandlers<FileWorkerFunctions> = {
  getPropertiesByFilePath: async ({ file, fullRoute }) => ({
    result: await describeAll([file], [], fullRoute),
  }),

  getDroppedFiles: async ({ paths, fullRoute }) => {
    const { files, errorMsgs } = await droppedFiles(paths);
    return { result: await describeAll([...files], errorMsgs, fullRoute) };
  },

  getFilesFromFolder: async (folder) => {
    const data: DescribedFile[] = [];
    const failures: ErrorMsg[] = [];
    for (const name of await readdir(folder).catch(() => [])) {
      const path = join(folder, name);
      try {
        if (await isDirectory(path)) continue;
        const info = await getFileInfo(path);
        data.push({ ...info, signProps: extname(name) === '.bin' ? await signPropsOf(path) : undefined });
      } catch (error) {
        failures.push(asErrorMsg(error, 'getFilesFromFolder', {}));
      }
    }
    return { result: { data, errorMsgs: journalErrors(failures, PROPERTIES) } };
  },

  removeFiles: async (files) => {
    const result: FileRemoval[] = [];
    for (const file of files) {
      const { path } = file;
      try {
        await unlink(path);
        logger.info(failure({ title: `Удалён документ ${path}`, service, operation: 'Удаление документа' }));
        result.push({ data: { ...file, id: path, size: 0, name: '' } });
      } catch (error) {
        const about = { title: `Не удалось удалить файл ${path}`, text: `removeFile${messageOf(error)}` };
        result.push({ errorMsgs: journalErrors([failure(about)], { service, operation: 'Удаление' }) });
      }
    }
    return { result };
  },

  getFolderStatus: async (path) => {
    try {
      await stat(path);
      return { result: true };
    } catch (error) {
      if (['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code!)) return { result: false };
      const record = asErrorMsg(error, 'getFolderStatus', { title: 'Не удалось проверить путь' });
      const place = { service: 'Почта', operation: 'Сортировка писем' };
      return { result: false, errorMsgs: journalErrors([record], place) };
    }
  },
};
