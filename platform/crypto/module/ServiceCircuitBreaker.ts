import { setTimeout } from 'node:timers/promises';
import { ServiceError } from '../../threads/ThreadPool';

/** One service may be slow once; after this it is not there. */
const MOST_SILENCES = 2;
/** How long after the last signature a broken connection is waited for. */
const PATIENCE_MS = 30_000;
const GAP_MS = 1000;

/**
 * What the signatures of one run know of the services that stamp them. When the services stay silent again and again, the rest of the
 * run does not wait for them. When the connection breaks after a file was signed, it is tried again every second: all remaining
 * files would fail at once otherwise.
 */
export class ServiceCircuitBreaker {
  private silences = 0;
  /** When the last of them ended. */
  private silentAt = -Infinity;
  private signedAt = -Infinity;
  private reason: Error | undefined;
  private readonly giveUp = new AbortController();

  /** `stop` ends all waits of the run. */
  constructor(readonly stop?: AbortSignal) {}

  async ask<Result>(work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const { signal } = this.giveUp;
    const ending = this.stop ? AbortSignal.any([this.stop, signal]) : signal;
    for (;;) {
      if (signal.aborted) throw this.reason!;
      const beganAt = performance.now();
      try {
        const result = await work(ending);
        this.silences = 0;
        this.signedAt = performance.now();
        return result;
      } catch (error) {
        if (signal.aborted) throw this.reason!;
        if (!(error instanceof ServiceError)) throw error;
        if (error.reason === 'connection' && performance.now() - this.signedAt < PATIENCE_MS) {
          // `work` reports that the run was stopped.
          await setTimeout(GAP_MS, undefined, { signal: ending }).catch(() => undefined);
          continue;
        }
        this.noteSilence(error, beganAt);
        throw error;
      }
    }
  }

  /** Whoever waited beside another one has met the same silence. */
  private noteSilence(error: Error, beganAt: number): void {
    if (beganAt < this.silentAt) return;
    this.silentAt = performance.now();
    if (++this.silences < MOST_SILENCES) return;
    this.reason = error;
    this.giveUp.abort();
  }
}
