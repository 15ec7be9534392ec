import type { ProfileChanges } from '../../../../types/mailResults';
import { sendMessageToRenderer } from '../../../channel/workerMessages';

/** Often enough to see letters come, and seldom enough for the window to do other things. */
const TELL_AFTER_MS = 3000;

/** Folders by their accounts. */
const changed = new Map<number, Set<number>>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Has the window read a folder anew within a few seconds: a long run goes on, or letters of another folder have changed. */
export function scheduleFolderRefresh(accountId: number, folderId: number): void {
  changed.set(accountId, (changed.get(accountId) ?? new Set()).add(folderId));
  timer ??= setTimeout(tell, TELL_AFTER_MS).unref();
}

/** The same at once: of a list that has become much longer the window would lose the place where the user reads. */
export function refreshFolderNow(accountId: number, folderId: number): void {
  scheduleFolderRefresh(accountId, folderId);
  clearTimeout(timer);
  tell();
}

/** The window hears what has come of a run, and so of its folders. */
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
