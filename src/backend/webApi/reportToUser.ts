/*
 * Turns a failure into a record with readable names, shows it in the window and logs it.
 * `runCommand` passes both errors and finished texts, and `tellUndelivered` stores the returned
 * title and text for the next start.
 */
import { SECTION } from '../../constants/sections';
import { readableNames } from '../../shared/text/readableNames';
import type { ErrorMsg } from '../../types/errors';
import { sendMessageToRenderer } from '../channel/workerMessages';
import { asErrorMsg } from '../failure';
import { reportEverywhere, type Task } from '../report';

export const COMMAND_TASK = { service: SECTION.api, operation: 'Обработка API запроса' };

/** Logs an error of a command and shows it to the user as a notice. */
export function reportToUser(error: unknown, { functionName = '', ...about }: Partial<Task> = {}): ErrorMsg {
  const record = asErrorMsg(error, functionName, about);
  const { title, text } = record;
  const shown = {
    ...record,
    ...(title && { title: readableNames(title) }),
    ...(text && { text: readableNames(text) }),
  };
  // `about` is spread last, so a caller can replace the default service or operation.
  return reportEverywhere(sendMessageToRenderer, shown, { ...COMMAND_TASK, ...about });
}
