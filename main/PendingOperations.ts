import type { PendingAPIOperation } from '../src/types/messages';

const ANSWER_PATIENCE_MS = 1000;

export type PostJson = (url: string, body: string, timeoutMs: number) => Promise<unknown>;

/** Requests of web services that still owe their service an answer, each with the worker that runs it. */
export class PendingOperations {
  private list: { readonly operation: PendingAPIOperation; readonly worker: object }[] = [];

  constructor(private readonly post: PostJson) {}

  add(operation: PendingAPIOperation, worker: object): void {
    this.list.push({ operation, worker });
  }

  setMethod(key: string, method: string): void {
    const index = this.list.findIndex(({ operation }) => operation.parsedURL.key === key);
    const found = this.list[index];
    if (found) this.list[index] = { ...found, operation: { ...found.operation, method } };
  }

  remove(key: string): void {
    this.list = this.list.filter(({ operation }) => operation.parsedURL.key !== key);
  }

  /** Tells every waiting service that the user has closed the window; the operations go on. */
  answerClosed(): Promise<void> {
    return this.cancel(this.list);
  }

  /** Answers for a worker that has ended, and drops its operations. */
  forget(worker: object): Promise<void> {
    const lost = this.list.filter((entry) => entry.worker === worker);
    this.list = this.list.filter((entry) => entry.worker !== worker);
    return this.cancel(lost);
  }

  private async cancel(entries: typeof this.list): Promise<void> {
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
