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
/** When no thread takes a call for this long, they may all hang on a silent network drive: one more is started. */
const PATIENCE_MS = 1000;
const MOST_THREADS = 64;

/**
 * Threads that take one message at a time. They start when there is work for them and do not keep the process from
 * ending; one that crashes fails its own call only.
 */
export class ThreadPool {
  private readonly threads = new Set<Thread>();
  private readonly waiting: Call[] = [];
  private patience: NodeJS.Timeout | undefined;

  constructor(
    /** Gives the script that each thread runs. */
    private readonly script: () => string,
    /** So many work side by side as long as they get on. */
    private readonly size: number,
  ) {}

  run(message: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ message, resolve, reject });
      this.next();
    });
  }

  /** Gives waiting calls to threads at rest, and starts threads while there is more work than threads. */
  private next(limit = this.size): void {
    while (this.waiting.length > 0) {
      const free = [...this.threads].find(({ call }) => !call);
      if (!free && this.threads.size >= limit) {
        this.patience ??= setTimeout(() => {
          this.patience = undefined;
          this.next(Math.min(this.threads.size + 1, MOST_THREADS));
        }, PATIENCE_MS).unref();
        return;
      }
      clearTimeout(this.patience);
      this.patience = undefined;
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
