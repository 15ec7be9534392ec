import type { WorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { certificateFunctions } from './certificates';
import { contactFunctions } from './contacts';
import { fileFunctions } from './files';
import { settingsFunctions } from './settings';
import { webApiFunctions } from './webApi';

/** Every function of the backend worker, by area. */
export const workerFunctions: WorkerHandlers<WorkerFunctions> = {
  ...certificateFunctions,
  ...contactFunctions,
  ...fileFunctions,
  ...settingsFunctions,
  ...webApiFunctions,
};
