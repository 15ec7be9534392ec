import { deferred, type Start } from '../../platform/shell';

/**
 * Queues starts of the program until the page is ready for their files and links. Each is handled once, even if the page is
 * reloaded.
 */
export class StartQueue {
  private readonly waiting: Start[] = [];
  isListening = false;
  private readonly first = deferred();
  /** Resolves when the page is ready for the first time. */
  readonly firstPage = this.first.promise;

  constructor(private readonly handOver: (start: Start) => Promise<void>) {}

  add(start: Start): void {
    this.waiting.push(start);
    this.flush();
  }

  /** Called when the page has registered its listeners. */
  open(): void {
    this.isListening = true;
    this.first.resolve();
    this.flush();
  }

  /** Called when the page has crashed and is being reloaded. */
  close(): void {
    this.isListening = false;
  }

  /** Empties the queue, and returns the starts that were not handled. */
  end(): readonly Start[] {
    return this.waiting.splice(0);
  }

  private flush(): void {
    while (this.isListening && this.waiting.length > 0) {
      this.handOver(this.waiting.shift()!).catch((error: unknown) => console.error(error));
    }
  }
}
