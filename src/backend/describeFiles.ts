import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { SECTION } from '../constants/sections';
import type { ErrorMsg, ServiceResult } from '../types/errors';
import type { DescribedFile, ListedFile } from '../types/messages';
import type { SignerProps } from '../types/signatures';
import { getSignProps } from './crypto/getSignProps';
import { asErrorMsg } from './failure';
import { getFileInfo, isBinExtension, isDirectory, isGone, isTaken, isUnfinished } from './files';
import { report, reportAll } from './report';
import { forEachConcurrent } from './concurrency';

/** What is told of a file that cannot be read stands under this. */
export const PROPERTIES = { service: SECTION.documents, operation: 'Получение свойств документа' };

/** A ".bin" file is signed only when a signature is found in it. */
const signPropsOf = (path: string): Promise<SignerProps[] | undefined> =>
  getSignProps(path).then(
    (signProps) => (signProps[0]?.isNotSigned ? undefined : signProps),
    () => undefined,
  );

/** Files as the lists of a tab hold them. Those that cannot be read are told about. */
export async function describeAll(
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
  await forEachConcurrent(paths, describe, (found) => {
    goesOn();
    if ('id' in found) data.push(found);
    else errorMsgs.push(found);
  });
  return { data, errorMsgs };
}

/** The files that lie directly in a folder, each noted as soon as it is known; no list at all when it cannot be read. */
export async function describeFolder(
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
  await forEachConcurrent(finished, describe, (file) => {
    if (!file) return;
    data.push(file);
    note(file);
  });
  return { data, errorMsgs };
}
