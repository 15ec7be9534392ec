import type { PendingAPIOperation } from '../src/types/messages';

/** Tells a service that nothing will come of its order. */
export type AnswerCancel = (
  service: PendingAPIOperation['parsedURL'],
  answer: { readonly method: string; readonly message: string },
) => Promise<void>;

interface Entry {
  readonly operation: PendingAPIOperation;
  readonly worker: object;
  /** The service has been told that the window was closed, and hears it only once. */
  isAnswered?: boolean;
}

/** Requests of web services that still owe their service an answer, each with the worker that runs it. */
export class PendingOperations {
  private list: readonly Entry[] = [];

  constructor(
    private readonly answerCancel: AnswerCancel,
    /** Called with the `key` of each operation that has ended, however it did. */
    private readonly onOver: (key: string) => void = () => {},
  ) {}

  add(operation: PendingAPIOperation, worker: object): void {
    const isSame = (entry: Entry) => entry.operation.parsedURL.key === operation.parsedURL.key;
    const isAnswered = this.list.find(isSame)?.isAnswered;
    this.list = [...this.list.filter((entry) => !isSame(entry)), { operation, worker, isAnswered }];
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
    const owed = entries.filter(
      ({ operation, isAnswered }) => operation.parsedURL.responseUrl && !isAnswered,
    );
    for (const entry of owed) entry.isAnswered = true;
    await Promise.allSettled(
      owed.map(({ operation: { method, parsedURL } }) =>
        this.answerCancel(parsedURL, { method, message: 'App closed' }),
      ),
    );
  }
}
