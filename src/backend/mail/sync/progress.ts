import type { SyncNotice, SyncStatInfo } from '../../../types/syncProgress';
import { sendMessageToRenderer } from '../../channel/workerMessages';

const PAUSE_MS = 150;

function sendAppNotification(notice: SyncNotice): void {
  sendMessageToRenderer('appNotification', { timestamp: Date.now(), ...notice });
}

let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Tells the window how far a synchronisation has come, as the record stands after a pause: of several calls in a row only
 * the last one is heard. So whoever has much to tell calls it every 300 ms at most.
 */
export function sendSyncStatinfo(syncStatInfo: SyncStatInfo): void {
  clearTimeout(timer);
  timer = setTimeout(() => sendAppNotification({ syncStatInfo }), PAUSE_MS);
}

type Writable<T> = { -readonly [Key in keyof T]: T[Key] };

const HEARD_EVERY_MS = 2 * PAUSE_MS;

/** How far a run has come. */
export class SyncProgress {
  readonly record: Writable<SyncStatInfo>;
  private toldAt = 0;

  constructor(record: SyncStatInfo) {
    this.record = { ...record };
  }

  tell(changes: SyncStatInfo): void {
    Object.assign(this.record, changes);
    this.toldAt = performance.now();
    sendSyncStatinfo(this.record);
  }

  /** For what changes many times a second. */
  count(currentMessage: number, messagesTotal: number): void {
    Object.assign(this.record, { currentMessage, messagesTotal });
    if (performance.now() - this.toldAt >= HEARD_EVERY_MS) this.tell({});
  }
}
