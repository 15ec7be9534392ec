import type { PageWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { cancelQuestions } from '../questions';
import { batchFunctions } from './batches';

/** What this worker did for a page that is gone. */
export const pageFunctions: WorkerHandlers<PageWorkerFunctions> = {
  pageIsNew: async () => {
    cancelQuestions();
    return batchFunctions.stopProcessFile(undefined);
  },
};
