import { deferred, type Start } from '../../platform/shell';

/**
 * Command lines and links that wait for the page. Each is handed over once, in its order,
 * as soon as the page has said that it listens; a page loaded again gets nothing twice.
 */
export class StartQueue {
  private readonly waiting: Start[] = [];
  isListening = false;
  private readonly first = deferred();
  /** Settles when a page listens for the first time. */
  readonly firstPage = this.first.promise;

  constructor(private readonly handOver: (start: Start) => Promise<void>) {}

  add(start: Start): void {
    this.waiting.push(start);
    this.flush();
  }

  /** The page has its listeners in place. */
  open(): void {
    this.isListening = true;
    this.first.resolve();
    this.flush();
  }

  /** The page is gone or being loaded anew. */
  close(): void {
    this.isListening = false;
  }

  /** Nobody hands over any more what still waits. */
  end(): readonly Start[] {
    return this.waiting.splice(0);
  }

  private flush(): void {
    while (this.isListening && this.waiting.length > 0) {
      this.handOver(this.waiting.shift()!).catch((error: unknown) => console.error(error));
    }
  }
}
