import { rm } from 'node:fs/promises';
import type { FileInfo } from '../../types/fileInfo';
import { archiveFiles, type ArchiveOptions } from '../crypto/archiveFiles';
import { expectUnchanged } from '../files';

/** Packs documents and their detached signatures into an archive. Throws if a document has changed since it was signed. */
export async function archiveSignedDocuments(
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
