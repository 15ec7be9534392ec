type Timer = ReturnType<typeof setTimeout>;

const DEFAULT_GAP_MS = 280_000;
/** setTimeout fires at once for anything longer, some 24.8 days. */
const LONGEST_TIMEOUT_MS = 2 ** 31 - 1;

/**
 * A periodic job of a worker: runs its hook, waits one gap after the run has ended, also after a failure,
 * and runs again. Runs of one job never overlap.
 */
export class Autosynchronizer {
  syncGapVal: number;
  startupSyncDelayVal: number;
  /** Each job sets one of the two hooks in its constructor; the synchronous one goes first. */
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

  /** Jobs replace it to write the failure to the journal. */
  logCatchedError(_error: unknown): void {}

  setNextTimeout(ms?: number): Timer | undefined {
    clearTimeout(this.mailSyncTimeout);
    if (this.isShutDown) return undefined;
    const delay = Math.min(ms || this.syncGapVal, LONGEST_TIMEOUT_MS);
    this.mailSyncTimeout = setTimeout(() => void this.performSync(), delay);
    return this.mailSyncTimeout;
  }

  /** Applies from the next wait on; a wait under way is not changed. */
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

  /** Runs now; asked during a run, it runs once more right after that. */
  forceNextSync(): void {
    if (this.running) this.isAskedAgain = true;
    else this.setNextTimeout(1);
  }

  /** Stops the timer and waits for a run under way. */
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
