import type { ErrorMsg, Pointer, ServiceResult } from '../types/errors';
import type { CommonPushes } from '../types/messages';
import { asErrorMsg } from './failure';
import { logger } from './journal';

/** What is being done, for the record of its failure. A record that comes from deeper down keeps what it says itself. */
export interface Task extends Pointer {
  /** What fails, by the name that the record's text begins with. */
  readonly functionName?: string;
  readonly title?: string;
}

const reported = new WeakSet<ErrorMsg>();

/** The one way of a failure: it becomes a record, stands in the journal, and is given for the answer. Each only once. */
export function report(error: unknown, { functionName = '', ...about }: Task): ErrorMsg {
  if (reported.has(error as ErrorMsg)) return error as ErrorMsg;
  const record = { ...about, ...asErrorMsg(error, functionName, about) };
  logger.error(record);
  reported.add(record);
  return record;
}

/** Runs a task. Its failure is reported, and thrown on as the record. */
export async function reporting<T>(task: Task, work: () => T | Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    throw report(error, task);
  }
}

/**
 * The same for whoever answers with a result: the failure stands in it. Work that does not wait is done when this
 * returns, before the next call can begin.
 */
export const resultOf = <T>(task: Task, work: () => T | Promise<T>): Promise<ServiceResult<T>> =>
  reporting(task, work).then(
    (data) => ({ data }),
    (error: ErrorMsg) => ({ errorMsgs: [error] }),
  );

/** The failures beside a result, reported. */
export const reportAll = (errorMsgs: readonly ErrorMsg[], task: Task): ErrorMsg[] =>
  errorMsgs.map((record) => report(record, task));

/** For a failure that no request waits for: the page shows it as a notice of the whole program. */
export function reportEverywhere(
  push: (name: 'globalErrors', data: CommonPushes['globalErrors']) => void,
  error: unknown,
  task: Task,
): ErrorMsg {
  const record = report(error, task);
  push('globalErrors', { errorMsgs: [record] });
  return record;
}
