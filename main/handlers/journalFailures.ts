import { logger } from '../../src/backend/journal';
import type { ErrorMsg, ServiceResult } from '../../src/types/errors';
import { type Application, sendToPage } from '../Application';

/** Completes the failures of a result, writes them into the journal and marks the tab that asked; gives the result. */
export function journalFailures<T>(
  app: Application,
  result: ServiceResult<T>,
  pointer: Pick<ErrorMsg, 'service' | 'operation'>,
  fullRoute?: string,
): ServiceResult<T> {
  const errorMsgs = result.errorMsgs?.map((record) => ({ ...pointer, ...record }));
  errorMsgs?.forEach((record) => logger.error(record));
  if (errorMsgs?.length && fullRoute) sendToPage(app, 'routeError', fullRoute);
  return { ...result, ...(errorMsgs && { errorMsgs }) };
}
