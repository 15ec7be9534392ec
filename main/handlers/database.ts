import { runDbQuery } from '../../src/backend/database';
import { failure, messageOf } from '../../src/backend/failure';
import { logger } from '../../src/backend/journal';
import { dataBase } from '../../src/backend/singletons';
import type { Handlers, StoreRequests } from '../../src/types/messages';

export const databaseHandlers = (): Handlers<StoreRequests> => ({
  dbQuery: (request) => {
    try {
      return runDbQuery(dataBase, request);
    } catch (error) {
      const { service, operation } = request.pointer ?? {};
      const title = 'Не удалось обработать запрос';
      const record = failure({ title, text: messageOf(error), service, operation });
      logger.error(record);
      throw record;
    }
  },
});
