import type { PendingAPIOperation } from '../src/types/messages';

const ANSWER_PATIENCE_MS = 1000;

export type PostJson = (url: string, body: string, timeoutMs: number) => Promise<unknown>;

interface Entry {
  readonly operation: PendingAPIOperation;
  readonly worker: object;
}

/** Requests of web services that still owe their service an answer, each with the worker that runs it. */
export class PendingOperations {
  private list: readonly Entry[] = [];

  constructor(
    private readonly post: PostJson,
    /** Called with the `key` of each operation that has ended, however it did. */
    private readonly onOver: (key: string) => void = () => {},
  ) {}

  add(operation: PendingAPIOperation, worker: object): void {
    this.list = [...this.list, { operation, worker }];
  }

  setMethod(key: string, method: string): void {
    this.list = this.list.map((entry) =>
      entry.operation.parsedURL.key === key ? { ...entry, operation: { ...entry.operation, method } } : entry,
    );
  }

  remove(key: string): void {
    this.drop(({ operation }) => operation.parsedURL.key === key);
  }

  /** Tells every waiting service that the user has closed the window; the operations go on. */
  answerClosed(): Promise<void> {
    return this.cancel(this.list);
  }

  /** Answers for a worker that has ended, and drops its operations. */
  forget(worker: object): Promise<void> {
    return this.cancel(this.drop((entry) => entry.worker === worker));
  }

  private drop(isOver: (entry: Entry) => boolean): readonly Entry[] {
    const over = this.list.filter(isOver);
    this.list = this.list.filter((entry) => !isOver(entry));
    for (const { operation } of over) this.onOver(operation.parsedURL.key);
    return over;
  }

  private async cancel(entries: readonly Entry[]): Promise<void> {
    await Promise.allSettled(
      entries.flatMap(({ operation: { method, parsedURL } }) => {
        if (!parsedURL.responseUrl) return [];
        const params = { status: 'Canceled', Error: true, ErrorDescription: 'App closed' };
        const answer = JSON.stringify({ jsonrpc: '2.0', method, id: parsedURL.id, params });
        return [this.post(parsedURL.responseUrl, answer, ANSWER_PATIENCE_MS)];
      }),
    );
  }
}
