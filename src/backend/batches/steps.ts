import { dirname } from 'node:path';
import type { ProcessFileRequest } from '../../types/batches';
import type { ErrorMsg } from '../../types/errors';
import type { ResultFileInfo, StepResult } from '../../types/processing';
import { failure } from '../failure';
import { logger } from '../journal';
import type { Task } from '../report';
import type { Batch } from './Batch';

const SERVICE = 'Документы';

/** One step of a batch; what goes wrong in it is filed under its operation. */
export const stepOf = (operation: string, title: string): Task => ({
  functionName: 'processFile',
  title,
  service: SERVICE,
  operation,
});

/** For a file that is not begun any more. */
export const cancelled = (filePath: string): ErrorMsg =>
  failure({ service: SERVICE, title: 'Операция отменена', text: filePath });

/** Tells the journal of a step that was done. */
export const journalStep = (record: ErrorMsg): void => logger.info(failure({ ...record, service: SERVICE }));

export interface Made extends StepResult {
  /** The file that all was done for: the signature, its archive or the encrypted file. */
  readonly main?: string;
  /** What went wrong beside it, and does not lessen it. */
  readonly remark?: ErrorMsg;
}

export const pathsOf = (files: readonly ResultFileInfo[]): string[] => files.map(({ path }) => path);

/** Where the results of one file go. */
export const folderFor = (batch: Batch, { filePath }: ProcessFileRequest): string =>
  batch.selectedPath || dirname(filePath);
