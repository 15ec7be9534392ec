import type { FolderSubtype } from '../constants/mailFlags';
import type { StoredPreview } from './messagePreview';

/** What is wanted of the rows of a list. */
export interface RowsWanted {
  /** Of the whole list only the rows of these letters. */
  readonly ids?: readonly number[];
  /** Of a whole list of conversations only the rows of these, whichever letter is the last of each by now. */
  readonly threadIds?: readonly number[];
  /** Only what an action has to know of each letter: tens of thousands come at once then. */
  readonly isBrief?: boolean;
}

/** Which rows of a list are wanted, in what order. */
export interface PreviewPageRequest extends RowsWanted {
  /** Place of the first row, from 0. Without it, or with a count of 0, the whole list comes. */
  readonly offset?: number;
  readonly count?: number;
  /** With both ids one folder is listed, otherwise all mail. */
  readonly accountId?: number;
  readonly folderId?: number;
  /** "subjectDataKey", "contactNameDataKey", or any other for the date. */
  readonly orderField?: string;
  /** "ASC" or "DESC"; the latter when absent. */
  readonly orderAscending?: string;
  readonly hideReports?: boolean;
}

/** A conversation as a list shows it: its last letter with the conversation's own date, subject and length. */
export interface ThreadPreview extends Omit<StoredPreview, 'htmlBody' | 'popUID' | 'isReport'> {
  readonly firstMessageId: string | null;
  readonly chainLength: number | null;
  /** So many of its letters are unread. */
  readonly chainUnread: number | null;
}

/** A letter of a conversation, or one of its copies. */
export interface ThreadCopy extends StoredPreview {
  readonly chainLength: number;
}

/** What the user filters letters by; empty fields ask nothing. */
export interface MailFilter {
  readonly From: string;
  readonly To: string;
  readonly Subject: string;
  readonly containWords: string;
  /** ISO text; both ends belong to the range. */
  readonly fromDate?: string;
  readonly toDate?: string;
  /** 0 for any folder. */
  readonly folder: number;
  /** Letters that are kept only here, of every account. */
  readonly localMessage: boolean;
  /** ">" for read letters, "=" for unread ones. */
  readonly readStatus: string;
  /** "simple" for neither signed nor encrypted, "isSigned" or "isEncrypted". */
  readonly mesageStatus: string;
  readonly withAttachment: boolean;
}

export interface FilteredPreviewRequest extends RowsWanted {
  readonly choosedMailAccountId: number;
  readonly filter?: MailFilter;
  /** A search for one text anywhere in a letter, in place of the filter; folder 0 is every folder. */
  readonly searhParams?: { readonly searchString: string; readonly folderId: number };
  /** Known people: a name also finds letters that hold only the address. */
  readonly contacts?: readonly { readonly email?: string | null; readonly searchByFullName?: string }[];
  readonly hideReports?: boolean;
  /** Only letters that this list shows, in place of all that the account has. */
  readonly among?: FolderSubtype;
  /** Besides all that the account has, what stands in the list of all mail. */
  readonly isAllMail?: boolean;
  readonly orderField?: string;
  readonly orderAscending?: string;
  /** Places of the first and the last row wanted, both included. */
  readonly startIndex?: number;
  readonly stopIndex?: number;
}
