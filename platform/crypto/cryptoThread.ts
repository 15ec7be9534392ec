/** A thread of the pool: takes one call at a time and answers it; or one that answers a single blocking call. */
import { parentPort, workerData } from 'node:worker_threads';
import { threadFunctions } from './threads/functions';
import type { BlockingCall, ThreadAnswer } from './threads/pool';

type Run = (message: unknown) => unknown;

async function answer(name: string, message: unknown): Promise<ThreadAnswer> {
  try {
    return { result: await (threadFunctions[name as keyof typeof threadFunctions] as Run)(message) };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }
}

const blocking = workerData as BlockingCall | null;
if (blocking) {
  const { name, message, port, done } = blocking;
  void answer(name, message).then((reply) => {
    port.postMessage(reply);
    Atomics.store(done, 0, 1);
    Atomics.notify(done, 0);
  });
} else {
  parentPort?.on('message', ({ name, message }: { name: string; message: unknown }) => {
    void answer(name, message).then((reply) => parentPort?.postMessage(reply));
  });
}
