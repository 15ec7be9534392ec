import { readdir, unlink } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { ErrorMsg } from '../../../types/errors';
import type {
  DescribedFile,
  FileRemoval,
  FileWorkerFunctions,
  WorkerHandlers,
} from '../../../types/messages';
import type { SignerProps } from '../../../types/signatures';
import { getSignProps } from '../../crypto/getSignProps';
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

/** Files on disk, which the user has chosen or dropped. */
export const fileFunctions: WorkerHandlers<FileWorkerFunctions> = {
  getPropertiesByFilePath: async ({ file, fullRoute }) => {
    try {
      const info = await getFileInfo(file);
      const signProps = isBinExtension(info.extname) ? await signPropsOf(file) : undefined;
      return { result: { data: [{ ...info, signProps, id: info.path }], errorMsgs: [] } };
    } catch (error) {
      const record = asErrorMsg(error, 'getPropertiesByFilePath', {});
      if (fullRoute) sendMessageToRendererChannel('routeError', fullRoute);
      return { result: { data: [], errorMsgs: journalErrors([record], PROPERTIES) } };
    }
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
};
