import type { ProcessFileRequest } from '../../types/batches';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo } from '../../types/processing';
import { failure } from '../failure';
import { copyFilePromise, getFileInfo, isFileExistsAndReadable } from '../files';
import type { CarryAttorney } from './attorneyCarrier';
import type { Batch } from './Batch';
import { encryptStep } from './encryptStep';
import { signStep } from './signStep';
import { inOperation, type Made, pathsOf } from './steps';

/** What became of one file of a batch. */
export interface FileOutcome {
  /** What the page is to list; nothing for a file that has failed. */
  readonly files?: readonly ResultFileInfo[];
  readonly error?: ErrorMsg;
  /** The file is only missing from the batch's archive: the others go into it all the same. */
  readonly isLeftOut?: boolean;
  /** The file itself, when it goes into the batch's archive as it is. */
  readonly source?: FileInfo;
  readonly toArchive: readonly string[];
  /** Not wanted any more once all that was made of the file is on the disk, the batch's archive included. */
  readonly toDelete: readonly string[];
}

export const failed = (error: ErrorMsg): FileOutcome => ({ error, toArchive: [], toDelete: [] });

/** Carries one file through the operations of its batch. Never fails, and deletes nothing. */
export async function processOneFile(
  batch: Batch,
  carryAttorney: CarryAttorney,
  request: ProcessFileRequest,
): Promise<FileOutcome> {
  try {
    if (batch.archiving && !batch.sign) return await takeSource(batch, request.filePath);
    const signed = batch.sign ? await signStep(batch, carryAttorney, request) : { files: [], toDelete: [] };
    const made = batch.encrypt && !batch.archiving ? await encryptStep(batch, request, signed) : signed;
    const files = batch.isDeleting
      ? made.files.filter(({ isFinal, isMCHD }) => isFinal || isMCHD)
      : made.files;
    const outcome = {
      files,
      toArchive: filesForArchive(batch, made.files),
      toDelete: unwanted(batch, made, files),
    };
    return batch.pathCopy && !batch.archiving ? await copyResults(batch, made, outcome) : outcome;
  } catch (error) {
    return failed(error as ErrorMsg);
  }
}

/** Without signing, the archive of the batch takes the files as they are. */
async function takeSource(batch: Batch, filePath: string): Promise<FileOutcome> {
  if (await isFileExistsAndReadable(filePath)) {
    const toDelete = batch.isDeleting ? [filePath] : [];
    return { files: [], source: await getFileInfo(filePath), toArchive: [filePath], toDelete };
  }
  const about = { service: 'Документы', operation: 'Архивирование', text: 'processFile' };
  const error = failure({ ...about, title: `Нет доступа к файлу ${filePath}` });
  return { ...failed(error), files: [], isLeftOut: true };
}

function filesForArchive(batch: Batch, files: readonly ResultFileInfo[]): string[] {
  if (!batch.archiving) return [];
  return pathsOf(
    files.filter(({ isFinal, isOriginalFile }) => isFinal || (isOriginalFile && !batch.isEachArchived)),
  );
}

/** What stands in the batch's archive need not lie elsewhere; without one, the listed results stay. */
function unwanted(batch: Batch, { files, toDelete }: Made, listed: readonly ResultFileInfo[]): string[] {
  if (!batch.isDeleting || !isSignatureSound(files)) return [];
  if (batch.archiving) return [...toDelete, ...filesForArchive(batch, files)];
  const results = new Set(pathsOf(listed));
  return toDelete.filter((path) => !results.has(path));
}

/** No document is given up for a signature that does not hold. */
const isSignatureSound = (files: readonly ResultFileInfo[]): boolean =>
  files.every(({ signProps }) => signProps === undefined || signProps.at(-1)?.isValidSign === true);

async function copyResults(
  batch: Batch,
  { main }: Made,
  outcome: FileOutcome & { readonly files: readonly ResultFileInfo[] },
): Promise<FileOutcome> {
  const original = batch.isEachArchived
    ? undefined
    : outcome.files.find(({ isOriginalFile }) => isOriginalFile);
  const files = [...outcome.files];
  try {
    for (const path of [main, original?.path]) {
      if (!path) continue;
      const copy = () => copyFilePromise(path, batch.pathCopy);
      files.push(
        await getFileInfo(await inOperation('Копирование', `Не удалось скопировать файл ${path}`, copy)),
      );
    }
    return { ...outcome, files };
  } catch (error) {
    return { ...outcome, files, error: error as ErrorMsg, toDelete: [] };
  }
}
