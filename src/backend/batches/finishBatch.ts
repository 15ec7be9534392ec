import { lstat, realpath, rm } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import type { ProcessFileResult, ResultStatus } from '../../types/batches';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import { failure } from '../failure';
import { expectUnchanged, flushFolder, isInTempFolder, removeFile } from '../files';
import { report, reporting } from '../report';
import { waitAtMost } from '../concurrency';
import { archiveBatch, NO_ARCHIVE } from './archiveBatch';
import type { Batch } from './Batch';
import type { FileOutcome } from './processOneFile';
import { besideSource, journalCancelled, stepOf } from './steps';

export interface FinishedFile {
  readonly filePath: string;
  readonly outcome: FileOutcome;
}

/**
 * Time limit for flushing the results to disk. They are already written, so the user need not wait longer for a drive that does
 * not respond.
 */
const FLUSHING_MS = 5000;

const hasFailed = ({ outcome }: FinishedFile): boolean => outcome.error !== undefined && !outcome.isMinor;

/**
 * Creates the archive of the batch. When all results are written, deletes the files that are no longer wanted. Does neither after
 * `stop`, and never rejects.
 */
export async function finishBatch(
  batch: Batch,
  files: readonly FinishedFile[],
  stop?: AbortSignal,
): Promise<ProcessFileResult> {
  const isArchived =
    batch.archiving &&
    !stop?.aborted &&
    files.some(({ outcome }) => outcome.toArchive.length > 0) &&
    !files.some(hasFailed);
  const originals = files.flatMap(({ outcome }) => outcome.originals);
  const archive = isArchived
    ? await archiveBatch(batch, { files: placesOf(files), originals, stop })
    : withoutArchive(batch, files, stop);
  // The results must be on the disk before the source files are deleted. Otherwise, a power cut could leave neither of them,
  // because they may be on different drives.
  if (!stop?.aborted) await waitAtMost(FLUSHING_MS, flushResults(batch, files));
  if (stop?.aborted) return endStopped(files, archive.archives);

  const isAllWritten = isArchived === batch.archiving && archive.errors.length === 0;
  const unwanted = isAllWritten ? unwantedPaths(batch, files, archive.toDelete) : new Set<string>();
  const errors = [...archive.errors, ...(await deleteAll(unwanted, originals))];

  const sources = batch.archiving && !batch.sign ? originals : [];
  const archives = [...sources.filter(({ path }) => !unwanted.has(resolve(path))), ...archive.archives];
  const isAnythingWrong = errors.length > 0 || files.some(({ outcome }) => outcome.error);
  const isNothingDone = files.every(hasFailed) || (batch.archiving && !batch.sign && archives.length === 0);
  return {
    resultStatus: statusOf(isAnythingWrong, isNothingDone),
    archive: { archives, errors },
    isArchivingSuccessfull: archive.isMade,
  };
}

/** Ensures that the results still exist if the power fails right after the user is told that their files are signed. */
async function flushResults(batch: Batch, files: readonly FinishedFile[]): Promise<void> {
  const own = files.map(({ filePath }) => batch.selectedPath || dirname(filePath));
  for (const folder of new Set([...own, batch.folder, batch.pathCopy]))
    if (folder !== '' && !isInTempFolder(folder)) await flushFolder(folder);
}

/**
 * If some files have failed, reports that there is no archive. Without this message, the user would look for the other files in
 * an archive.
 */
function withoutArchive(batch: Batch, files: readonly FinishedFile[], stop?: AbortSignal): typeof NO_ARCHIVE {
  const failures = files.filter(hasFailed).length;
  if (!batch.archiving || stop?.aborted || failures === 0 || failures === files.length) return NO_ARCHIVE;
  const text = `Не обработано файлов: ${failures} из ${files.length}`;
  return {
    ...NO_ARCHIVE,
    errors: [report(failure({ title: 'Архив не создан', text }), stepOf('Архивирование', ''))],
  };
}

/**
 * Maps each file for the archive to the path that it would have beside its source. The names in the archive are derived from
 * these paths, so that a document and its signature get matching names.
 */
const placesOf = (files: readonly FinishedFile[]): ReadonlyMap<string, string> =>
  new Map(
    files.flatMap(({ filePath, outcome }) =>
      outcome.toArchive.map((path) => [path, besideSource(filePath, path)] as const),
    ),
  );

async function endStopped(
  files: readonly FinishedFile[],
  archives: readonly FileInfo[],
): Promise<ProcessFileResult> {
  await Promise.all(archives.map(({ path }) => rm(path, { force: true }))).catch(console.error);
  journalCancelled(files.filter((file) => !hasFailed(file)).length, files.length);
  return {
    resultStatus: statusOf(true, files.every(hasFailed)),
    archive: { archives: [], errors: [] },
    isArchivingSuccessfull: false,
  };
}

export function statusOf(isAnythingWrong: boolean, isNothingDone: boolean): ResultStatus {
  if (!isAnythingWrong) return 'Операция выполнена успешно';
  return isNothingDone ? 'Не удалось выполнить операцию' : 'Операция выполнена с ошибками';
}

/** Returns the files to delete. Never includes the power of attorney, or a source file with any error, even a minor one. */
function unwantedPaths(
  batch: Batch,
  files: readonly FinishedFile[],
  others: readonly string[],
): ReadonlySet<string> {
  const paths = new Set(
    [...files.flatMap(({ outcome }) => outcome.toDelete), ...others].map((path) => resolve(path)),
  );
  for (const { path } of batch.powersOfAttorney) paths.delete(resolve(path));
  for (const { filePath } of files.filter(({ outcome }) => outcome.error)) paths.delete(resolve(filePath));
  return paths;
}

const isLink = (path: string): Promise<boolean> =>
  lstat(path).then(
    (found) => found.isSymbolicLink(),
    () => false,
  );

async function deleteAll(paths: Iterable<string>, originals: readonly FileInfo[]): Promise<ErrorMsg[]> {
  // If a file is in the batch twice, its first state counts: the last entry for a key wins in a `Map`, so the list is reversed.
  const before = new Map(originals.toReversed().map((file) => [resolve(file.path), file]));
  const errors: ErrorMsg[] = [];
  for (const path of paths) {
    const remove = async () => {
      // Deleting a link would keep the document, although the user wants it deleted.
      if (await isLink(path)) throw new Error(`Это ссылка, сам файл остался в ${await realpath(path)}`);
      const original = before.get(path);
      if (original) await expectUnchanged(original);
      await removeFile(path);
    };
    await reporting(stepOf('Удаление', `Не удалось удалить файл ${path}`), remove).catch((error: ErrorMsg) =>
      errors.push(error),
    );
  }
  return errors;
}
