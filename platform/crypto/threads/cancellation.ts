import { AsyncLocalStorage } from 'node:async_hooks';
import { getEnvironmentData, setEnvironmentData } from 'node:worker_threads';

const KEY = 'crypto: stopping';

/** Returns the flag that `stopWriting` sets. The process and all its threads share it through their environment data. */
function sharedFlag(): Int32Array {
  const known = getEnvironmentData(KEY) as Int32Array | undefined;
  const stopFlag = known ?? new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  if (!known) setEnvironmentData(KEY, stopFlag);
  return stopFlag;
}

const stopFlag = sharedFlag();

/**
 * Makes all work on documents fail, in the process and its threads, so that partial output files are deleted before the
 * process ends.
 */
export const stopWriting = (): void => void Atomics.store(stopFlag, 0, 1);

let currentCancelFlag: Int32Array | undefined;

/** Throws if the program is closing or the caller has cancelled the operation. Called for each chunk of a file. */
export function throwIfCancelled(): void {
  if (Atomics.load(stopFlag, 0) === 1) throw new Error('Программа завершает работу');
  if (currentCancelFlag && Atomics.load(currentCancelFlag, 0) === 1) throw new Error('Операция отменена');
}

/** Lets the caller of a thread cancel `run` through `callerFlag`. Works only until the first `await` in `run`. */
export function withCancelFlag<T>(callerFlag: Int32Array | undefined, run: () => T): T {
  currentCancelFlag = callerFlag;
  try {
    return run();
  } finally {
    currentCancelFlag = undefined;
  }
}

const signals = new AsyncLocalStorage<AbortSignal | undefined>();
const cancelFlags = new WeakMap<AbortSignal, Int32Array>();

/** Runs `work`. Aborting `signal` cancels the file operations that `work` has started in threads. */
export const withAbortSignal = <T>(signal: AbortSignal | undefined, work: () => T): T =>
  signals.run(signal, work);

/** The signal of the enclosing `withAbortSignal`. */
export const signalOfCaller = (): AbortSignal | undefined => signals.getStore();

/**
 * A shared flag that becomes 1 when `signalOfCaller()` aborts. A busy thread can read it, but would not receive an
 * event.
 */
export function callerCancelFlag(): Int32Array | undefined {
  const signal = signalOfCaller();
  if (!signal) return undefined;
  const known = cancelFlags.get(signal);
  if (known) return known;
  const cancelFlag = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  const set = (): void => void Atomics.store(cancelFlag, 0, 1);
  if (signal.aborted) set();
  else signal.addEventListener('abort', set, { once: true });
  cancelFlags.set(signal, cancelFlag);
  return cancelFlag;
}
