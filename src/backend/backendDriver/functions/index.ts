import type { WorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { attachmentFunctions } from './attachments';
import { batchFunctions } from './batches';
import { certificateFunctions } from './certificates';
import { contactFunctions } from './contacts';
import { fileFunctions } from './files';
import { pageFunctions } from './page';
import { settingsFunctions } from './settings';
import { webApiFunctions } from './webApi';

/** Every function of the backend worker, by area. */
export const workerFunctions: WorkerHandlers<WorkerFunctions> = {
  ...attachmentFunctions,
  ...batchFunctions,
  ...certificateFunctions,
  ...contactFunctions,
  ...fileFunctions,
  ...pageFunctions,
  ...settingsFunctions,
  ...webApiFunctions,
};
