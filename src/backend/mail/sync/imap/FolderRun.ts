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
  /** As this session has opened the folder. */
  readonly status: FolderStatus;
  /** Only what is new; a full run also compares all letters with the server's. */
  readonly fastSync: boolean;
  /** So many of the newest letters are enough for now: full runs fetch the others. */
  readonly fetchLast?: number;
  readonly progress: SyncProgress;
  /** Is called when hundreds of letters are about to come. */
  readonly onMany?: () => void;
  /** Takes letters of which the user may want to know, also when the run fails after them. */
  readonly news: Arrival[];
}

export interface FolderResult extends MailSyncResult {
  readonly folderChanges?: FolderChanges;
}

/** A folder that is being brought up to date, and what has come of it so far. */
export class FolderRun {
  messagesRecieved = 0;
  messagesChanged = 0;
  messagesRemoved = 0;
  oldInARow = 0;
  /** How many numbers have been gone through, of how many. */
  passed = 0;
  numbers = 0;
  failedInARow = 0;
  readonly uids = { recieved: [] as number[], changed: [] as number[], removed: [] as number[] };
  /** What is fetched now has come since the last run: it was not there before the folder was known. */
  hasNews = false;
  /** The lowest number from which on the server has not given everything; the next run begins there again. */
  putOffFrom = Infinity;
  readonly suberrors: ErrorMsg[] = [];
  /** ISO text: letters from before are not wanted. Empty when all are. */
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
