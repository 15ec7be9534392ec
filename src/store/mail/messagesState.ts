import { FolderSubtype } from '../../constants/mailFlags';
import type { DocumentFileEntry } from '../../types/documents';
import type { MailFilter } from '../../types/letterLists';
import type { MailMessage } from '../../types/mailMessage';
import type { ListedFolder } from '../../types/mailRequests';
import type { ListedAttachment } from '../../types/messageAttachment';
import type { PkiItem } from '../../types/pkiItem';

export const MAIL_ROUTE = '/mail';

/** Letters, also where an account groups them into conversations. */
export interface FolderCounters {
  readonly messageCount: number;
  readonly messageUnread: number;
}

/** A folder of an account; the counters come a little later than the folder. */
export interface MailFolderEntry extends ListedFolder, Partial<FolderCounters> {}

/**
 * What a list of letters can show: "folder.12" a folder, "virtual.0" one that no server folder stands behind (the number is
 * its `FolderSubtype`), "filtered" what the filter or the search has found. "chosen" is never on the screen: there the ticked
 * letters and the selected one are kept, since the others forget what is out of view.
 */
export type ListKey = `folder.${number}` | `virtual.${FolderSubtype}` | 'filtered' | 'chosen';

export const SAVED = `virtual.${FolderSubtype.localMail}` satisfies ListKey;
export const REPORTS = `virtual.${FolderSubtype.reports}` satisfies ListKey;

export interface LetterList {
  readonly count: number;
  /** By place. Those that were never in view are missing. */
  readonly rows: Readonly<Record<number, MailMessage>>;
  /** The store holds something else by now: the list is read again while it is shown, or as soon as it is. */
  readonly isStale?: boolean;
  /** Letters are just leaving it, which the store still has there: it is read again when they have gone. */
  readonly isHeld?: boolean;
}

/** What is done to thousands of letters, and how far it has come. */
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
  /** The text is as an editor of this window has handed it over: the user has seen all of it. */
  readonly isTextSeen?: boolean;
  /** It quotes another letter. */
  readonly isResend?: boolean;
  /** The quoted letter, as HTML. Its pictures say which letter they are from. */
  readonly resendContent?: string;
  /** The quotation is what the user sees of it: before that the letter does not go out. */
  readonly isQuoteSeen?: boolean;
  /** The ids of the stored letters that are quoted. */
  readonly quotedIds?: readonly number[];
}

/** A file of this computer by its path, or an attachment of another letter with its content. */
export interface AttachedFile extends Partial<Omit<DocumentFileEntry, 'name' | 'content' | 'contentId'>> {
  readonly name: string;
  /** Base64. */
  readonly content?: string | null;
  /** Of a picture that the text shows. */
  readonly contentId?: string | null;
}

/** The signature that ends a letter: a copy, which the user may change for this one. */
export interface ChosenSign {
  readonly id: string;
  readonly html: string;
  readonly beforeText: boolean;
  readonly isTextSeen?: boolean;
}

type ByDraft<T> = Record<string, T>;

export interface MessagesState {
  /** By account. */
  folders: Readonly<Record<number, readonly MailFolderEntry[]>>;
  virtualFolders: Readonly<Partial<Record<FolderSubtype, FolderCounters>>>;
  /** 0 for the virtual folder of `selectedFolderSubtype`. */
  selectedFolderId: number;
  selectedFolderSubtype: FolderSubtype;
  lists: Readonly<Partial<Record<ListKey, LetterList>>>;
  needToRefreshFolders: boolean;
  /** Moves and deletions that the store has not finished yet. */
  removalsUnderWay: number;
  /** The folder that each letter concerned goes to, or 0; also of removals that have ended, until all have. */
  leavingTo: Readonly<Record<number, number>>;
  longAction?: LongAction;

  filter: MailFilter;
  /** The list shows what the filter has found. */
  isFilterActive: boolean;
  /** Letters are looked for in this list alone: its counter of unread letters was clicked. */
  filteredAmong?: FolderSubtype;

  /** In the order in which they were ticked. */
  checkedMessagesIds: readonly number[];
  /** 0 when there is none. */
  selectedMessageId: number;

  showFoldersPanel: boolean;
  /** Asks whether letters may be deleted for ever in an account that has no trash. */
  showDeletionConsentDialog: boolean;
  manualSyncInProgress: boolean;

  /** Opened letters: 0 in the panel beside the list, or the key of their tab. More than one is a conversation. */
  messagesToView: Readonly<Record<string, readonly MailMessage[]>>;
  /** Of opened letters that were moved by another program: what they are now, by the key of their tab. */
  movedLetters: Readonly<Record<string, number>>;
  /** Letters whose senders were told, or are being told, that they were read: rows from before that still ask for it. */
  confirmedIds: readonly number[];
  /** By the letter's id. */
  attachFiles: Readonly<Record<number, readonly ListedAttachment[]>>;

  /** All that belongs to a letter being written stands under the key of its tab, which never changes. */
  readonly messageDrafts: ByDraft<MessageDraft>;
  readonly attachedFiles: ByDraft<readonly AttachedFile[]>;
  /** How many times files were dropped or chosen that are not read yet. */
  readonly filesToCome: ByDraft<number>;
  /** Of letters whose tabs are closed, while they are still being stored or sent. */
  readonly heldFiles: ByDraft<readonly AttachedFile[]>;
  /** Of each recipient's address, whom the letter is encrypted for. */
  readonly recipientsCerts: ByDraft<Readonly<Record<string, readonly PkiItem[]>>>;
  /** Of letters that do not end as all of their account. */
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
