/** Progress of a mail sync. */
export interface SyncStatInfo {
  /**
   * `run` and `process` identify the sync, since several accounts are synced in parallel. If the worker restarts, `process`
   * changes, and the window drops the earlier syncs.
   */
  readonly run?: number;
  readonly process?: string;
  /** "Быстрая" (quick), "Полная" (full) or "Начальная" (initial). */
  readonly syncType?: string;
  readonly accountName?: string;
  readonly curAccount?: number;
  readonly accountsTotal?: number;
  readonly folderName?: string;
  readonly curFolder?: number;
  readonly foldersTotal?: number;
  readonly currentMessage?: number;
  readonly messagesTotal?: number;
  readonly endOfSynchronization?: boolean;
}

export interface AppNotification {
  readonly syncStatInfo?: SyncStatInfo;
  readonly timestamp?: string | number;
}
