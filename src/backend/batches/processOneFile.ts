import { mkdtemp, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { SECTION } from '../../constants/sections';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo } from '../../types/processing';
import { asErrorMsg, failure } from '../failure';
import { expectConfirmed, isFileExistsAndReadable, statIfExists } from '../files';
import { reporting } from '../report';
import type { CopyAttorney } from './attorneyCopier';
import type { Batch } from './Batch';
import { copyResults } from './copyResults';
import { encryptStep } from './encryptStep';
import { signStep } from './signStep';
import { type Job, type StepOutput, pathsOf, stepOf } from './steps';

export interface FileOutcome {
  /** Files that the page lists. Undefined if the file could not be signed or encrypted. */
  readonly files?: readonly ResultFileInfo[];
  readonly error?: ErrorMsg;
  /**
   * True if the file does not count as failed in spite of `error`: it was processed, but for example its printed stamp is
   * missing, or it is only missing from the archive of the batch. The archive is created all the same.
   */
  readonly isMinor?: boolean;
  /**
   * State of the source file before processing, and of the document of a detached signature right after signing. A file that has
   * changed since then is not deleted, and not archived with a signature that no longer fits.
   */
  readonly originals: readonly FileInfo[];
  readonly toArchive: readonly string[];
  /** Files to delete once all results are written, including the archive of the batch. */
  readonly toDelete: readonly string[];
}

export const failedOutcome = (error: ErrorMsg): FileOutcome => ({
  error,
  originals: [],
  toArchive: [],
  toDelete: [],
});

/** Signs, encrypts and copies one file, as its batch requires. Never rejects, and deletes only its own intermediate files. */
export async function processOneFile(
  batch: Batch,
  copyAttorney: CopyAttorney,
  { request, turn }: Pick<Job, 'request' | 'turn'>,
): Promise<FileOutcome> {
  if (batch.archiving && !batch.sign) return takeSource(batch, request);
  let workDir: string | undefined;
  let isWorkListed = false;
  try {
    if (batch.hasSteps) workDir = await mkdtemp(join(batch.tmpDir, 'file-'));
    const outcome = await makeAll(batch, copyAttorney, { request, workDir, turn });
    isWorkListed = batch.archiving || !batch.isDeleting;
    return outcome;
  } catch (error) {
    return failedOutcome(error as ErrorMsg);
  } finally {
    if (workDir && !isWorkListed) await rm(workDir, { recursive: true, force: true }).catch(console.error);
  }
}

async function makeAll(batch: Batch, copyAttorney: CopyAttorney, job: Job): Promise<FileOutcome> {
  const { filePath, confirmed } = job.request;
  const [operation, verb] = batch.sign ? ['Подпись', 'подписать'] : ['Шифрование', 'зашифровать'];
  await reporting(stepOf(operation, `Не удалось ${verb} файл ${basename(filePath)}`), () =>
    expectConfirmed(confirmed),
  );
  const source = await reporting(stepOf(operation, `Не удалось открыть файл ${filePath}`), () =>
    statIfExists(filePath),
  );
  const signed: StepOutput = batch.sign ? await signStep(batch, copyAttorney, job) : { files: [] };
  const made = batch.encrypt && !batch.archiving ? await encryptStep(batch, job, signed) : signed;
  const files = batch.isDeleting ? made.files.filter(({ isFinal, isMCHD }) => isFinal || isMCHD) : made.files;
  const documents = made.files.filter(({ isOriginalFile }) => isOriginalFile);
  const isListed = (file: ResultFileInfo): boolean =>
    !file.isOriginalFile || batch.signedDocuments.has(file.path);
  const outcome = {
    files,
    ...(made.remark && { error: made.remark, isMinor: true }),
    originals: source ? [source, ...documents] : documents,
    toArchive: filesForArchive(batch, made.files),
    toDelete: unwanted(batch, [filePath, ...pathsOf(made.files.filter(isListed))], files),
  };
  if (!batch.pathCopy || batch.archiving) return outcome;
  const copied = await copyResults(batch, job, made, source);
  const copies = copied.files.map((file) => ({ ...file, isCopy: true }));
  const all = { ...outcome, files: [...files, ...copies] };
  return copied.error ? { ...all, error: copied.error, isMinor: false, toDelete: [] } : all;
}

/** For batches that archive files without signing them: the source file itself goes into the archive. */
async function takeSource(batch: Batch, { filePath, confirmed }: Job['request']): Promise<FileOutcome> {
  const without = (error: ErrorMsg): FileOutcome => ({ ...failedOutcome(error), files: [], isMinor: true });
  const source = await statIfExists(filePath).catch(() => undefined);
  if (!source || !(await isFileExistsAndReadable(filePath))) {
    const about = { service: SECTION.documents, operation: 'Архивирование', text: 'processFile' };
    return without(failure({ ...about, title: `Нет доступа к файлу ${filePath}` }));
  }
  try {
    await expectConfirmed(confirmed);
  } catch (error) {
    return without(
      asErrorMsg(error, 'processFile', stepOf('Архивирование', `Файл не попал в архив: ${filePath}`)),
    );
  }
  const toDelete = batch.isDeleting ? [filePath] : [];
  return { files: [], originals: [source], toArchive: [filePath], toDelete };
}

function filesForArchive(batch: Batch, files: readonly ResultFileInfo[]): string[] {
  if (!batch.archiving) return [];
  return pathsOf(
    files.filter(({ isFinal, isOriginalFile }) => isFinal || (isOriginalFile && !batch.isEachArchived)),
  );
}

/** Returns the files to delete. Listed results are kept, unless they are in the archive of the batch. */
function unwanted(batch: Batch, paths: readonly string[], listed: readonly ResultFileInfo[]): string[] {
  if (!batch.isDeleting) return [];
  const results = new Set(batch.archiving ? [] : pathsOf(listed));
  return paths.filter((path) => !results.has(path));
}
