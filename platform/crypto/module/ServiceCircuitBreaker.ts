import { setTimeout } from 'node:timers/promises';
import { ServiceError } from '../../threads/ThreadPool';

/** Failures in a row after which the services count as unreachable. A single timeout may be a coincidence. */
const MOST_SILENCES = 2;
/** A lost connection is retried as long as the last successful signature is not older than this. */
const PATIENCE_MS = 30_000;
const GAP_MS = 1000;

/**
 * Shared by all signatures of a run. After repeated failures of the time-stamp or OCSP services, the remaining files fail at once
 * instead of waiting. A connection that breaks during the run is retried every second, or else all remaining files would fail.
 */
export class ServiceCircuitBreaker {
  private silences = 0;
  /** When the last counted failure ended, in `performance.now()` time. */
  private silentAt = -Infinity;
  private signedAt = -Infinity;
  private reason: Error | undefined;
  private readonly giveUp = new AbortController();

  /** `stop` cancels the whole run. */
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
          // Cancelling the run ends this pause with a rejection. Ignore it, because the next call of `work` throws then.
          await setTimeout(GAP_MS, undefined, { signal: ending }).catch(() => undefined);
          continue;
        }
        this.noteSilence(error, beganAt);
        throw error;
      }
    }
  }

  /** Counts a failure. Calls that waited at the same time count only once. */
  private noteSilence(error: Error, beganAt: number): void {
    if (beganAt < this.silentAt) return;
    this.silentAt = performance.now();
    if (++this.silences < MOST_SILENCES) return;
    this.reason = error;
    this.giveUp.abort();
  }
}
