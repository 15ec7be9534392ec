import { connectionFailure, HttpError } from './HttpError';

/** Timers fire at once when they are asked to wait longer. */
const MAX_DELAY_MS = 2 ** 31 - 1;

const seconds = (ms: number): string => `${ms / 1000} с`;

/** Ends an exchange whose server takes too long, or whose caller has given up. */
export class RequestTimeout {
  private readonly controller = new AbortController();
  private readonly total: NodeJS.Timeout | undefined;
  private pause: NodeJS.Timeout | undefined;
  private host = '';

  constructor(
    totalMs: number | undefined,
    private readonly caller: AbortSignal | undefined,
  ) {
    if (totalMs !== undefined) {
      this.total = this.after(totalMs, () => `${this.host} не ответил за ${seconds(totalMs)}`);
    }
    if (caller?.aborted) this.giveUp();
    caller?.addEventListener('abort', this.giveUp);
  }

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  /** From now on the host may be silent for this long, until `progress` is told or another wait begins. */
  waitFor(host: string, silenceMs: number): void {
    this.host = host;
    clearTimeout(this.pause);
    this.pause = this.after(silenceMs, () => `${host} не отвечает ${seconds(silenceMs)}`);
  }

  readonly progress = (): void => void this.pause?.refresh();

  /** Why the exchange ended: our own patience, the caller, or what went wrong with the connection. */
  reasonFor(error: unknown): unknown {
    return this.signal.aborted ? this.signal.reason : connectionFailure(error, this.host);
  }

  end(): void {
    clearTimeout(this.total);
    clearTimeout(this.pause);
    this.caller?.removeEventListener('abort', this.giveUp);
  }

  private readonly giveUp = (): void => this.controller.abort(this.caller?.reason);

  private after(ms: number, message: () => string): NodeJS.Timeout | undefined {
    if (ms > MAX_DELAY_MS) return undefined;
    return setTimeout(() => this.controller.abort(new HttpError('silence', message())), ms);
  }
}
