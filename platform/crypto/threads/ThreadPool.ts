import { Worker } from 'node:worker_threads';

/** What a thread sends back for each message that it gets. */
export type ThreadAnswer = { readonly result: unknown } | { readonly error: Error };

interface Call {
  readonly message: unknown;
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

interface Thread {
  readonly worker: Worker;
  call: Call | undefined;
  sleep?: NodeJS.Timeout;
}

/** A thread without work ends after this time and gives its memory back. */
const IDLE_MS = 30_000;

/**
 * Threads that take one message at a time. They start when there is work for them and do not keep the process from
 * ending; one that crashes fails its own call only.
 */
export class ThreadPool {
  private readonly threads = new Set<Thread>();
  private readonly waiting: Call[] = [];

  constructor(
    /** Gives the script that each thread runs. */
    private readonly script: () => string,
    private readonly size: number,
  ) {}

  run(message: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ message, resolve, reject });
      this.next();
    });
  }

  /** Gives waiting calls to threads at rest, and starts threads while there is more work than threads. */
  private next(): void {
    while (this.waiting.length > 0) {
      const free = [...this.threads].find(({ call }) => !call);
      if (!free && this.threads.size >= this.size) return;
      const call = this.waiting.shift()!;
      try {
        const thread = free ?? this.start();
        thread.worker.postMessage(call.message);
        clearTimeout(thread.sleep);
        thread.worker.ref();
        thread.call = call;
      } catch (error) {
        call.reject(error as Error);
      }
    }
  }

  private start(): Thread {
    const thread: Thread = { worker: new Worker(this.script()), call: undefined };
    thread.worker.unref();
    thread.worker.on('message', (answer: ThreadAnswer) => {
      const { call } = thread;
      thread.call = undefined;
      thread.worker.unref();
      thread.sleep = setTimeout(() => {
        this.threads.delete(thread);
        void thread.worker.terminate();
      }, IDLE_MS).unref();
      if ('error' in answer) call?.reject(answer.error);
      else call?.resolve(answer.result);
      this.next();
    });
    const end = (error: Error): void => {
      clearTimeout(thread.sleep);
      this.threads.delete(thread);
      thread.call?.reject(error);
      thread.call = undefined;
      this.next();
    };
    thread.worker.on('error', end);
    thread.worker.on('exit', () => end(new Error('The thread has stopped')));
    this.threads.add(thread);
    return thread;
  }
}
