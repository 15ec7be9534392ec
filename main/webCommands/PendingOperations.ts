import type { Start } from '../../platform/shell';
import type { PendingAPIOperation } from '../../src/types/messages';
import { serviceOrder } from '../launch/serviceOrder';

export type SendCancellation = (
  service: PendingAPIOperation['parsedURL'],
  answer: { readonly method: string; readonly message: string },
) => Promise<void>;

interface Entry {
  readonly operation: PendingAPIOperation;
  readonly worker: object;
  readonly isAnswered?: boolean;
}

/**
 * Identifies a command by its name, URL and id, because services may use one id for several commands. The name is the first part
 * of `method`, such as "sign" in "sign.parameters".
 */
const commandId = ({ operation: { method, parsedURL } }: Pick<Entry, 'operation'>): string =>
  [method.split('.', 1)[0], parsedURL.responseUrl, parsedURL.id || parsedURL.key].join(' ');

/** Maximum time between the click on a link and its arrival in this process. */
const MAX_LINK_DELAY_MS = 60_000;

/**
 * Commands of web services and local programs that have not ended yet, with the worker that runs each. The main process answers a
 * service only if that worker has ended.
 */
export class PendingOperations {
  private list: readonly Entry[] = [];
  private answers: readonly Promise<unknown>[] = [];
  /** Time of the last answer to each command, by `commandId`. */
  private readonly answeredAt = new Map<string, number>();

  constructor(
    private readonly answerCancel: SendCancellation,
    /** Called with the `key` of each operation that has ended, whether it succeeded or not. */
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
   * Called when the worker has sent its answer to the service, but has no confirmation yet. `at` is the time of sending. The time
   * of this call may be much later, and `isLate` could then take the next command of the service for a repeated click.
   */
  setAnswered(key: string, at: number): void {
    this.list = this.list.map((entry) => {
      if (entry.operation.parsedURL.key !== key) return entry;
      this.noteAnswer(commandId(entry), at);
      return { ...entry, isAnswered: true };
    });
  }

  /**
   * Whether a start comes from a second click on a link that was made before the command was answered, but arrives only now. The
   * command must not run twice. If the click seems over a minute older than the answer, the clock was set back, and the click is
   * new.
   */
  isLate(operation: PendingAPIOperation, { at = Infinity }: Pick<Start, 'at'>): boolean {
    const answeredAt = this.answeredAt.get(commandId({ operation })) ?? -Infinity;
    return at < answeredAt && answeredAt - at < MAX_LINK_DELAY_MS;
  }

  remove(key: string): void {
    this.drop(({ operation }) => operation.parsedURL.key === key);
  }

  /** Tells web services that the commands of these starts are cancelled, because the program quits before a worker gets them. */
  giveUp(starts: readonly Start[]): void {
    const noWorker = {};
    for (const start of starts) {
      const order = serviceOrder(start);
      if (order) this.add(order, noWorker);
    }
    this.forget(noWorker);
  }

  /** Removes the operations of a worker that has ended, and tells their services that they are cancelled. */
  forget(worker: object): void {
    const left = this.drop((entry) => entry.worker === worker).filter(
      ({ operation }) => operation.parsedURL.responseUrl,
    );
    // If a link was clicked twice, the service expects only one answer.
    const told = new Set(left.filter(({ isAnswered }) => isAnswered).map(commandId));
    const owed = left.filter((entry) => !told.has(commandId(entry)) && told.add(commandId(entry)));
    for (const entry of owed) this.noteAnswer(commandId(entry));
    const answers = owed.map(({ operation: { method, parsedURL } }) =>
      this.answerCancel(parsedURL, { method, message: 'App closed' }),
    );
    this.answers = [...this.answers, ...answers];
    for (const answer of answers) answer.catch((error: unknown) => console.error(error));
  }

  /** Resolves when all answers have been sent or have failed. */
  async allAnswered(): Promise<void> {
    await Promise.allSettled(this.answers);
  }

  private noteAnswer(order: string, at = Date.now()): void {
    for (const [other, time] of this.answeredAt) {
      if (at - time > MAX_LINK_DELAY_MS) this.answeredAt.delete(other);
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
