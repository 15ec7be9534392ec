import type { WorkerRouter } from '../src/backend/backendDriver/WorkerRouter';
import { logger } from '../src/backend/journal';
import type { ErrorMsg } from '../src/types/errors';

/** Failures that belong to no tab: journalled, and shown as notices of the whole program. */
export function tellEverywhere(router: WorkerRouter, ...errorMsgs: ErrorMsg[]): void {
  for (const record of errorMsgs) logger.error(record);
  if (errorMsgs.length > 0) router.pushToPage('globalErrors', { errorMsgs });
}
