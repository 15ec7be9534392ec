import { runDbQuery } from '../../src/backend/database';
import { reporting } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import { packRows } from '../../src/shared/packRows';
import type { Handlers, StoreRequests } from '../../src/types/messages';

/** For fewer rows it makes no difference. */
const MANY = 100;

export const databaseHandlers = (): Handlers<StoreRequests> => ({
  dbQuery: (request) =>
    reporting({ title: 'Не удалось обработать запрос', ...request.pointer }, () => {
      const result = runDbQuery(dataBase, request);
      return Array.isArray(result) && result.length > MANY ? packRows(result as object[]) : result;
    }),
});
