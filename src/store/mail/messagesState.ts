import { FolderSubtype } from '../../constants/mailFlags';
import type { DocumentFileEntry } from '../../types/documents';
import type { MailFilter } from '../../types/letterLists';
import type { MailMessage } from '../../types/mailMessage';
import type { ListedFolder } from '../../types/mailRequests';
import type { ListedAttachment } from '../../types/messageAttachment';
import type { PkiItem } from '../../types/pkiItem';

export const MAIL_ROUTE = '/mail';

/** Counts letters and not conversations, even if the account groups them. */
export interface FolderCounters {
  readonly messageCount: number;
  readonly messageUnread: number;
}

/** A folder of an account. Its counters are undefined until they are loaded. */
export interface MailFolderEntry extends ListedFolder, Partial<FolderCounters> {}

/**
 * Key of a letter list: "folder.12" is a folder, "virtual.0" a virtual folder by its `FolderSubtype`, "filtered" the search
 * results. "chosen" is never on the screen: it keeps the ticked letters and the selected one, because the other lists drop rows
 * out of view.
 */
export type ListKey = `folder.${number}` | `virtual.${FolderSubtype}` | 'filtered' | 'chosen';

export const SAVED = `virtual.${FolderSubtype.localMail}` satisfies ListKey;
export const REPORTS = `virtual.${FolderSubtype.reports}` satisfies ListKey;

export interface LetterList {
  readonly count: number;
  /** By their index in the list. Rows that are not loaded are missing. */
  readonly rows: Readonly<Record<number, MailMessage>>;
  /** The database has changed, so the list is read again as soon as it is shown. */
  readonly isStale?: boolean;
  /** Letters were removed from this list that the database is still moving or deleting. The list is read again after that. */
  readonly isHeld?: boolean;
}

/** Progress of an action on so many letters that it takes several batches. */
interface LongAction {
  readonly name: string;
  readonly done: number;
  readonly total: number;
}

/** A letter being written. */
export interface MessageDraft {
  readonly message: MailMessage;
  readonly sign: boolean;
  readonly encrypt: boolean;
  /** The text comes from an editor of this window, so it contains nothing that the user has not seen. */
  readonly isTextSeen?: boolean;
  /** The draft quotes other letters: it is an answer or a forwarded letter. */
  readonly isResend?: boolean;
  /** The quoted letters as HTML. The addresses of their pictures name the letter: `cid:logo?letter=5`. */
  readonly resendContent?: string;
  /** Hidden text has been removed from `resendContent`. The letter cannot be sent before that. */
  readonly isQuoteSeen?: boolean;
  /** The ids of the stored letters that are quoted. */
  readonly quotedIds?: readonly number[];
}

/** A file with its `path`, or only its `content`, as for pictures in the text and small attachments of another letter. */
export interface AttachedFile extends Partial<Omit<DocumentFileEntry, 'name' | 'content' | 'contentId'>> {
  readonly name: string;
  /** Base64. */
  readonly content?: string | null;
  /** The Content-ID of a picture that is shown in the text; other files have none. */
  readonly contentId?: string | null;
}

/** The mail signature at the end of a letter: a copy that the user may change for this letter alone. */
export interface ChosenSign {
  readonly id: string;
  readonly html: string;
  readonly beforeText: boolean;
  readonly isTextSeen?: boolean;
}

type ByDraft<T> = Record<string, T>;

export interface MessagesState {
  /** By account id. */
  folders: Readonly<Record<number, readonly MailFolderEntry[]>>;
  virtualFolders: Readonly<Partial<Record<FolderSubtype, FolderCounters>>>;
  /** 0 for the virtual folder of `selectedFolderSubtype`. */
  selectedFolderId: number;
  selectedFolderSubtype: FolderSubtype;
  lists: Readonly<Partial<Record<ListKey, LetterList>>>;
  needToRefreshFolders: boolean;
  /** Number of moves and deletions that the database has not finished yet. */
  removalsUnderWay: number;
  /**
   * Target folder of each letter that is being moved, by its id; 0 if it is being deleted. Cleared when all removals have
   * ended.
   */
  leavingTo: Readonly<Record<number, number>>;
  longAction?: LongAction;

  filter: MailFilter;
  /** The list shows what the filter has found. */
  isFilterActive: boolean;
  /** The filter searches only this virtual folder, because the user has clicked its counter of unread letters. */
  filteredAmong?: FolderSubtype;

  /** In the order in which they were ticked. */
  checkedMessagesIds: readonly number[];
  /** 0 when there is none. */
  selectedMessageId: number;

  showFoldersPanel: boolean;
  /** Asks whether letters may be deleted for ever in an account that has no trash. */
  showDeletionConsentDialog: boolean;
  manualSyncInProgress: boolean;

  /** Opened letters by the key of their tab; the key 0 is the panel beside the list. Several letters are a conversation. */
  messagesToView: Readonly<Record<string, readonly MailMessage[]>>;
  /** New ids of opened letters that another program has moved, by the key of their tab. */
  movedLetters: Readonly<Record<string, number>>;
  /** Ids of letters whose read receipt has been or is being sent. Their rows may still ask for one. */
  confirmedIds: readonly number[];
  /** By the letter's id. */
  attachFiles: Readonly<Record<number, readonly ListedAttachment[]>>;

  /** Letters being written, by the key of their tab, which never changes. The fields below use the same keys. */
  readonly messageDrafts: ByDraft<MessageDraft>;
  readonly attachedFiles: ByDraft<readonly AttachedFile[]>;
  /** Counts files that are still being read before they are attached. Files that were chosen or dropped together count as one. */
  readonly filesToCome: ByDraft<number>;
  /** Files of letters whose tabs are closed, while they are still being stored or sent. Their temporary copies must stay. */
  readonly heldFiles: ByDraft<readonly AttachedFile[]>;
  /** Not used, because `resolveRecipientCertificates` finds the certificates when they are needed. */
  readonly recipientsCerts: ByDraft<Readonly<Record<string, readonly PkiItem[]>>>;
  /** Mail signatures that the user has chosen for single letters; all others end with the default one of their account. */
  readonly choosedSign: ByDraft<ChosenSign>;
}

export const emptyMailFilter = (): MailFilter => ({
  From: '',
  To: '',
  Subject: '',
  containWords: '',
  fromDate: undefined,
  toDate: undefined,
  folder: 0,
  localMessage: false,
  readStatus: ' ',
  mesageStatus: ' ',
  withAttachment: false,
});

export const isFilterEmpty = (filter: MailFilter): boolean =>
  Object.entries(emptyMailFilter()).every(([key, value]) => filter[key as keyof MailFilter] === value);

export const initialMessagesState = (): MessagesState => ({
  folders: {},
  virtualFolders: {},
  selectedFolderId: 0,
  selectedFolderSubtype: FolderSubtype.allMail,
  lists: {},
  needToRefreshFolders: true,
  removalsUnderWay: 0,
  leavingTo: {},
  filter: emptyMailFilter(),
  isFilterActive: false,
  checkedMessagesIds: [],
  selectedMessageId: 0,
  showFoldersPanel: false,
  showDeletionConsentDialog: false,
  manualSyncInProgress: false,
  messagesToView: {},
  movedLetters: {},
  confirmedIds: [],
  attachFiles: {},
  messageDrafts: {},
  attachedFiles: {},
  filesToCome: {},
  heldFiles: {},
  recipientsCerts: {},
  choosedSign: {},
});

export const folderKey = (folderId: number, subtype: FolderSubtype): ListKey =>
  folderId ? `folder.${folderId}` : `virtual.${subtype}`;

/** Which list is on the screen. */
export const shownListKey = (state: MessagesState): ListKey =>
  state.isFilterActive ? 'filtered' : folderKey(state.selectedFolderId, state.selectedFolderSubtype);
