import type { BatchWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { processFile } from '../../batches/processFile';
import { reverseProcessFile } from '../../batches/reverseProcessFile';
import { sendMessageToRendererChannel } from '../workerMessages';

interface Running {
  /** The subfolder of the temp folder that it works in. */
  readonly folder?: string;
  readonly stop: AbortController;
  readonly end: Promise<void>;
}

const running = new Set<Running>();

async function run(folder: string | undefined, work: (stop: AbortSignal) => Promise<void>) {
  const stop = new AbortController();
  const batch = { folder, stop, end: work(stop.signal) };
  running.add(batch);
  await batch.end.finally(() => running.delete(batch));
  return { result: undefined };
}

/** Operations on many files; the page hears of each file on a channel of its own. */
export const batchFunctions: WorkerHandlers<BatchWorkerFunctions> = {
  processFile: (requests) =>
    run(requests[0]?.tmpDirName, (stop) => processFile(requests, sendMessageToRendererChannel, stop)),
  reverseProcessFile: (batch) =>
    run(batch.files[0]?.tmpDirName, (stop) => reverseProcessFile(batch, sendMessageToRendererChannel, stop)),
  stopProcessFile: async (tmpDirName) => {
    const batches = [...running].filter(({ folder }) => folder === tmpDirName);
    for (const { stop } of batches) stop.abort();
    await Promise.all(batches.map(({ end }) => end));
    return {};
  },
};
