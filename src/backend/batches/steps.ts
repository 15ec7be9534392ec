import { stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { SECTION } from '../../constants/sections';
import type { ProcessFileRequest } from '../../types/batches';
import type { ErrorMsg } from '../../types/errors';
import type { ResultFileInfo } from '../../types/processing';
import { failure } from '../failure';
import { isGone } from '../files';
import { logger } from '../journal';
import type { Task } from '../report';
import type { Batch } from './Batch';

const SERVICE = SECTION.documents;

/** One step of a batch; what goes wrong in it is filed under its operation. */
export const stepOf = (operation: string, title: string): Task => ({
  functionName: 'processFile',
  title,
  service: SERVICE,
  operation,
});

const CANCELLED = { service: SERVICE, title: 'Операция отменена' };

/** For a file that is not begun any more, or given up on its way. */
export const cancelled = (filePath: string): ErrorMsg => failure({ ...CANCELLED, text: filePath });

/** One line of the journal for the whole of a batch that was stopped. */
export const journalCancelled = (done: number, all: number): void =>
  logger.info(failure({ ...CANCELLED, text: `Обработано файлов: ${done} из ${all}` }));

/** Tells the journal of a step that was done. */
export const journalStep = (record: ErrorMsg): void => logger.info(failure({ ...record, service: SERVICE }));

/** Runs a step that saves results. If their folder is deleted during the batch, no source must seem to be missing. */
export async function saving<T>({ selectedPath }: Batch, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (error) {
    const isFolderMissing = selectedPath !== '' && (await stat(selectedPath).then(() => false, isGone));
    throw isFolderMissing ? new Error('Папка для сохранения результатов не найдена') : error;
  }
}

/** One file on its way through a batch. */
export interface Job {
  readonly request: ProcessFileRequest;
  /** For what is made of the file on the way, in batches with several steps. */
  readonly workDir?: string;
  /** Resolves when all earlier files of the batch are done: results of one name then get their numbers in order. */
  readonly turn: () => Promise<void>;
}

export interface Made {
  readonly files: readonly ResultFileInfo[];
  /** The file that all was done for: the signature, its archive or the encrypted file. */
  readonly main?: string;
  /** What went wrong beside it, and does not lessen it. */
  readonly remark?: ErrorMsg;
}

export const pathsOf = (files: readonly ResultFileInfo[]): string[] => files.map(({ path }) => path);

/** Where the results of one file go. */
export const folderFor = (batch: Batch, { filePath }: ProcessFileRequest): string =>
  batch.selectedPath || dirname(filePath);

/** Where a result would lie beside its source: that tells which of them belong together. */
export const besideSource = (filePath: string, result: string): string =>
  join(dirname(filePath), basename(result));
