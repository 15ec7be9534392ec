import type { ContactWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { resultOf } from '../../report';
import { dataBase } from '../../singletons';

export const contactFunctions: WorkerHandlers<ContactWorkerFunctions> = {
  saveContactsColumnsSettings: async (columns) => {
    const place = { service: 'Контакты', operation: 'Сохранение настроек таблицы в БД' };
    return { result: await resultOf(place, () => dataBase.setContactsColumnsSettings(columns)) };
  },
};
