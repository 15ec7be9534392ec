import type { SyncStatInfo } from '../../../../types/syncProgress';
import { sendMessageToRenderer } from '../../../channel/workerMessages';

const PAUSE_MS = 150;
const HEARD_EVERY_MS = 2 * PAUSE_MS;

type Writable<T> = { -readonly [Key in keyof T]: T[Key] };

/** The window identifies a sync by `run` and `process`, because `run` starts again when this process is restarted. */
const PROCESS = String(Math.round(performance.timeOrigin));
let runs = 0;

/** The progress of a sync. Messages to the window are debounced, so that only the latest state is sent. */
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

  /** Starts to send progress, if `isTold` was false until now. */
  speakUp(): void {
    this.isTold = true;
    this.tell({});
  }

  /** For counters that change many times a second: sends only some of the changes. */
  count(currentMessage: number, messagesTotal: number): void {
    Object.assign(this.record, { currentMessage, messagesTotal });
    if (performance.now() - this.toldAt >= HEARD_EVERY_MS) this.tell({});
  }
}
