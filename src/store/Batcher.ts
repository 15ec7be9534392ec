/** Hands on together what comes one by one, so that the window changes its state once for many reports. */
export class Batcher<T> {
  private readonly waiting: T[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly take: (all: readonly T[]) => void,
    private readonly withinMs = 100,
  ) {}

  add(one: T): void {
    this.waiting.push(one);
    this.timer ??= setTimeout(() => this.handOver(), this.withinMs);
  }

  handOver(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.waiting.length > 0) this.take(this.waiting.splice(0));
  }
}
