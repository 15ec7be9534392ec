/** One mark for each long operation of a worker; while there is any, quitting asks the user first. */
export class BusyStack {
  private marks: object[] = [];

  get isEmpty(): boolean {
    return this.marks.length === 0;
  }

  push(worker: object): void {
    this.marks.push(worker);
  }

  pop(worker: object): void {
    const last = this.marks.lastIndexOf(worker);
    if (last >= 0) this.marks.splice(last, 1);
  }

  /** A worker that has ended is busy with nothing. */
  forget(worker: object): void {
    this.marks = this.marks.filter((mark) => mark !== worker);
  }
}
