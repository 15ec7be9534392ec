import type { ErrorMsg } from '../../types/errors';
import { asErrorMsg, failure } from '../failure';
import { logger } from '../journal';

const SERVICE = 'Документы';

/** Runs one step of a batch; what goes wrong in it is filed under its operation. */
export async function inOperation<T>(operation: string, title: string, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (error) {
    throw { ...asErrorMsg(error, 'processFile', { title }), service: SERVICE, operation };
  }
}

/** Tells the journal of a step that was done. */
export const journalStep = (record: ErrorMsg): void => logger.info(failure({ ...record, service: SERVICE }));
