import type { WorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { settingsFunctions } from './settings';
import { webApiFunctions } from './webApi';

/** Every function of the backend worker, by area. */
export const workerFunctions: WorkerHandlers<WorkerFunctions> = {
  ...settingsFunctions,
  ...webApiFunctions,
};
