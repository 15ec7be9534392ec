import { runDbQuery } from '../../src/backend/database';
import { reporting } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import { packRows } from '../../src/shared/packRows';
import type { Handlers, StoreRequests } from '../../src/types/messages';

/** Longer lists are sent without the column names in each row. For shorter ones, that saves no time. */
const MAX_PLAIN_ROWS = 100;

export const databaseHandlers = (): Handlers<StoreRequests> => ({
  dbQuery: (request) =>
    reporting({ title: 'Не удалось обработать запрос', ...request.pointer }, () => {
      const result = runDbQuery(dataBase, request);
      return Array.isArray(result) && result.length > MAX_PLAIN_ROWS ? packRows(result as object[]) : result;
    }),
});
