import type { ErrorMsg, ErrorContext, ServiceResult } from '../types/errors';
import type { CommonPushes } from '../types/messages';
import { asErrorMsg } from './failure';
import { logger } from './journal';

/**
 * Describes an operation for the error record, in case it fails. If the operation throws an error record itself, the properties
 * of that record take precedence.
 */
export interface Task extends ErrorContext {
  /** Name of the failing function. The `text` of the error record starts with it. */
  readonly functionName?: string;
  readonly title?: string;
}

const reported = new WeakSet<ErrorMsg>();

/**
 * Turns a failure into an error record, writes it to the journal and returns it. An error record that was reported before is only
 * returned.
 */
export function report(error: unknown, { functionName = '', ...about }: Task): ErrorMsg {
  if (reported.has(error as ErrorMsg)) return error as ErrorMsg;
  const record = { ...about, ...asErrorMsg(error, functionName, about) };
  logger.error(record);
  reported.add(record);
  return record;
}

/** Runs `work`. If it fails, reports the failure and throws the error record. */
export async function reporting<T>(task: Task, work: () => T | Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    throw report(error, task);
  }
}

/**
 * Like `reporting`, but resolves with the error record in `errorMsgs` instead of rejecting. Synchronous `work` has already run
 * when this function returns.
 */
export const resultOf = <T>(task: Task, work: () => T | Promise<T>): Promise<ServiceResult<T>> =>
  reporting(task, work).then(
    (data) => ({ data }),
    (error: ErrorMsg) => ({ errorMsgs: [error] }),
  );

export const reportAll = (errorMsgs: readonly ErrorMsg[], task: Task): ErrorMsg[] =>
  errorMsgs.map((record) => report(record, task));

/** Reports a failure that belongs to no request of the page, and shows it as a notice in the window. */
export function reportEverywhere(
  push: (name: 'globalErrors', data: CommonPushes['globalErrors']) => void,
  error: unknown,
  task: Task,
): ErrorMsg {
  const record = report(error, task);
  push('globalErrors', { errorMsgs: [record] });
  return record;
}
