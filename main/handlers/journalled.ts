import { asErrorMsg } from '../../src/backend/failure';
import { logger } from '../../src/backend/journal';
import type { ErrorMsg } from '../../src/types/errors';
import { type Application, sendToPage } from '../Application';

interface Requested extends ErrorMsg {
  /** What fails, by the name that its record begins with. */
  readonly functionName: string;
  /** The tab that asked. */
  readonly fullRoute?: string;
}

/** Runs a page's request. A failure stands in the journal, marks the tab that asked, and is the answer. */
export async function journalled<T>(
  app: Application,
  { functionName, fullRoute, ...record }: Requested,
  work: () => T | Promise<T>,
): Promise<T> {
  try {
    return await work();
  } catch (error) {
    const errorMsg = asErrorMsg(error, functionName, record);
    logger.error(errorMsg);
    if (fullRoute) sendToPage(app, 'routeError', fullRoute);
    throw errorMsg;
  }
}
