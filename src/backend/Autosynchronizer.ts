type Timer = ReturnType<typeof setTimeout>;

const DEFAULT_GAP_MS = 280_000;
/** About 24.8 days. `setTimeout` fires at once for longer delays. */
const LONGEST_TIMEOUT_MS = 2 ** 31 - 1;

/**
 * A periodic job of a worker. It runs its callback, waits `syncGapVal` milliseconds after the run has ended or failed, and
 * repeats. Runs of one job never overlap.
 */
export class Autosynchronizer {
  syncGapVal: number;
  startupSyncDelayVal: number;
  /** Each job sets one of these. If both are set, only `syncCallback` is called. */
  syncCallback?: (job: this) => void;
  syncCallbackAsync?: (job: this) => Promise<unknown>;
  mailSyncTimeout?: Timer;

  private running?: Promise<void>;
  private isAskedAgain = false;
  private isShutDown = false;

  constructor(syncGap?: number, startupSyncDelay?: number) {
    this.syncGapVal = syncGap || DEFAULT_GAP_MS;
    this.startupSyncDelayVal = startupSyncDelay || this.syncGapVal;
    this.setNextTimeout(this.startupSyncDelayVal);
  }

  /** Most jobs override this to write the failure to the journal. */
  logCatchedError(_error: unknown): void {}

  setNextTimeout(ms?: number): Timer | undefined {
    clearTimeout(this.mailSyncTimeout);
    if (this.isShutDown) return undefined;
    const delay = Math.min(ms || this.syncGapVal, LONGEST_TIMEOUT_MS);
    this.mailSyncTimeout = setTimeout(() => void this.performSync(), delay);
    return this.mailSyncTimeout;
  }

  /** A wait that has already started keeps its old length. */
  setSyncGapVal(ms: number): void {
    this.syncGapVal = ms;
  }

  performSync(): Promise<void> {
    this.running ??= this.runOnce().finally(() => {
      this.running = undefined;
      this.setNextTimeout(this.isAskedAgain ? 1 : undefined);
      this.isAskedAgain = false;
    });
    return this.running;
  }

  /** Runs now. If a run is in progress, starts another one right after it. */
  forceNextSync(): void {
    if (this.running) this.isAskedAgain = true;
    else this.setNextTimeout(1);
  }

  /** Stops the timer and waits for a run in progress. */
  async Shutdown(): Promise<void> {
    this.isShutDown = true;
    clearTimeout(this.mailSyncTimeout);
    await this.running;
  }

  private async runOnce(): Promise<void> {
    try {
      if (this.syncCallback) this.syncCallback(this);
      else if (this.syncCallbackAsync) await this.syncCallbackAsync(this);
      else console.warn('WARNING: synchronization callback is not defined');
    } catch (error) {
      console.error(error);
      this.logCatchedError(error);
    }
  }
}
