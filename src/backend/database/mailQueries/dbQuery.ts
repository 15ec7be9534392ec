import { SECTION } from '../../../constants/sections';
import { failure, messageOf } from '../../failure';
import type { Store } from '../Store';

/**
 * Runs what a function of the backend worker asks of the store. A failure goes to the journal and rejects with a list of
 * one record, as the worker hands it on.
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
