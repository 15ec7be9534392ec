import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { FolderStatus } from '../../../../../platform/mail/imap/types';
import type { ErrorMsg } from '../../../../types/errors';
import type { FolderChanges, MailSyncResult } from '../../../../types/mailResults';
import { dataBase } from '../../../singletons';
import type { ServerFolder } from '../../server/serverFolders';
import { prefixError } from '../prefixError';
import type { Arrival } from '../notify/unreadArrivals';
import type { SyncProgress } from '../notify/progress';

export interface FolderTask {
  readonly session: IMAPSession;
  readonly folder: ServerFolder;
  /** The state that this session got when it opened the folder. */
  readonly status: FolderStatus;
  /** True fetches only what is new; false compares all stored letters with the server's. */
  readonly fastSync: boolean;
  /** Fetch only this many of the newest letters. Full syncs fetch the rest. */
  readonly fetchLast?: number;
  readonly progress: SyncProgress;
  /** Called when hundreds of letters are about to be fetched, so that a second connection can help. */
  readonly onMany?: () => void;
  /** Collects letters to announce to the user. It keeps them even if the sync fails later. */
  readonly news: Arrival[];
}

export interface FolderResult extends MailSyncResult {
  readonly folderChanges?: FolderChanges;
}

/** State and results of the sync of one folder. */
export class FolderRun {
  messagesRecieved = 0;
  messagesChanged = 0;
  messagesRemoved = 0;
  oldInARow = 0;
  /** The progress that the user sees: how many UIDs are done, out of `numbers`. */
  passed = 0;
  numbers = 0;
  failedInARow = 0;
  readonly uids = { recieved: [] as number[], changed: [] as number[], removed: [] as number[] };
  /** True while fetching letters that arrived since the last sync. Only these are announced to the user. */
  hasNews = false;
  /**
   * The lowest UID that could not be fetched, for example because the server was busy. The next sync starts there. 0 ends the
   * sync of this folder at once, and the next one starts at the same UID as this one.
   */
  putOffFrom = Infinity;
  readonly suberrors: ErrorMsg[] = [];
  /** ISO date. After many older letters in a row, no more are fetched. Empty if there is no limit. */
  readonly oldest: string;

  constructor(readonly task: FolderTask) {
    const { syncPeriod } = dataBase.getMailAccount(task.folder.accountId);
    this.oldest = syncPeriod ? new Date(Date.now() - syncPeriod * 1000).toISOString() : '';
  }

  result(): FolderResult {
    const { messagesRecieved, messagesChanged, messagesRemoved, uids, suberrors } = this;
    const hasChanges = Object.values(uids).some(({ length }) => length > 0);
    return {
      status: messagesRecieved > 0 || suberrors.length === 0,
      messagesRecieved,
      messagesChanged,
      messagesRemoved,
      suberrors: suberrors.map((error) => prefixError(error, 'fetchMailWithImap')),
      ...(hasChanges && { folderChanges: { folderId: this.task.folder.id, ...uids } }),
    };
  }
}
