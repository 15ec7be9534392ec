/** How far a synchronisation of mail has come. */
export interface SyncStatInfo {
  /** Several accounts are synchronised side by side: which run tells this, and in which process. */
  readonly run?: number;
  readonly process?: string;
  /** "Быстрая", "Полная" or "Начальная". */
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
