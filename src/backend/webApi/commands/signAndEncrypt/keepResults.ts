import { dirname } from 'node:path';
import { DEFAULT_DOCUMENTS_DIR } from '../../../../constants/paths';
import type { ApiResultFile } from '../../../../types/webApi';
import { isSignatureOfOther } from '../../../crypto/detachedContent';
import { messageOf } from '../../../failure';
import { copyFilePromise, isFileExistsAndSame, isInTempFolder, resolveFileNames } from '../../../files';

/**
 * The service has not taken them, and they are the user's work: what would go with the program is copied to the Archive. Gives a
 * sentence that says where everything lies; nothing when there are no files.
 */
export async function keepResults(results: readonly ApiResultFile[]): Promise<string | undefined> {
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

/** Gives the words that say where the file lies from now on. */
export async function putIntoArchive(path: string): Promise<string> {
  // The user may have all results of the service copied there.
  if (!(await isFileExistsAndSame(path, DEFAULT_DOCUMENTS_DIR))) {
    const [name] = await resolveFileNames([path], DEFAULT_DOCUMENTS_DIR, isSignatureOfOther);
    await copyFilePromise(path, DEFAULT_DOCUMENTS_DIR, name);
  }
  return `в Архиве (${DEFAULT_DOCUMENTS_DIR})`;
}
