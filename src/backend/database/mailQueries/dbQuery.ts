import { SECTION } from '../../../constants/sections';
import { failure, messageOf } from '../../failure';
import type { Store } from '../Store';

/**
 * Runs a query for a function of the backend worker. If it fails, logs the error in the journal and rejects with an array of one
 * error record, the format that the worker sends to the page.
 */
export async function dbQuery<T>(store: Store, operation: string, work: () => T | Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    const record = failure({
      title: 'Не удалось обработать запрос',
      text: messageOf(error) || 'Unknown error',
      service: SECTION.mail,
      operation,
    });
    store.journal(record);
    throw [record];
  }
}

export const READING = 'Получение из базы данных';
export const SAVING = 'Сохранение в базу данных';
