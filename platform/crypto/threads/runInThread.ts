import { availableParallelism } from 'node:os';
import { MessageChannel, Worker, receiveMessageOnPort, type MessagePort } from 'node:worker_threads';
import { builtFile } from '../../threads/builtFile';
import { ThreadPool, type ThreadAnswer } from '../../threads/ThreadPool';
import { callerCancelFlag } from './cancellation';
import type { ThreadFunctions } from './threadFunctions';

export interface ThreadCall {
  readonly name: keyof ThreadFunctions;
  readonly message: unknown;
  readonly stop?: Int32Array;
}

/** `workerData` of a thread that answers a single call while the calling thread is blocked. */
export interface BlockingCall extends ThreadCall {
  readonly port: MessagePort;
  readonly done: Int32Array;
}

type Message<Name extends keyof ThreadFunctions> = Parameters<ThreadFunctions[Name]>[0];
type Result<Name extends keyof ThreadFunctions> = Awaited<ReturnType<ThreadFunctions[Name]>>;

const threadFile = (): string => builtFile('cryptoThread.js');

/** A batch uses at most one thread per core. The other two are for calls that must not wait for the batch. */
const pool = new ThreadPool(threadFile, availableParallelism() + 2, availableParallelism());

export function runInThread<Name extends keyof ThreadFunctions>(
  name: Name,
  message: Message<Name>,
  signal?: AbortSignal,
): Promise<Result<Name>> {
  return pool.run({ name, message, stop: callerCancelFlag() } satisfies ThreadCall, signal) as Promise<
    Result<Name>
  >;
}

/** How long `runBlocking` waits for its thread. Longer than the timeout of any network request. */
const BLOCKING_MS = 300_000;

/** Like `runInThread`, but for synchronous callers: blocks the calling thread until the result is there. */
export function runBlocking<Name extends keyof ThreadFunctions>(
  name: Name,
  message: Message<Name>,
): Result<Name> {
  const { port1, port2 } = new MessageChannel();
  const done = new Int32Array(new SharedArrayBuffer(4));
  const workerData: BlockingCall = { name, message, port: port2, done };
  const worker = new Worker(threadFile(), { workerData, transferList: [port2] });
  try {
    Atomics.wait(done, 0, 0, BLOCKING_MS);
    const answer = receiveMessageOnPort(port1)?.message as ThreadAnswer | undefined;
    if (!answer) throw new Error('The thread did not answer');
    if ('error' in answer) throw answer.error;
    return answer.result as Result<Name>;
  } finally {
    port1.close();
    void worker.terminate();
  }
}
