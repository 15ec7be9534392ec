import { waitAtMost } from '../../src/backend/concurrency';

/** The running operations that take long. While there are any, the user is asked before the program quits. */
export class BusyStack {
  /** One entry for each operation: the worker that runs it, or a new object if the main process runs it. */
  private running: object[] = [];
  private waiters: (() => void)[] = [];
  private lastProgress = 0;

  get isEmpty(): boolean {
    return this.running.length === 0;
  }

  push(worker: object): void {
    this.running.push(worker);
  }

  pop(worker: object): void {
    const last = this.running.lastIndexOf(worker);
    if (last >= 0) this.running.splice(last, 1);
    this.tellWhenEmpty();
  }

  /** Counts an operation of the main process as running until it ends. */
  async during<Result>(work: () => Promise<Result>): Promise<Result> {
    const operation = {};
    this.push(operation);
    try {
      return await work();
    } finally {
      this.pop(operation);
    }
  }

  /** Removes the operations of a worker that has ended. */
  forget(worker: object): void {
    this.running = this.running.filter((one) => one !== worker);
    this.tellWhenEmpty();
  }

  /** Called when an operation makes progress, for example when one of many files is done. */
  noteProgress(): void {
    this.lastProgress = Date.now();
  }

  /** Resolves as soon as no operation is running. */
  whenEmpty(): Promise<void> {
    return this.isEmpty ? Promise.resolve() : new Promise((resolve) => this.waiters.push(resolve));
  }

  /** Resolves when all operations have ended, or have made no progress for `timeoutMs`. */
  async whenEmptyOrStuck(timeoutMs: number): Promise<void> {
    this.noteProgress();
    const empty = this.whenEmpty();
    for (let left = timeoutMs; !this.isEmpty && left > 0;) {
      await waitAtMost(left, empty);
      left = this.lastProgress + timeoutMs - Date.now();
    }
  }

  private tellWhenEmpty(): void {
    if (this.isEmpty) for (const tell of this.waiters.splice(0)) tell();
  }
}
