/**
 * Collects items for up to `withinMs` and passes them to `onBatch` together, so that the window is not redrawn for each of them.
 */
export class Batcher<T> {
  private readonly waiting: T[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly onBatch: (all: readonly T[]) => void,
    private readonly withinMs = 100,
  ) {}

  add(one: T): void {
    this.waiting.push(one);
    this.timer ??= setTimeout(() => this.handOver(), this.withinMs);
  }

  handOver(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.waiting.length > 0) this.onBatch(this.waiting.splice(0));
  }
}
