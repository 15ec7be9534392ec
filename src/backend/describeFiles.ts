import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { SECTION } from '../constants/sections';
import type { ErrorMsg, ServiceResult } from '../types/errors';
import type { DescribedFile, ListedFile } from '../types/messages';
import type { SignerProps } from '../types/signatures';
import { getSignProps } from './crypto/getSignProps';
import { asErrorMsg } from './failure';
import { getFileInfo, isBinExtension, isDirectory, isNotFoundError, isTaken, isUnfinished } from './files';
import { report, reportAll } from './report';
import { forEachConcurrent } from './concurrency';

/** Section and operation of errors about files that cannot be read. */
export const PROPERTIES_ERROR_CONTEXT = {
  service: SECTION.documents,
  operation: 'Получение свойств документа',
};

/** For ".bin" files, which may contain anything. Returns undefined if no signature is found. */
const signPropsOf = (path: string): Promise<SignerProps[] | undefined> =>
  getSignProps(path).then(
    (signProps) => (signProps[0]?.isNotSigned ? undefined : signProps),
    () => undefined,
  );

/**
 * Describes files for the lists of a tab. `errorMsgs` contains `earlierFailures`, and an error for each file that cannot be read.
 */
export async function describeAll(
  paths: readonly string[],
  earlierFailures: readonly ErrorMsg[],
  goesOn = () => {},
): Promise<ServiceResult<ListedFile[]>> {
  const data: ListedFile[] = [];
  const errorMsgs = reportAll(earlierFailures, PROPERTIES_ERROR_CONTEXT);
  const describe = async (path: string): Promise<ListedFile | ErrorMsg> => {
    try {
      const info = await getFileInfo(path);
      const signProps = isBinExtension(info.extname) ? await signPropsOf(path) : undefined;
      return { ...info, signProps, id: path };
    } catch (error) {
      return report(error, { functionName: 'getPropertiesByFilePath', ...PROPERTIES_ERROR_CONTEXT });
    }
  };
  await forEachConcurrent(paths, describe, (found) => {
    goesOn();
    if ('id' in found) data.push(found);
    else errorMsgs.push(found);
  });
  return { data, errorMsgs };
}

/** Describes the files directly in a folder, and calls `note` for each one. `data` is undefined if the folder cannot be read. */
export async function describeFolder(
  folder: string,
  note = (_: DescribedFile) => {},
): Promise<ServiceResult<DescribedFile[]>> {
  const errorMsgs: ErrorMsg[] = [];
  const tell = (error: unknown) =>
    errorMsgs.push(report(error, { functionName: 'getFilesFromFolder', ...PROPERTIES_ERROR_CONTEXT }));
  let entries: Dirent[];
  try {
    entries = await readdir(folder, { withFileTypes: true });
  } catch (error) {
    // A missing folder counts as empty. A broken link is an error, because its target may be on a disconnected drive.
    if (isNotFoundError(error) && !(await isTaken(folder))) return { data: [], errorMsgs };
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
      // Files that were deleted since `readdir`, and broken links, are not reported.
      if (!(await stat(path).then(() => false, isNotFoundError))) tell(error);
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
