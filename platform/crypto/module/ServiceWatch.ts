import { SilenceError } from '../../threads/ThreadPool';

/** One service may be slow once; after this it is not there. */
const MOST_SILENCES = 2;

/**
 * What the signatures of one run know of the services that stamp them: when these stay silent again and again, the rest of
 * the run does not wait for them.
 */
export class ServiceWatch {
  private silences = 0;
  /** When the last of them ended. */
  private silentAt = -Infinity;
  private reason: Error | undefined;
  private readonly giveUp = new AbortController();

  /** `stop` ends all waits of the run. */
  constructor(readonly stop?: AbortSignal) {}

  async ask<Result>(work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const { signal } = this.giveUp;
    if (signal.aborted) throw this.reason!;
    const beganAt = performance.now();
    try {
      const result = await work(this.stop ? AbortSignal.any([this.stop, signal]) : signal);
      this.silences = 0;
      return result;
    } catch (error) {
      if (signal.aborted) throw this.reason!;
      // Whoever waited beside another one has met the same silence.
      if (error instanceof SilenceError && beganAt >= this.silentAt) {
        this.silentAt = performance.now();
        if (++this.silences >= MOST_SILENCES) {
          this.reason = error;
          this.giveUp.abort();
        }
      }
      throw error;
    }
  }
}
