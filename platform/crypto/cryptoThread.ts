/**
 * Entry point of the crypto threads. A thread that `runBlocking` starts gets its only call as `workerData`. All others
 * belong to the thread pool and wait for calls.
 */
import { workerData } from 'node:worker_threads';
import { BerError } from './asn1/ber';
import { UnknownEncryption } from './cms/contentCiphers';
import { HttpError } from '../http/HttpError';
import { answerCalls } from '../threads/answerCalls';
import type { ThreadAnswer } from '../threads/ThreadPool';
import { withCancelFlag } from './threads/cancellation';
import type { BlockingCall, ThreadCall } from './threads/runInThread';
import { threadFunctions } from './threads/threadFunctions';

const NO_ENVELOPE = 'Файл не зашифрован или повреждён';
/** Start of the error message for a file that cannot be parsed, by operation. */
const UNREADABLE: Partial<Record<ThreadCall['name'], string>> = {
  read: 'В файле нет подписи, или она повреждена',
  recipients: NO_ENVELOPE,
  decrypt: NO_ENVELOPE,
};

async function answer({ name, message, stop }: ThreadCall, signal?: AbortSignal): Promise<ThreadAnswer> {
  try {
    const run = threadFunctions[name] as (message: unknown, signal?: AbortSignal) => unknown;
    return { result: await withCancelFlag(stop, () => run(message, signal)) };
  } catch (error) {
    // `postMessage` loses the error's class, so the text for the user is added here.
    if (error instanceof BerError && !(error instanceof UnknownEncryption)) {
      return { error: new Error(`${UNREADABLE[name] ?? 'Файл не читается'}: ${error.message}`) };
    }
    const failure = error instanceof HttpError ? error.failure : undefined;
    return {
      error: error instanceof Error ? error : new Error(String(error)),
      ...((failure === 'silence' || failure === 'connection') && { unreachable: failure }),
    };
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
  answerCalls((call, stop) => answer(call as ThreadCall, stop));
}
