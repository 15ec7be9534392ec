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

export function expectRunning(): void {
  if (Atomics.load(flag, 0) === 1) throw new Error('Программа завершает работу');
}
