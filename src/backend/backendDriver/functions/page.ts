import type { PageWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { cancelQuestions } from '../../channel/questions';
import { stopBatches } from './batches';
import { tellNextPage } from './sending';

/** What this worker did for a page that is gone. */
export const pageFunctions: WorkerHandlers<PageWorkerFunctions> = {
  pageIsNew: () => {
    cancelQuestions();
    tellNextPage();
    return { result: stopBatches() };
  },
};
