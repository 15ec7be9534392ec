import type { FolderSubtype } from '../constants/mailFlags';
import type { StoredPreview } from './messagePreview';

/** Limits a list to some of its rows or columns. */
export interface RowsWanted {
  /** Returns only these letters, if they are in the list. */
  readonly ids?: readonly number[];
  /** Returns only these conversations, if they are in the list. */
  readonly threadIds?: readonly number[];
  /**
   * Returns only the columns that actions such as moving or deleting need, because a list may have tens of thousands of letters.
   */
  readonly isBrief?: boolean;
}

/** Request for one page of a list of letters or conversations. */
export interface PreviewPageRequest extends RowsWanted {
  /** Index of the first row. If `offset` or `count` is missing, or `count` is 0, the whole list is returned. */
  readonly offset?: number;
  readonly count?: number;
  /** With both `accountId` and `folderId`, one folder is listed, otherwise all mail. */
  readonly accountId?: number;
  readonly folderId?: number;
  /** "subjectDataKey", "contactNameDataKey" (senders), "recipientDataKey", or anything else to sort by date. */
  readonly orderField?: string;
  /** "ASC" or "DESC" (default). */
  readonly orderAscending?: string;
  readonly hideReports?: boolean;
}

/** Row of a conversation in a list: its last letter, with the date, subject and length of the conversation. */
export interface ThreadPreview extends Omit<StoredPreview, 'htmlBody' | 'popUID' | 'isReport'> {
  readonly firstMessageId: string | null;
  readonly chainLength: number | null;
  /** Number of unread letters in the conversation. */
  readonly chainUnread: number | null;
}

/** A letter of a conversation. If the letter is in several folders, there is one record for each copy. */
export interface ThreadCopy extends StoredPreview {
  readonly chainLength: number;
}

/** Search conditions for letters. Empty fields match all letters. */
export interface MailFilter {
  readonly From: string;
  readonly To: string;
  readonly Subject: string;
  readonly containWords: string;
  /** Date range as ISO strings, both ends included. */
  readonly fromDate?: string;
  readonly toDate?: string;
  /** Folder id, or 0 for all folders. */
  readonly folder: number;
  /** Only letters in the list of saved letters, see `getLocalMessages`. */
  readonly localMessage: boolean;
  /** ">" for read letters, "=" for unread ones, " " for both. */
  readonly readStatus: string;
  /** "isSigned", "isEncrypted", "simple" for letters that are neither, or " " for all. */
  readonly mesageStatus: string;
  readonly withAttachment: boolean;
}

export interface FilteredPreviewRequest extends RowsWanted {
  readonly choosedMailAccountId: number;
  readonly filter?: MailFilter;
  /** Searches all parts of the letters for one text; `filter` is ignored then. Folder 0 means all folders. */
  readonly searhParams?: { readonly searchString: string; readonly folderId: number };
  /** Contacts whose names match the search, so that letters with only their addresses are found too. */
  readonly contacts?: readonly { readonly email?: string | null; readonly searchByFullName?: string }[];
  readonly hideReports?: boolean;
  /** Searches the letters of this list instead of all letters of the account. */
  readonly among?: FolderSubtype;
  /** Also searches the list of all mail, which contains letters of all accounts. */
  readonly isAllMail?: boolean;
  readonly orderField?: string;
  readonly orderAscending?: string;
  /** Indexes of the first and the last row, both included. Ignored with `searhParams`, which returns all rows. */
  readonly startIndex?: number;
  readonly stopIndex?: number;
}
