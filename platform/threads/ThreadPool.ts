import { Worker, type Transferable, type WorkerOptions } from 'node:worker_threads';

/** What a thread gets: work, or the wish that it waits no longer for the network. */
export type ThreadOrder =
  { readonly id: number; readonly message: unknown } | { readonly id: number; readonly isCancelled: true };

/** What a thread sends back for each message that it gets. */
export type ThreadAnswer =
  { readonly result: unknown } | { readonly error: Error; readonly unreachable?: Unreachable };

/** A network service has not answered in time, or there was no connection to it. */
export type Unreachable = 'silence' | 'connection';

/** Before its answer a call may say that it waits for the network: its thread can do something else meanwhile. */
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
  /** The call that it is working on. */
  busyWith?: number;
  sleep?: NodeJS.Timeout;
}

/** A thread without work ends after this time and gives its memory back. */
const IDLE_MS = 30_000;
/** When no thread takes a call for this long, they may all hang on a silent network drive: one more is started. */
const PATIENCE_MS = 1000;
const MOST_THREADS = 64;

/**
 * Threads that work on one message at a time. They start when there is work for them and do not keep the process from
 * ending; one that crashes fails its own calls only.
 */
export class ThreadPool {
  private readonly threads = new Set<Thread>();
  private readonly waiting: Call[] = [];
  private patience: NodeJS.Timeout | undefined;
  private count = 0;

  constructor(
    /** Gives the script that each thread runs. */
    private readonly script: () => string,
    /** So many work side by side as long as they get on. */
    private readonly size: number,
    /** When so many are at work, the next one is started ahead: beside them that takes seconds. */
    private readonly many = Infinity,
    private readonly options?: WorkerOptions,
  ) {}

  /**
   * `signal` ends the wait for a thread and for the network, not the work itself. What is handed over, the thread gets without
   * a copy: it is gone here.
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
        if (signal?.aborted) return reject(cancelled());
        this.waiting.push({ id, message, handedOver, resolve, reject });
        this.next();
      });
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }

  private cancel(id: number): void {
    const place = this.waiting.findIndex((call) => call.id === id);
    if (place >= 0) this.waiting.splice(place, 1)[0]!.reject(cancelled());
    const thread = [...this.threads].find(({ calls }) => calls.has(id));
    thread?.worker.postMessage({ id, isCancelled: true } satisfies ThreadOrder);
  }

  /** Gives waiting calls to threads at rest, and starts threads while there is more work than threads. */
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
    if (!isOneFree && size >= this.many && size < this.size) this.rest(this.start());
  }

  /** Long work would keep others in its thread from hearing their answers: they share one only when there is no other. */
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

  /** It ends unless there is work for it soon. */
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

/** The signals' own reason would not reach another thread. */
export const cancelled = (): Error => new Error('Операция отменена');
