import type { BatchWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { processFile } from '../../batches/processFile';
import { reverseProcessFile } from '../../batches/reverseProcessFile';
import { sendMessageToRendererChannel } from '../workerMessages';

interface Running {
  readonly stop: AbortController;
  readonly end: Promise<void>;
}

/** The batches under way, by the subfolder of the temp folder that they work in. */
const running = new Map<string, Running>();

/** Operations on many files; the page hears of each file on a channel of its own. */
export const batchFunctions: WorkerHandlers<BatchWorkerFunctions> = {
  processFile: async (requests) => {
    const name = requests[0]?.tmpDirName ?? '';
    const stop = new AbortController();
    const end = processFile(requests, sendMessageToRendererChannel, stop.signal);
    running.set(name, { stop, end });
    await end.finally(() => running.delete(name));
    return { result: undefined };
  },
  stopProcessFile: async (tmpDirName) => {
    const batch = running.get(tmpDirName);
    batch?.stop.abort();
    await batch?.end;
    return {};
  },
  reverseProcessFile: async (batch) => {
    await reverseProcessFile(batch, sendMessageToRendererChannel);
    return { result: undefined };
  },
};
