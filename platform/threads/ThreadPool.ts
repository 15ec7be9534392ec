import { Worker, type Transferable, type WorkerOptions } from 'node:worker_threads';

/** Message to a thread: a new call, or the cancellation of one. */
export type ThreadOrder =
  { readonly id: number; readonly message: unknown } | { readonly id: number; readonly isCancelled: true };

/** Result of a call. */
export type ThreadAnswer =
  { readonly result: unknown } | { readonly error: Error; readonly unreachable?: Unreachable };

/** Why a network service is unreachable: no answer in time, or no connection. */
export type Unreachable = 'silence' | 'connection';

/** Message from a thread. `isWaiting` means that the call waits for the network or disk, so the thread can start another one. */
export type ThreadReply = { readonly id: number } & (ThreadAnswer | { readonly isWaiting: true });

interface Call {
  readonly id: number;
  readonly message: unknown;
  readonly handedOver: readonly Transferable[];
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

interface Thread {
  readonly worker: Worker;
  readonly calls: Map<number, Call>;
  /** Id of the running call. Calls that wait for the network or disk do not count. */
  busyWith?: number;
  sleep?: NodeJS.Timeout;
}

/** An idle thread ends after this time to free its memory. */
const IDLE_MS = 30_000;
/** If no thread takes a call for this long, all of them may hang on an unresponsive network drive, so one more is started. */
const PATIENCE_MS = 1000;
const MOST_THREADS = 64;

/**
 * Runs calls in worker threads, one at a time in each. The threads start on demand and do not keep
 * the process alive. If one crashes, only its own calls reject.
 */
export class ThreadPool {
  private readonly threads = new Set<Thread>();
  private readonly waiting: Call[] = [];
  private patience: NodeJS.Timeout | undefined;
  private count = 0;

  constructor(
    /** Returns the path of the script that each thread runs. */
    private readonly script: () => string,
    /** Maximum number of threads. It is exceeded only if all of them seem to hang. */
    private readonly size: number,
    /** Once this many threads are busy, the next one starts ahead of need: on a busy machine, a start takes seconds. */
    private readonly startAheadFrom = Infinity,
    private readonly options?: WorkerOptions,
  ) {}

  /**
   * Runs a call in a thread. `signal` ends waiting for a free thread or the network, but not the work itself.
   * Objects in `handedOver` are transferred without a copy and cannot be used here afterwards.
   */
  async run(
    message: unknown,
    signal?: AbortSignal,
    handedOver: readonly Transferable[] = [],
  ): Promise<unknown> {
    const id = this.count++;
    const cancel = (): void => this.cancel(id);
    signal?.addEventListener('abort', cancel);
    try {
      return await new Promise((resolve, reject) => {
        if (signal?.aborted) return reject(cancellationError());
        this.waiting.push({ id, message, handedOver, resolve, reject });
        this.next();
      });
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }

  private cancel(id: number): void {
    const place = this.waiting.findIndex((call) => call.id === id);
    if (place >= 0) this.waiting.splice(place, 1)[0]!.reject(cancellationError());
    const thread = [...this.threads].find(({ calls }) => calls.has(id));
    thread?.worker.postMessage({ id, isCancelled: true } satisfies ThreadOrder);
  }

  /** Gives waiting calls to free threads, and starts new threads up to `limit`. */
  private next(limit = this.size): void {
    while (this.waiting.length > 0) {
      const free = this.freeThread();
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
        const order: ThreadOrder = { id: call.id, message: call.message };
        thread.worker.postMessage(order, call.handedOver);
        clearTimeout(thread.sleep);
        thread.worker.ref();
        thread.calls.set(call.id, call);
        thread.busyWith = call.id;
        if (this.waiting.length === 0) this.startAhead();
      } catch (error) {
        call.reject(error as Error);
      }
    }
  }

  private startAhead(): void {
    const { size } = this.threads;
    const isOneFree = [...this.threads].some(({ busyWith }) => busyWith === undefined);
    if (!isOneFree && size >= this.startAheadFrom && size < this.size) this.rest(this.start());
  }

  /**
   * Returns a thread that can take a call, or undefined. A thread whose calls wait for the network is taken only if the pool is
   * full, because a long call would keep these calls from reading their answers.
   */
  private freeThread(): Thread | undefined {
    const [best] = [...this.threads]
      .filter(({ busyWith }) => busyWith === undefined)
      .sort((a, b) => a.calls.size - b.calls.size);
    return best && (best.calls.size === 0 || this.threads.size >= this.size) ? best : undefined;
  }

  private start(): Thread {
    const thread: Thread = { worker: new Worker(this.script(), this.options), calls: new Map() };
    thread.worker.unref();
    thread.worker.on('message', (reply: ThreadReply) => {
      if (thread.busyWith === reply.id) thread.busyWith = undefined;
      if (!('isWaiting' in reply)) this.settle(thread, reply);
      this.next();
    });
    const end = (error: Error): void => {
      clearTimeout(thread.sleep);
      this.threads.delete(thread);
      for (const { reject } of thread.calls.values()) reject(error);
      thread.calls.clear();
      this.next();
    };
    thread.worker.on('error', end);
    thread.worker.on('exit', () => end(new Error('The thread has stopped')));
    this.threads.add(thread);
    return thread;
  }

  /** Ends the thread after `IDLE_MS`, unless it gets another call. */
  private rest(thread: Thread): void {
    thread.worker.unref();
    clearTimeout(thread.sleep);
    thread.sleep = setTimeout(() => {
      this.threads.delete(thread);
      void thread.worker.terminate();
    }, IDLE_MS).unref();
  }

  private settle(thread: Thread, reply: ThreadAnswer & { readonly id: number }): void {
    const call = thread.calls.get(reply.id);
    thread.calls.delete(reply.id);
    if (thread.calls.size === 0) this.rest(thread);
    if (!('error' in reply)) call?.resolve(reply.result);
    else if (reply.unreachable) call?.reject(new ServiceError(reply.unreachable, reply.error.message));
    else call?.reject(reply.error);
  }
}

export class ServiceError extends Error {
  override name = 'ServiceError';

  constructor(
    readonly reason: Unreachable,
    message: string,
  ) {
    super(message);
  }
}

/** Used instead of `signal.reason`, which cannot be passed to another thread. */
export const cancellationError = (): Error => new Error('Операция отменена');
