import type { ErrorMsg } from '../../types/errors';
import { sendMessageToRenderer } from '../channel/workerMessages';
import { reportEverywhere, type Task } from '../report';

/** What goes wrong with an order stands in the journal and in a notice, whatever its service hears. */
export const tellUser = (error: unknown, about: Partial<Task> = {}): ErrorMsg =>
  reportEverywhere(sendMessageToRenderer, error, {
    service: 'Кворвекс API',
    operation: 'Обработка API запроса',
    ...about,
  });
