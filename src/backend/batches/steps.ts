import { stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { SECTION } from '../../constants/sections';
import type { ProcessFileRequest } from '../../types/batches';
import type { ErrorMsg } from '../../types/errors';
import type { ResultFileInfo } from '../../types/processing';
import { failure } from '../failure';
import { isNotFoundError } from '../files';
import { logger } from '../journal';
import type { Task } from '../report';
import type { Batch } from './Batch';

const SERVICE = SECTION.documents;

/** Describes one step of a batch for error records. */
export const stepOf = (operation: string, title: string): Task => ({
  functionName: 'processFile',
  title,
  service: SERVICE,
  operation,
});

const CANCELLED = { service: SERVICE, title: 'Операция отменена' };

export const cancelledFileError = (filePath: string): ErrorMsg => failure({ ...CANCELLED, text: filePath });

/** Writes a single journal entry for a batch that the user has stopped. */
export const journalCancelled = (done: number, all: number): void =>
  logger.info(failure({ ...CANCELLED, text: `Обработано файлов: ${done} из ${all}` }));

export const journalStep = (record: ErrorMsg): void => logger.info(failure({ ...record, service: SERVICE }));

/**
 * Runs a step that saves results. If their folder was deleted during the batch, throws an error that says so. The original error
 * would seem to be about the source file.
 */
export async function withResultFolderCheck<T>({ selectedPath }: Batch, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (error) {
    const isFolderMissing =
      selectedPath !== '' && (await stat(selectedPath).then(() => false, isNotFoundError));
    throw isFolderMissing ? new Error('Папка для сохранения результатов не найдена') : error;
  }
}

/** One file that is being processed in a batch. */
export interface Job {
  readonly request: ProcessFileRequest;
  /** Folder for intermediate files, in batches with several steps. */
  readonly workDir?: string;
  /** Resolves when all earlier files of the batch are done, so that results with the same name are numbered in order. */
  readonly turn: () => Promise<void>;
}

export interface StepOutput {
  readonly files: readonly ResultFileInfo[];
  /** Path of the main result: the signature, its archive or the encrypted file. */
  readonly main?: string;
  /** A problem that does not affect the main result. */
  readonly remark?: ErrorMsg;
}

export const pathsOf = (files: readonly ResultFileInfo[]): string[] => files.map(({ path }) => path);

/** Returns the folder for the results of one file. */
export const folderFor = (batch: Batch, { filePath }: ProcessFileRequest): string =>
  batch.selectedPath || dirname(filePath);

/**
 * Returns the path that a result would have in the folder of its source file. `resolveFileNames` derives the final names from
 * such paths, because a document and its signature may be in different temporary folders.
 */
export const besideSource = (filePath: string, result: string): string =>
  join(dirname(filePath), basename(result));
