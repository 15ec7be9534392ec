import { waitAtMost } from '../../src/backend/concurrency';

/** One mark for each long operation; while there is any, quitting asks the user first. */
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

  /** For the main process's own work. */
  async during<Result>(work: () => Promise<Result>): Promise<Result> {
    const mark = {};
    this.push(mark);
    try {
      return await work();
    } finally {
      this.pop(mark);
    }
  }

  /** A worker that has ended is busy with nothing. */
  forget(worker: object): void {
    this.marks = this.marks.filter((mark) => mark !== worker);
    this.tellWhenEmpty();
  }

  /** Something has come of the work, such as one of many files. */
  noteProgress(): void {
    this.lastProgress = Date.now();
  }

  /** Resolves as soon as nothing is under way. */
  whenEmpty(): Promise<void> {
    return this.isEmpty ? Promise.resolve() : new Promise((resolve) => this.waiters.push(resolve));
  }

  /** Resolves when the work is done, or when nothing has come of it for so long. */
  async whenEmptyOrStuck(patienceMs: number): Promise<void> {
    this.noteProgress();
    const empty = this.whenEmpty();
    for (let left = patienceMs; !this.isEmpty && left > 0;) {
      await waitAtMost(left, empty);
      left = this.lastProgress + patienceMs - Date.now();
    }
  }

  private tellWhenEmpty(): void {
    if (this.isEmpty) for (const tell of this.waiters.splice(0)) tell();
  }
}
