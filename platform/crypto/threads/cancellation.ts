import { AsyncLocalStorage } from 'node:async_hooks';
import { getEnvironmentData, setEnvironmentData } from 'node:worker_threads';

const KEY = 'crypto: stopping';

/** Seen by the process and by every thread that it starts. */
function sharedFlag(): Int32Array {
  const known = getEnvironmentData(KEY) as Int32Array | undefined;
  const flag = known ?? new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  if (!known) setEnvironmentData(KEY, flag);
  return flag;
}

const flag = sharedFlag();

/** Lets every file that is being written fail, so that the process leaves no half of one behind when it ends. */
export const stopWriting = (): void => void Atomics.store(flag, 0, 1);

/** Of the call that this thread works on. */
let mark: Int32Array | undefined;

/** Work on files looks at this between two pieces. */
export function throwIfCancelled(): void {
  if (Atomics.load(flag, 0) === 1) throw new Error('Программа завершает работу');
  if (mark && Atomics.load(mark, 0) === 1) throw new Error('Операция отменена');
}

/** Runs a function of a thread that its caller may stop, as long as it does not wait. */
export function withCancelFlag<T>(of: Int32Array | undefined, run: () => T): T {
  mark = of;
  try {
    return run();
  } finally {
    mark = undefined;
  }
}

const signals = new AsyncLocalStorage<AbortSignal | undefined>();
const marks = new WeakMap<AbortSignal, Int32Array>();

/** Whatever threads do for this work, they leave as soon as the signal comes. */
export const withAbortSignal = <T>(signal: AbortSignal | undefined, work: () => T): T =>
  signals.run(signal, work);

/** The signal that stops the work in which this is asked. */
export const signalOfCaller = (): AbortSignal | undefined => signals.getStore();

/** The mark by which threads see the signal of the work that calls them. */
export function callerCancelFlag(): Int32Array | undefined {
  const signal = signalOfCaller();
  if (!signal) return undefined;
  const known = marks.get(signal);
  if (known) return known;
  const made = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  const set = (): void => void Atomics.store(made, 0, 1);
  if (signal.aborted) set();
  else signal.addEventListener('abort', set, { once: true });
  marks.set(signal, made);
  return made;
}
