import { runDbQuery } from '../../src/backend/database';
import { reporting } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import type { Handlers, StoreRequests } from '../../src/types/messages';

export const databaseHandlers = (): Handlers<StoreRequests> => ({
  dbQuery: (request) =>
    reporting({ title: 'Не удалось обработать запрос', ...request.pointer }, () =>
      runDbQuery(dataBase, request),
    ),
});
