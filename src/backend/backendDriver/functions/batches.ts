import { stopWriting } from '../../../../platform/crypto';
import type { BatchWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { processFile } from '../../batches/processFile';
import { reverseProcessFile } from '../../batches/reverseProcessFile';
import { sendMessageToRendererChannel } from '../../channel/workerMessages';

interface Running {
  /** The subfolder of the temporary folder that the batch uses. */
  readonly folder?: string;
  readonly controller: AbortController;
  readonly end: Promise<void>;
}

const running = new Set<Running>();

async function run(folder: string | undefined, work: (stop: AbortSignal) => Promise<void>) {
  const controller = new AbortController();
  const batch = { folder, controller, end: work(controller.signal) };
  running.add(batch);
  await batch.end.finally(() => running.delete(batch));
  return { result: undefined };
}

async function stop(batches: readonly Running[]): Promise<void> {
  for (const { controller } of batches) controller.abort();
  await Promise.all(batches.map(({ end }) => end));
}

/** Aborts all batches before the process ends, and deletes their partial files. */
export function breakOffBatches(): Promise<void> {
  stopWriting();
  return stop([...running]);
}

/** Cancels all batches. Returns whether any was running. */
export function stopBatches(): boolean {
  const isAtWork = running.size > 0;
  void stop([...running]);
  return isAtWork;
}

/** Operations on many files. The page gets the result of each file on a separate channel. */
export const batchFunctions: WorkerHandlers<BatchWorkerFunctions> = {
  processFile: (requests) =>
    run(requests[0]?.tmpDirName, (stop) => processFile(requests, sendMessageToRendererChannel, stop)),
  reverseProcessFile: (batch) =>
    run(batch.files[0]?.tmpDirName, (stop) => reverseProcessFile(batch, sendMessageToRendererChannel, stop)),
  stopProcessFile: async (tmpDirName) => {
    await stop([...running].filter(({ folder }) => folder === tmpDirName));
    return {};
  },
};
