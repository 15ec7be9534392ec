/** A thread of the pool: takes one call at a time and answers it; or one that answers a single blocking call. */
import { parentPort, workerData } from 'node:worker_threads';
import { BerError } from './asn1/ber';
import type { ThreadAnswer } from './threads/ThreadPool';
import type { BlockingCall, ThreadCall } from './threads/runInThread';
import { threadFunctions } from './threads/threadFunctions';

const NO_ENVELOPE = 'Файл не зашифрован или повреждён';
/** What the user takes the file for. */
const UNREADABLE: Partial<Record<ThreadCall['name'], string>> = {
  read: 'В файле нет подписи, или она повреждена',
  recipients: NO_ENVELOPE,
  decrypt: NO_ENVELOPE,
};

async function answer({ name, message }: ThreadCall): Promise<ThreadAnswer> {
  try {
    const run = threadFunctions[name] as (message: unknown) => unknown;
    return { result: await run(message) };
  } catch (error) {
    // Its message reaches the user; the class is lost on the way to the other thread.
    if (error instanceof BerError) {
      return { error: new Error(`${UNREADABLE[name] ?? 'Файл не читается'}: ${error.message}`) };
    }
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }
}

const blocking = workerData as BlockingCall | null;
if (blocking) {
  const { port, done } = blocking;
  void answer(blocking).then((reply) => {
    port.postMessage(reply);
    Atomics.store(done, 0, 1);
    Atomics.notify(done, 0);
  });
} else {
  parentPort?.on('message', (call: ThreadCall) => {
    void answer(call).then((reply) => parentPort?.postMessage(reply));
  });
}
