/** One mark for each long operation of a worker; while there is any, quitting asks the user first. */
export class BusyStack {
  private marks: object[] = [];
  private waiters: (() => void)[] = [];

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

  /** A worker that has ended is busy with nothing. */
  forget(worker: object): void {
    this.marks = this.marks.filter((mark) => mark !== worker);
    this.tellWhenEmpty();
  }

  async whenEmpty(): Promise<void> {
    if (!this.isEmpty) await new Promise<void>((resolve) => this.waiters.push(resolve));
  }

  private tellWhenEmpty(): void {
    if (this.isEmpty) for (const tell of this.waiters.splice(0)) tell();
  }
}
