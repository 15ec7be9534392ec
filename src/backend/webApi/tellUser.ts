import { readableNames } from '../../shared/readableNames';
import type { ErrorMsg } from '../../types/errors';
import { sendMessageToRenderer } from '../channel/workerMessages';
import { asErrorMsg } from '../failure';
import { reportEverywhere, type Task } from '../report';

/** What goes wrong with an order stands in the journal and in a notice, whatever its service hears. */
export function tellUser(error: unknown, { functionName = '', ...about }: Partial<Task> = {}): ErrorMsg {
  const { title = '', text = '', ...record } = asErrorMsg(error, functionName, about);
  return reportEverywhere(
    sendMessageToRenderer,
    { ...record, title: readableNames(title), text: readableNames(text) },
    { service: 'Кворвекс API', operation: 'Обработка API запроса', ...about },
  );
}
