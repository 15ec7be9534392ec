import { connectionFailure, HttpError } from './HttpError';

/** `setTimeout` would fire at once for a longer delay, so no timer is set then. */
const MAX_DELAY_MS = 2 ** 31 - 1;

const seconds = (ms: number): string => `${ms / 1000} с`;

/** Aborts `signal` when the server takes too long or when the caller aborts. */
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

  /** Starts the timeout for a silent host, and replaces the previous one. Each call of `progress` restarts it. */
  waitFor(host: string, silenceMs: number): void {
    this.host = host;
    clearTimeout(this.pause);
    this.pause = this.after(silenceMs, () => `${host} не отвечает ${seconds(silenceMs)}`);
  }

  readonly progress = (): void => void this.pause?.refresh();

  /** Returns the reason for the abort if there was one, or else `error` with a message for the user. */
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
