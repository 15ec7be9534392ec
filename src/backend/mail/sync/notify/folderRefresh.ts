import type { ProfileChanges } from '../../../../types/mailResults';
import { sendMessageToRenderer } from '../../../channel/workerMessages';

/** Often enough to see letters arrive, but rare enough not to keep the window busy. */
const TELL_AFTER_MS = 3000;

/** Ids of changed folders, by account id. */
const changed = new Map<number, Set<number>>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Makes the window reload a folder within a few seconds, for changes that no sync result reports, or only much later. */
export function scheduleFolderRefresh(accountId: number, folderId: number): void {
  changed.set(accountId, (changed.get(accountId) ?? new Set()).add(folderId));
  timer ??= setTimeout(tell, TELL_AFTER_MS).unref();
}

/**
 * Makes the window reload a folder at once. Needed while many letters arrive: if the letters in view move too far down in the
 * list between two reloads, the window no longer finds them.
 */
export function refreshFolderNow(accountId: number, folderId: number): void {
  scheduleFolderRefresh(accountId, folderId);
  clearTimeout(timer);
  tell();
}

/** Cancels the reload of folders that the result of a sync reports anyway. */
export function cancelFolderRefresh(changes: ProfileChanges | undefined): void {
  for (const { folderId } of changes?.folderChanges ?? []) changed.get(changes!.accountId)?.delete(folderId);
}

function tell(): void {
  timer = undefined;
  const data = [...changed].flatMap(([accountId, folderIds]) => {
    const folderChanges = [...folderIds].map((folderId) => ({
      folderId,
      recieved: [],
      changed: [],
      removed: [],
    }));
    const profileChanges = { accountId, folderChanges };
    return folderIds.size > 0 ? { status: true, suberrors: [], profileChanges } : [];
  });
  changed.clear();
  if (data.length > 0) sendMessageToRenderer('autoSyncMail', { data });
}
