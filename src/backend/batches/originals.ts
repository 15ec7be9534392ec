import { rm, stat } from 'node:fs/promises';
import type { FileInfo } from '../../types/fileInfo';
import { archiveFiles, type ArchiveOptions } from '../crypto/archiveFiles';
import { getFileInfo } from '../files';

/** A file of the user's before anything is made of it. Nothing when it is not there: the operation tells of that. */
export async function lookAt(path: string): Promise<FileInfo | undefined> {
  const found = await stat(path).catch(() => undefined);
  // Reading from a pipe or a device may never end.
  if (found && !found.isFile()) throw new Error('Это не файл');
  return found && getFileInfo(path);
}

/** For files that have been read: what the user has written into them since then would be lost, or not signed. */
export async function expectUnchanged({ path, size, mtime }: FileInfo): Promise<void> {
  const now = await lookAt(path);
  if (now && (now.size !== size || Number(now.mtime) !== Number(mtime))) {
    throw new Error(`Файл изменился во время обработки: ${path}`);
  }
}

/** Archives detached signatures with their documents, provided that these are still the ones that were signed. */
export async function archiveAsSigned(
  files: readonly string[],
  documents: readonly FileInfo[],
  folder: string,
  options?: ArchiveOptions,
): Promise<string> {
  const archive = await archiveFiles(files, folder, options);
  const archived = new Set(files);
  try {
    for (const document of documents) if (archived.has(document.path)) await expectUnchanged(document);
    return archive;
  } catch (error) {
    await rm(archive, { force: true });
    throw error;
  }
}
