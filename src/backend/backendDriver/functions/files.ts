import { createHash } from 'node:crypto';
import { unlink } from 'node:fs/promises';
import { SECTION } from '../../../constants/sections';
import type {
  DescribedFile,
  FileRemoval,
  FileWorkerFunctions,
  RemovableFile,
  WorkerHandlers,
} from '../../../types/messages';
import { forEachConcurrent, withIdleTimeout } from '../../concurrency';
import { describeAll, describeFolder, PROPERTIES_ERROR_CONTEXT } from '../../describeFiles';
import { droppedFiles } from '../../droppedFiles';
import { failure } from '../../failure';
import { expectUnchanged, findChangedFiles, readFilesAnew } from '../../files';
import { logger } from '../../journal';
import { report, resultOf } from '../../report';

const service = SECTION.documents;

/** Timeout for drives. A network drive needs less time to wake up, and a disconnected one never responds. */
const DRIVE_SILENCE_MS = 60_000;

/** Maximum number of files in a response. A longer response would delay all others. */
const FILES_IN_ANSWER = 2000;
/** The folder list that was read last, until the window has fetched all of it. */
let unsent: { readonly mark: string; readonly files: DescribedFile[] } | undefined;

export const fileFunctions: WorkerHandlers<FileWorkerFunctions> = {
  getPropertiesByFilePath: async ({ file }) => ({
    result: await describeAll([file], []),
  }),

  getDroppedFiles: async ({ paths }) => {
    const task = {
      functionName: 'getDroppedFiles',
      title: 'Файлы не добавлены',
      ...PROPERTIES_ERROR_CONTEXT,
    };
    const { data, errorMsgs } = await resultOf(task, () =>
      withIdleTimeout(DRIVE_SILENCE_MS, async (goesOn) => {
        const found = await droppedFiles(paths, goesOn);
        return describeAll([...found.files], found.errorMsgs, goesOn);
      }),
    );
    return { result: data ?? { errorMsgs } };
  },

  getFilesFromFolder: async (folder) => ({ result: await describeFolder(folder) }),

  getChangedFolder: async ({ folder, known }) => {
    // `mark` is a hash of the folder list, by which the window knows whether it has changed. Hash the files one by one, because
    // converting tens of thousands to JSON at once would block the worker.
    const facts = createHash('sha256');
    const { data, errorMsgs } = await describeFolder(folder, (file) => facts.update(JSON.stringify(file)));
    if (!data) return { result: { errorMsgs } };
    const mark = facts.digest('base64');
    if (mark === known) return { result: { errorMsgs, mark } };
    unsent = data.length > FILES_IN_ANSWER ? { mark, files: data } : undefined;
    return { result: { data: data.slice(0, FILES_IN_ANSWER), errorMsgs, mark, count: data.length } };
  },

  getMoreFiles: ({ mark, from }) => {
    if (unsent?.mark !== mark) return { result: [] };
    const { files } = unsent;
    const end = from + FILES_IN_ANSWER;
    if (end >= files.length) unsent = undefined;
    return { result: files.slice(from, end) };
  },

  removeFiles: async (files) => {
    const result: FileRemoval[] = [];
    const remove = async (file: RemovableFile): Promise<FileRemoval> => {
      const { path } = file;
      try {
        await expectUnchanged(file, 'Файл изменился с тех пор. Проверьте его и удалите ещё раз');
        await unlink(path);
        logger.info(failure({ title: `Удалён документ ${path}`, service, operation: 'Удаление документа' }));
        return { data: { ...file, id: path, size: 0, name: '' } };
      } catch (error) {
        const title = `Не удалось удалить файл ${path}`;
        const task = { functionName: 'removeFile', title, service, operation: 'Удаление' };
        return { errorMsgs: [report(error, task)] };
      }
    };
    await forEachConcurrent(files, remove, (outcome) => result.push(outcome));
    return { result };
  },

  readFilesAnew: async (paths) => ({ result: await readFilesAnew(paths) }),

  findChangedFiles: async ({ files, isRoutine }) => ({
    result: await findChangedFiles(files, { isRoutine }),
  }),
};
