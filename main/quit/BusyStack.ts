import { waitAtMost } from '../../src/backend/concurrency';

/**
 * Contains a mark for each running operation that takes long. While there are any, the user is asked before the program quits.
 */
export class BusyStack {
  private marks: object[] = [];
  private waiters: (() => void)[] = [];
  private lastProgress = 0;

  get isEmpty(): boolean {
    return this.marks.length === 0;
  }

  push(worker: object): void {
    this.marks.push(worker);
  }

  pop(worker: object): void {
    const last = this.marks.lastIndexOf(worker);
    if (last >= 0) this.marks.splice(last, 1);
    this.tellWhenEmpty();
  }

  /** Marks an operation of the main process while it runs. */
  async during<Result>(work: () => Promise<Result>): Promise<Result> {
    const mark = {};
    this.push(mark);
    try {
      return await work();
    } finally {
      this.pop(mark);
    }
  }

  /** Removes the marks of a worker that has ended. */
  forget(worker: object): void {
    this.marks = this.marks.filter((mark) => mark !== worker);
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
