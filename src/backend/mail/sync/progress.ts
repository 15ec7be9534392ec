import type { SyncNotice, SyncStatInfo } from '../../../types/syncProgress';
import { sendMessageToRenderer } from '../../backendDriver/workerMessages';

const PAUSE_MS = 150;

export function sendAppNotification(notice: SyncNotice): void {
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
