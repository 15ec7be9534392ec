import type { ErrorMsg, ServiceResult } from '../errors';
import type {
  FilteredPreviewRequest,
  PreviewPageRequest,
  RowsWanted,
  ThreadCopy,
  ThreadPreview,
} from '../letterLists';
import type { MailAccountProfile, MailAccountRecord } from '../mailAccount';
import type { SpecialFolderInfo } from '../mailFolder';
import type { MailMessage } from '../mailMessage';
import type {
  DeleteMessagesRequest,
  ListedFolder,
  MailConnectionForm,
  MessageRef,
  MoveBetweenAccountsRequest,
  MoveMessagesRequest,
  SendMessageParams,
  UnfinishedLetter,
  UnfinishedNote,
} from '../mailRequests';
import type {
  ConnectionTestResult,
  ItemCounts,
  LetterPlaceResult,
  MailCounts,
  MailOperationResult,
  MailSyncResult,
  MessageMoveResult,
  MessageSaveResult,
  ServerFoldersResult,
  SmimeCheckResult,
  ThreadsPlaceResult,
} from '../mailResults';
import type { MailingSettings, MailProcessingRule } from '../mailRules';
import type { ListedAttachment, StoredAttachment } from '../messageAttachment';
import type { FlagChange } from '../messageChanges';
import type { StoredPreview } from '../messagePreview';

/*
 * Functions that answer with a `ServiceResult` are never refused: whoever calls them looks at `errorMsgs` and, of an action
 * on several letters, at `suberrors`.
 */

type ListCounts = Pick<PreviewPageRequest, 'accountId' | 'folderId' | 'hideReports'>;

/**
 * Lists of letters, their counters, and one letter's contents. Letters in lists come without their HTML and, drafts excepted,
 * with the beginning of their text alone.
 */
export interface MailListFunctions {
  /** With account and folder the letters of that folder, otherwise all mail; the same for conversations. */
  getMessages(request: PreviewPageRequest): StoredPreview[];
  getMessagesCount(request: ListCounts): ItemCounts;
  getThreads(request: PreviewPageRequest): ThreadPreview[];
  getThreadsCount(request: ListCounts): ItemCounts;
  /** Letters that are kept on this device alone, of every account. */
  getLocalMessages(request: Pick<PreviewPageRequest, 'offset' | 'count'> & RowsWanted): StoredPreview[];
  getLocalMessagesCount(): ItemCounts;
  getLocalThreads(
    request: Pick<PreviewPageRequest, 'offset' | 'count' | 'hideReports'> & RowsWanted,
  ): ThreadPreview[];
  getLocalThreadsCount(): ItemCounts;
  /** Delivery and read reports. */
  getReports(
    request: { readonly accountId: number } & Pick<PreviewPageRequest, 'offset' | 'count'> & RowsWanted,
  ): StoredPreview[];
  getReportsCount(request: { readonly params: { readonly accountId: number } }): ItemCounts;
  getMailCounts(request: { readonly accountId: number; readonly hideReports: boolean }): MailCounts;
  getFilteredPreview(request: FilteredPreviewRequest): StoredPreview[];
  getFilteredPreviewCount(request: FilteredPreviewRequest): number;

  /** The letters of a conversation, the oldest first. */
  getMessageThreadById(threadId: number): StoredPreview[];
  /** With all copies that a letter has in several folders; of each only what an action has to know. */
  getMessagesThreadsById(threadIds: readonly number[]): ThreadCopy[];
  getMessageById(previewId: number): StoredPreview;
  getMessagesByIds(previewIds: readonly number[]): StoredPreview[];
  /** The letter's HTML, or its plain text when it has none. */
  getMessageContentById(previewId: number): string;
  /** With their contents; read again from the letter itself when one has lost its file. */
  getAttachments(previewId: number): StoredAttachment[];
  listAttachments(previewId: number): ListedAttachment[];
  /** The row as it is now; no data when the letter has gone. */
  getUpdatedPreview(letter: {
    readonly previewId: number;
    readonly messageId: string;
    readonly folderId: number;
    readonly accountId: number;
  }): ServiceResult<StoredPreview | undefined>;

  /** Of letters that have gone, those that came again from another folder of their account: another program has moved them. */
  findMovedLetters(
    letters: readonly {
      readonly previewId: number;
      readonly messageId: string;
      readonly accountId: number;
    }[],
  ): { readonly previewId: number; readonly preview: StoredPreview }[];

  getAllMailFolders(accountId: number): ListedFolder[];
  /** Whether the account has letters that are kept on this device alone. */
  containsArchivedMessages(accountId: number): boolean;
  /** Forgets what was decrypted, such as after the certificate that opened it has been removed. */
  clearDecryptedAttachesCache(): void;
}

export interface MailSyncFunctions {
  /** New mail of all accounts, now. */
  syncMail(): ServiceResult<MailSyncResult[]>;
  /** A new account's inbox; its other folders follow, and are told by `autoSyncMail`. */
  mailInitialSync(request: { readonly accountId: number }): ServiceResult<MailSyncResult>;
}

/** What the user does to stored letters. */
export interface LetterFunctions {
  /** `data` is true when no change has failed. */
  processFlagChanges(changes: readonly FlagChange[]): ServiceResult<boolean>;
  /** To another folder of the same account. */
  movingMessagesToFolders(request: MoveMessagesRequest): ServiceResult<MailOperationResult>;
  moveMessagesBetweenAccounts(request: MoveBetweenAccountsRequest): ServiceResult<MessageMoveResult[]>;
  /** For ever. */
  deleteMessage(request: DeleteMessagesRequest): ServiceResult<MailOperationResult>;
  /** Puts letters that are kept on this device alone back on their servers, and the other way round. */
  appendMessagesToServer(letters: readonly MessageRef[]): LetterPlaceResult[];
  removeMessagesFromServer(letters: readonly MessageRef[]): LetterPlaceResult[];
  appendThreadsToServer(threadIds: readonly number[]): ThreadsPlaceResult;
  removeThreadsFromServer(threadIds: readonly number[]): ThreadsPlaceResult;
  /**
   * With `isAsked` the authorities are asked again, whatever they have said; with `isPatient` those are waited for that have not
   * answered the last check in time.
   */
  verifyDecryptSmimeMessage(
    letter: MailMessage & { readonly isAsked?: boolean; readonly isPatient?: boolean },
  ): ServiceResult<SmimeCheckResult>;
  /** As an .eml file. */
  saveMessageToFile(request: {
    readonly msgId: number;
    readonly folderId: number;
    readonly savePath: string;
  }): ServiceResult<MailOperationResult>;
}

export interface SendingFunctions {
  /** A record with `sent` says that the letter has gone out although something failed after it. */
  sendMessage(params: SendMessageParams): SendAnswer;
  isBeingSent(draftId: number): boolean;
  /** For the end of the program: a letter that a server has taken is stored here, however busy this computer is. */
  settleLetters(): void;
  /**
   * For a letter that was being sent when its worker died: whether it had gone out. Then its copy is filed and its draft
   * removed, as after any other. Fails when nobody knows.
   */
  finishSending(message: MailMessage): boolean;
  saveMessageDraft(params: SendMessageParams): ServiceResult<MessageSaveResult>;
  /** The stored letters that a draft of another computer quotes; 0 stands for each that is not here. */
  findQuotedLetters(draftId: number): number[];
  /** What is being written survives the program's sudden end; no server hears of it. */
  noteUnfinishedLetter(note: UnfinishedNote): void;
  forgetUnfinishedLetter(key: string): void;
  getUnfinishedLetters(): UnfinishedLetter[];
}

export interface SendAnswer {
  readonly data?: MailOperationResult;
  readonly errorMsgs?: SendError[];
}

export interface SendError extends ErrorMsg {
  readonly sent?: true;
  readonly obstacle?: SendObstacle;
}

/**
 * What has kept a letter from going out, for whoever has to decide what becomes of it; nothing when it never came to a server.
 * - unreachable: no connection, no login, or nothing is taken from this sender. The next letter of the account would fail in the same way.
 * - later: its server does not take it now.
 * - refused, tooLarge: its server will never take it.
 * - uncertain: its server had it and has not answered. It may have gone out.
 */
export type SendObstacle = 'unreachable' | 'later' | 'refused' | 'tooLarge' | 'uncertain';

export interface MailAccountFunctions {
  getMailConnectionProfiles(): MailAccountProfile[];
  /** Gives the id of a new account. */
  saveMailConnectionProfile(request: {
    readonly connectionParams: MailAccountRecord;
    readonly editMode: boolean;
  }): number;
  /** With `preserveLocal`, letters that are kept on this device alone stay readable. */
  deleteMailAccount(request: { readonly accountId: number; readonly preserveLocal: boolean }): boolean;
  /** Rejects with a `ConnectionError`. */
  connectionMailAccount(connection: MailConnectionForm): ConnectionTestResult;
  createServerSpecialFolders(connection: MailConnectionForm): ServerFoldersResult;
  /** Makes and removes the special folders of a stored account, as the form says. */
  initDeafaultMailFolders(request: {
    readonly accountId: number;
    readonly defaultFolders: Readonly<Record<string, SpecialFolderInfo>>;
    readonly capabilityCreateSpecialUse: boolean;
    readonly editMode: boolean;
  }): boolean;
  /** Whether anything exists at the path; fails when that cannot be found out. */
  getFolderStatus(path: string): boolean;
}

/** Rules for incoming letters, and mailings of files. */
export interface MailRuleFunctions {
  getCountMessagesMatchRule(request: {
    readonly accountId: number;
    readonly rule: MailProcessingRule;
  }): number;
  /** To all stored letters; failures are told by pushes. */
  applyRulesToIncoming(request: {
    readonly accountId: number;
    readonly rules: readonly MailProcessingRule[];
  }): void;
  saveMailProcessingRules(request: {
    readonly accountId: number;
    readonly rules: readonly MailProcessingRule[];
  }): void;
  /** Gives the failure, or nothing once the list is stored. */
  saveMailingSettings(request: {
    readonly accountId: number;
    readonly mailingSettings: readonly MailingSettings[];
  }): ErrorMsg | undefined;
}

export type MailWorkerFunctions = MailListFunctions &
  MailSyncFunctions &
  LetterFunctions &
  SendingFunctions &
  MailAccountFunctions &
  MailRuleFunctions;

export interface MailPushes {
  /** What synchronisations in the background have brought, and sent letters that were filed. */
  autoSyncMail: {
    readonly data: readonly (MailSyncResult | MailOperationResult)[];
    readonly errorMsgs?: ErrorMsg[];
  };
}
