import { createHash } from 'node:crypto';
import type { Dirent } from 'node:fs';
import { readdir, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { SECTION } from '../../../constants/sections';
import type { ErrorMsg, ServiceResult } from '../../../types/errors';
import type {
  DescribedFile,
  FileRemoval,
  FileWorkerFunctions,
  ListedFile,
  RemovableFile,
  WorkerHandlers,
} from '../../../types/messages';
import type { SignerProps } from '../../../types/signatures';
import { sideBySide, unlessSilent } from '../../sideBySide';
import { getSignProps } from '../../crypto/getSignProps';
import { droppedFiles } from '../../droppedFiles';
import { asErrorMsg, failure } from '../../failure';
import {
  expectUnchanged,
  findChangedFiles,
  getFileInfo,
  isBinExtension,
  isDirectory,
  isGone,
  isTaken,
  isUnfinished,
  readFilesAnew,
} from '../../files';
import { logger } from '../../journal';
import { report, reportAll, resultOf } from '../../report';

const service = SECTION.documents;
const PROPERTIES = { service, operation: 'Получение свойств документа' };

/** A network drive that wakes up answers sooner, one that is lost never does. */
const DRIVE_SILENCE_MS = 60_000;

/** What else the window asks for would have to wait for a longer answer. */
const FILES_IN_ANSWER = 2000;
/** The list that was read last, until all of it has been fetched. */
let unsent: { readonly mark: string; readonly files: DescribedFile[] } | undefined;

/** A ".bin" file is signed only when a signature is found in it. */
const signPropsOf = (path: string): Promise<SignerProps[] | undefined> =>
  getSignProps(path).then(
    (signProps) => (signProps[0]?.isNotSigned ? undefined : signProps),
    () => undefined,
  );

/** Files as the lists of a tab hold them. Those that cannot be read are told about. */
async function describeAll(
  paths: readonly string[],
  earlierFailures: readonly ErrorMsg[],
  goesOn = () => {},
): Promise<ServiceResult<ListedFile[]>> {
  const data: ListedFile[] = [];
  const errorMsgs = reportAll(earlierFailures, PROPERTIES);
  const describe = async (path: string): Promise<ListedFile | ErrorMsg> => {
    try {
      const info = await getFileInfo(path);
      const signProps = isBinExtension(info.extname) ? await signPropsOf(path) : undefined;
      return { ...info, signProps, id: path };
    } catch (error) {
      return report(error, { functionName: 'getPropertiesByFilePath', ...PROPERTIES });
    }
  };
  await sideBySide(paths, describe, (found) => {
    goesOn();
    if ('id' in found) data.push(found);
    else errorMsgs.push(found);
  });
  return { data, errorMsgs };
}

/** The files that lie directly in a folder, each noted as soon as it is known; no list at all when it cannot be read. */
async function describeFolder(
  folder: string,
  note = (_: DescribedFile) => {},
): Promise<ServiceResult<DescribedFile[]>> {
  const errorMsgs: ErrorMsg[] = [];
  const tell = (error: unknown) =>
    errorMsgs.push(report(error, { functionName: 'getFilesFromFolder', ...PROPERTIES }));
  let entries: Dirent[];
  try {
    entries = await readdir(folder, { withFileTypes: true });
  } catch (error) {
    // A link that leads nowhere has its files on a drive that is away.
    if (isGone(error) && !(await isTaken(folder))) return { data: [], errorMsgs };
    tell(asErrorMsg(error, 'readdir', { title: `Не удалось открыть папку ${folder}` }));
    return { errorMsgs };
  }
  const describe = async (entry: Dirent): Promise<DescribedFile | undefined> => {
    const path = join(folder, entry.name);
    try {
      if (entry.isDirectory() || (entry.isSymbolicLink() && (await isDirectory(path)))) return undefined;
      const info = await getFileInfo(path);
      return { ...info, signProps: isBinExtension(info.extname) ? await signPropsOf(path) : undefined };
    } catch (error) {
      // Nothing is wrong with a file that was deleted since the folder was read, or a link that leads nowhere.
      if (!(await stat(path).then(() => false, isGone))) tell(error);
      return undefined;
    }
  };
  const data: DescribedFile[] = [];
  const finished = entries.filter(({ name }) => !isUnfinished(name));
  await sideBySide(finished, describe, (file) => {
    if (!file) return;
    data.push(file);
    note(file);
  });
  return { data, errorMsgs };
}

/** Files on disk, which the user has chosen or dropped. */
export const fileFunctions: WorkerHandlers<FileWorkerFunctions> = {
  getPropertiesByFilePath: async ({ file }) => ({
    result: await describeAll([file], []),
  }),

  getDroppedFiles: async ({ paths }) => {
    const task = { functionName: 'getDroppedFiles', title: 'Файлы не добавлены', ...PROPERTIES };
    const { data, errorMsgs } = await resultOf(task, () =>
      unlessSilent(DRIVE_SILENCE_MS, async (goesOn) => {
        const found = await droppedFiles(paths, goesOn);
        return describeAll([...found.files], found.errorMsgs, goesOn);
      }),
    );
    return { result: data ?? { errorMsgs } };
  },

  getFilesFromFolder: async (folder) => ({ result: await describeFolder(folder) }),

  getChangedFolder: async ({ folder, known }) => {
    // File by file: the text of tens of thousands at once would hold up all other answers.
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
    await sideBySide(files, remove, (outcome) => result.push(outcome));
    return { result };
  },

  readFilesAnew: async (paths) => ({ result: await readFilesAnew(paths) }),

  findChangedFiles: async ({ files, isRoutine }) => ({
    result: await findChangedFiles(files, { isRoutine }),
  }),
};
