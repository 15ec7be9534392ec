import { runDbQuery } from '../../src/backend/database';
import { reporting } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import { packRows } from '../../src/shared/packRows';
import type { Handlers, StoreRequests } from '../../src/types/messages';

/** Long lists travel without the names of their columns in every row; for shorter ones that saves no time. */
const MANY = 100;

export const databaseHandlers = (): Handlers<StoreRequests> => ({
  dbQuery: (request) =>
    reporting({ title: 'Не удалось обработать запрос', ...request.pointer }, () => {
      const result = runDbQuery(dataBase, request);
      return Array.isArray(result) && result.length > MANY ? packRows(result as object[]) : result;
    }),
});
