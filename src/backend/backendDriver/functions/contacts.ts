import type { ContactWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { dataBase } from '../../singletons';
import { attempt } from './attempt';

export const contactFunctions: WorkerHandlers<ContactWorkerFunctions> = {
  saveContactsColumnsSettings: async (columns) => {
    const place = { service: 'Контакты', operation: 'Сохранение настроек таблицы в БД' };
    return { result: await attempt(place, () => dataBase.setContactsColumnsSettings(columns)) };
  },
};
