import { dirname, resolve } from 'node:path';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import { copyWithSignatures, removeQuietly, expectUnchanged, getFileInfo, documentNameFor } from '../files';
import { reporting } from '../report';
import type { Batch } from './Batch';
import { besideSource, type Job, type StepOutput, stepOf } from './steps';

interface Copied {
  readonly files: readonly FileInfo[];
  readonly error?: ErrorMsg;
}

/**
 * Copies the results of one file into `batch.pathCopy`, including the document of a detached signature. A PDF with a printed
 * stamp is copied only if the source file is in a temporary folder. The PDF may be there too, and would be deleted with the
 * folder.
 */
export async function copyResults(
  batch: Batch,
  { request: { filePath, confirmed } }: Pick<Job, 'request'>,
  { main, files }: StepOutput,
  source: FileInfo | undefined,
): Promise<Copied> {
  // The results are already in that folder.
  if (main && resolve(dirname(main)) === resolve(batch.pathCopy)) return { files: [] };
  // The document is not copied if an archive already contains it, or if the result is encrypted: then no readable copy may
  // remain.
  const isAlone = batch.isEachArchived || batch.encrypt;
  const document = isAlone ? undefined : files.find(({ isOriginalFile }) => isOriginalFile);
  const forms = source?.fromTmpDir ? files.filter(({ isFinal, path }) => isFinal && path !== main) : [];
  const paths = [main, document?.path, ...forms.map(({ path }) => path)].filter((path) => path !== undefined);
  const placeOf = (path: string): string =>
    besideSource(filePath, path === document?.path ? documentNameFor(main!, path) : path);
  const copy = async (): Promise<FileInfo[]> => {
    const copies = await copyWithSignatures(paths, batch.pathCopy, placeOf);
    try {
      const asSigned = [confirmed, source, document].find((noted) => noted?.path === document?.path);
      if (document && asSigned) await expectUnchanged(asSigned);
      return await Promise.all(copies.map(getFileInfo));
    } catch (error) {
      await Promise.all(copies.map(removeQuietly));
      throw error;
    }
  };
  try {
    return { files: await reporting(stepOf('Копирование', `Не удалось скопировать файл ${main}`), copy) };
  } catch (error) {
    return { files: [], error: error as ErrorMsg };
  }
}
