import { dirname } from 'node:path';
import { DEFAULT_DOCUMENTS_DIR } from '../../../../constants/paths';
import type { ApiResultFile } from '../../../../types/webApi';
import { isSignatureOfOther } from '../../../crypto/detachedContent';
import { messageOf } from '../../../failure';
import { copyFilePromise, isFileExistsAndSame, isInTempFolder, resolveFileNames } from '../../../files';

/**
 * Saves results that the service has not accepted: copies temporary files to the Archive. Returns a sentence for the user that
 * says where all results are, or undefined if there are none.
 */
export async function saveUndeliveredResults(results: readonly ApiResultFile[]): Promise<string | undefined> {
  const folders = new Set<string>();
  for (const { path } of results) {
    if (path) folders.add(isInTempFolder(path) ? await keep(path) : `в папке ${dirname(path)}`);
  }
  if (folders.size === 0) return undefined;
  return `Файлы лежат ${[...folders].join(', ')}`;
}

async function keep(path: string): Promise<string> {
  try {
    return await putIntoArchive(path);
  } catch (error) {
    return `до закрытия программы в папке ${dirname(path)} (${messageOf(error)})`;
  }
}

/** Copies a file to the Archive. Returns a phrase for the user that says where it is. */
export async function putIntoArchive(path: string): Promise<string> {
  // The file is already in the Archive if the user has chosen to save copies of all results there.
  if (!(await isFileExistsAndSame(path, DEFAULT_DOCUMENTS_DIR))) {
    const [name] = await resolveFileNames([path], DEFAULT_DOCUMENTS_DIR, isSignatureOfOther);
    await copyFilePromise(path, DEFAULT_DOCUMENTS_DIR, name);
  }
  return `в Архиве (${DEFAULT_DOCUMENTS_DIR})`;
}
