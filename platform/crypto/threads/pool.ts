import { existsSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { MessageChannel, Worker, receiveMessageOnPort, type MessagePort } from 'node:worker_threads';
import type { ThreadFunctions } from './functions';

export type ThreadAnswer = { readonly result: unknown } | { readonly error: Error };

/** What a thread gets that answers one call while its caller stands still. */
export interface BlockingCall {
  readonly name: keyof ThreadFunctions;
  readonly message: unknown;
  readonly port: MessagePort;
  readonly done: Int32Array;
}

interface Call {
  readonly name: keyof ThreadFunctions;
  readonly message: unknown;
  readonly settle: (answer: ThreadAnswer) => void;
}

interface Thread {
  readonly worker: Worker;
  call: Call | undefined;
  sleep?: NodeJS.Timeout;
}

const MOST_THREADS = Math.max(2, availableParallelism());
/** A thread without work ends after this time and gives its memory back. */
const IDLE_MS = 30_000;

const threads = new Set<Thread>();
const waiting: Call[] = [];

/** Beside the bundled code in dist/, or in the dist/ of the source tree. */
function threadFile(): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  for (;;) {
    for (const sub of ['.', 'dist']) {
      const path = join(folder, sub, 'cryptoThread.js');
      if (existsSync(path)) return path;
    }
    const parent = dirname(folder);
    if (parent === folder) throw new Error('cryptoThread.js is missing: run node scripts/build.mjs');
    folder = parent;
  }
}

function startThread(): Thread {
  const thread: Thread = { worker: new Worker(threadFile()), call: undefined };
  // Neither a thread at rest nor its timer keeps the process from ending.
  thread.worker.unref();
  const end = (error: Error): void => {
    clearTimeout(thread.sleep);
    threads.delete(thread);
    thread.call?.settle({ error });
    thread.call = undefined;
    next();
  };
  thread.worker.on('message', (answer: ThreadAnswer) => {
    const { call } = thread;
    thread.call = undefined;
    thread.worker.unref();
    thread.sleep = setTimeout(() => {
      threads.delete(thread);
      void thread.worker.terminate();
    }, IDLE_MS).unref();
    call?.settle(answer);
    next();
  });
  thread.worker.on('error', end);
  thread.worker.on('exit', () => end(new Error('The cryptographic thread has stopped')));
  threads.add(thread);
  return thread;
}

/** Gives waiting calls to threads at rest, and starts threads while there is more work than threads. */
function next(): void {
  while (waiting.length > 0) {
    const free = [...threads].find(({ call }) => !call);
    if (!free && threads.size >= MOST_THREADS) return;
    const call = waiting.shift()!;
    try {
      const thread = free ?? startThread();
      thread.worker.postMessage({ name: call.name, message: call.message });
      clearTimeout(thread.sleep);
      thread.worker.ref();
      thread.call = call;
    } catch (error) {
      call.settle({ error: error as Error });
    }
  }
}

/** Runs an operation on files in a thread of its own; as many run side by side as the computer has cores. */
export function runInThread<Name extends keyof ThreadFunctions>(
  name: Name,
  message: Parameters<ThreadFunctions[Name]>[0],
): Promise<Awaited<ReturnType<ThreadFunctions[Name]>>> {
  return new Promise((resolve, reject) => {
    const settle = (answer: ThreadAnswer): void => {
      if ('error' in answer) reject(answer.error);
      else resolve(answer.result as Awaited<ReturnType<ThreadFunctions[Name]>>);
    };
    waiting.push({ name, message, settle });
    next();
  });
}

/** Longer than any network service is given to answer. */
const BLOCKING_MS = 300_000;

/** The same for callers that cannot wait any other way: the calling thread stands still meanwhile. */
export function runBlocking<Name extends keyof ThreadFunctions>(
  name: Name,
  message: Parameters<ThreadFunctions[Name]>[0],
): Awaited<ReturnType<ThreadFunctions[Name]>> {
  const { port1, port2 } = new MessageChannel();
  const done = new Int32Array(new SharedArrayBuffer(4));
  const workerData: BlockingCall = { name, message, port: port2, done };
  const worker = new Worker(threadFile(), { workerData, transferList: [port2] });
  try {
    Atomics.wait(done, 0, 0, BLOCKING_MS);
    const answer = receiveMessageOnPort(port1)?.message as ThreadAnswer | undefined;
    if (!answer) throw new Error('The cryptographic thread did not answer');
    if ('error' in answer) throw answer.error;
    return answer.result as Awaited<ReturnType<ThreadFunctions[Name]>>;
  } finally {
    port1.close();
    void worker.terminate();
  }
}
