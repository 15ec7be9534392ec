import type { SyncStatInfo } from '../../../../types/syncProgress';
import { sendMessageToRenderer } from '../../../channel/workerMessages';

const PAUSE_MS = 150;
const HEARD_EVERY_MS = 2 * PAUSE_MS;

type Writable<T> = { -readonly [Key in keyof T]: T[Key] };

/** Runs are told apart by their number, those of a process that has ended by its start. */
const PROCESS = String(Math.round(performance.timeOrigin));
let runs = 0;

/**
 * How far a run has come. The window is told after a pause, as the record stands then: of several calls in a row only the last
 * one is heard.
 */
export class SyncProgress {
  readonly record: Writable<SyncStatInfo>;
  private toldAt = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    record: SyncStatInfo,
    private isTold = true,
  ) {
    this.record = { process: PROCESS, run: ++runs, ...record };
  }

  tell(changes: SyncStatInfo): void {
    Object.assign(this.record, changes);
    if (!this.isTold) return;
    this.toldAt = performance.now();
    clearTimeout(this.timer);
    this.timer = setTimeout(
      () => sendMessageToRenderer('appNotification', { timestamp: Date.now(), syncStatInfo: this.record }),
      PAUSE_MS,
    );
  }

  /** For one that was not told so far. */
  speakUp(): void {
    this.isTold = true;
    this.tell({});
  }

  /** For what changes many times a second. */
  count(currentMessage: number, messagesTotal: number): void {
    Object.assign(this.record, { currentMessage, messagesTotal });
    if (performance.now() - this.toldAt >= HEARD_EVERY_MS) this.tell({});
  }
}
