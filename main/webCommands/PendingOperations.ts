import type { Start } from '../../platform/shell';
import type { PendingAPIOperation } from '../../src/types/messages';
import { serviceOrder } from '../launch/serviceOrder';

/** Tells a service that nothing will come of its order. */
export type AnswerCancel = (
  service: PendingAPIOperation['parsedURL'],
  answer: { readonly method: string; readonly message: string },
) => Promise<void>;

interface Entry {
  readonly operation: PendingAPIOperation;
  readonly worker: object;
  readonly isAnswered?: boolean;
}

/** Another command may come with the same id, and without one others from the same address. Each step begins with its command. */
const orderOf = ({ operation: { method, parsedURL } }: Pick<Entry, 'operation'>): string =>
  [method.split('.', 1)[0], parsedURL.responseUrl, parsedURL.id || parsedURL.key].join(' ');

/** A link that was pressed longer ago has come by now. */
const LONGEST_WAY_MS = 60_000;

/**
 * Requests of web services that still owe their service an answer, each with the worker that runs it. The worker answers
 * as long as it lives.
 */
export class PendingOperations {
  private list: readonly Entry[] = [];
  private answers: readonly Promise<unknown>[] = [];
  /** When services have heard last how their orders have ended. */
  private readonly answeredAt = new Map<string, number>();

  constructor(
    private readonly answerCancel: AnswerCancel,
    /** Called with the `key` of each operation that has ended, however it did. */
    private readonly onOver: (key: string) => void = () => {},
  ) {}

  get isEmpty(): boolean {
    return this.list.length === 0;
  }

  add(operation: PendingAPIOperation, worker: object): void {
    const others = this.list.filter((entry) => entry.operation.parsedURL.key !== operation.parsedURL.key);
    this.list = [...others, { operation, worker }];
  }

  setMethod(key: string, method: string): void {
    this.list = this.list.map((entry) =>
      entry.operation.parsedURL.key === key ? { ...entry, operation: { ...entry.operation, method } } : entry,
    );
  }

  /**
   * The worker has told the service how the operation ended, which a busy process hears only later: by then the service may have
   * ordered the next one. It is under way until the service has taken that.
   */
  setAnswered(key: string, at: number): void {
    this.list = this.list.map((entry) => {
      if (entry.operation.parsedURL.key !== key) return entry;
      this.noteAnswer(orderOf(entry), at);
      return { ...entry, isAnswered: true };
    });
  }

  /**
   * Whether a link was pressed before its order was answered, and has come only now: it would be served twice. One that seems to be
   * much older was pressed after the clock had been set back.
   */
  isLate(operation: PendingAPIOperation, { at = Infinity }: Pick<Start, 'at'>): boolean {
    const answeredAt = this.answeredAt.get(orderOf({ operation })) ?? -Infinity;
    return at < answeredAt && answeredAt - at < LONGEST_WAY_MS;
  }

  remove(key: string): void {
    this.drop(({ operation }) => operation.parsedURL.key === key);
  }

  /** Answers what these starts have ordered: the program ends before any worker has seen it. */
  giveUp(starts: readonly Start[]): void {
    const nobody = {};
    for (const start of starts) {
      const order = serviceOrder(start);
      if (order) this.add(order, nobody);
    }
    this.forget(nobody);
  }

  /** Answers for a worker that has ended. */
  forget(worker: object): void {
    const left = this.drop((entry) => entry.worker === worker).filter(
      ({ operation }) => operation.parsedURL.responseUrl,
    );
    // A link that was pressed twice is one order to its service.
    const told = new Set(left.filter(({ isAnswered }) => isAnswered).map(orderOf));
    const owed = left.filter((entry) => !told.has(orderOf(entry)) && told.add(orderOf(entry)));
    for (const entry of owed) this.noteAnswer(orderOf(entry));
    const answers = owed.map(({ operation: { method, parsedURL } }) =>
      this.answerCancel(parsedURL, { method, message: 'App closed' }),
    );
    this.answers = [...this.answers, ...answers];
    for (const answer of answers) answer.catch((error: unknown) => console.error(error));
  }

  /** Resolves when no answer is under way any more. */
  async allAnswered(): Promise<void> {
    await Promise.allSettled(this.answers);
  }

  private noteAnswer(order: string, at = Date.now()): void {
    for (const [other, time] of this.answeredAt) {
      if (at - time > LONGEST_WAY_MS) this.answeredAt.delete(other);
    }
    this.answeredAt.set(order, at);
  }

  private drop(isOver: (entry: Entry) => boolean): readonly Entry[] {
    const over = this.list.filter(isOver);
    this.list = this.list.filter((entry) => !isOver(entry));
    for (const { operation } of over) this.onOver(operation.parsedURL.key);
    return over;
  }
}
