import type { PageWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { cancelQuestions } from '../../channel/questions';
import { stopBatches } from './batches';
import { reportUnsentLetters } from './sending';

/** `pageIsNew` is called when the page has crashed and was loaded again. It ends what the worker did for the old page. */
export const pageFunctions: WorkerHandlers<PageWorkerFunctions> = {
  pageIsNew: () => {
    cancelQuestions();
    reportUnsentLetters();
    return { result: stopBatches() };
  },
};
