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
  UnfinishedLetterUpdate,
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
 * Functions that return a `ServiceResult` reject only if the worker crashes. Callers must check `errorMsgs` and, after an action
 * on several letters, also `suberrors`.
 */

type ListCounts = Pick<PreviewPageRequest, 'accountId' | 'folderId' | 'hideReports'>;

/**
 * Lists of letters, their counters, and the contents of single letters. In lists, letters have no HTML and only the beginning of
 * their text.
 */
export interface MailListFunctions {
  /**
   * With `accountId` and `folderId`, returns the letters of that folder, otherwise all mail. `getThreads` does the same for
   * conversations.
   */
  getMessages(request: PreviewPageRequest): StoredPreview[];
  getMessagesCount(request: ListCounts): ItemCounts;
  getThreads(request: PreviewPageRequest): ThreadPreview[];
  getThreadsCount(request: ListCounts): ItemCounts;
  /**
   * Returns the saved letters of all accounts: those stored only on this computer. Leaves out sent letters and drafts of accounts
   * that still exist, and letters in the trash or in spam.
   */
  getLocalMessages(request: Pick<PreviewPageRequest, 'offset' | 'count'> & RowsWanted): StoredPreview[];
  getLocalMessagesCount(): ItemCounts;
  getLocalThreads(
    request: Pick<PreviewPageRequest, 'offset' | 'count' | 'hideReports'> & RowsWanted,
  ): ThreadPreview[];
  getLocalThreadsCount(): ItemCounts;
  /** Returns the delivery notifications and read receipts that an account has received. */
  getReports(
    request: { readonly accountId: number } & Pick<PreviewPageRequest, 'offset' | 'count'> & RowsWanted,
  ): StoredPreview[];
  getReportsCount(request: { readonly params: { readonly accountId: number } }): ItemCounts;
  getMailCounts(request: { readonly accountId: number; readonly hideReports: boolean }): MailCounts;
  getFilteredPreview(request: FilteredPreviewRequest): StoredPreview[];
  getFilteredPreviewCount(request: FilteredPreviewRequest): number;

  /** Returns the letters of a conversation, oldest first. */
  getMessageThreadById(threadId: number): StoredPreview[];
  /**
   * Returns the letters of conversations, including copies in other folders, but only the columns that actions such as moving or
   * deleting need.
   */
  getMessagesThreadsById(threadIds: readonly number[]): ThreadCopy[];
  getMessageById(previewId: number): StoredPreview;
  getMessagesByIds(previewIds: readonly number[]): StoredPreview[];
  /** Returns the HTML of a letter, or its plain text if it has no HTML. */
  getMessageContentById(previewId: number): string;
  /** Returns attachments with their content. If a stored file is missing, it is restored from the letter. */
  getAttachments(previewId: number): StoredAttachment[];
  listAttachments(previewId: number): ListedAttachment[];
  /**
   * Returns the current data of a letter. If no letter has the id `previewId`, searches the folder for the Message-ID. `data` is
   * undefined if the letter is deleted.
   */
  getUpdatedPreview(letter: {
    readonly previewId: number;
    readonly messageId: string;
    readonly folderId: number;
    readonly accountId: number;
  }): ServiceResult<StoredPreview | undefined>;

  /**
   * Finds letters that another program has moved: they are deleted here, but were received again from another folder of their
   * account.
   */
  findMovedLetters(
    letters: readonly {
      readonly previewId: number;
      readonly messageId: string;
      readonly accountId: number;
    }[],
  ): { readonly previewId: number; readonly preview: StoredPreview }[];

  getAllMailFolders(accountId: number): ListedFolder[];
  /** Whether the account has letters that are stored only on this computer. */
  containsArchivedMessages(accountId: number): boolean;
  /** Deletes decrypted attachments from the cache, for example after the certificate for them was removed. */
  clearDecryptedAttachesCache(): void;
}

export interface MailSyncFunctions {
  /** Downloads new mail for all accounts. */
  syncMail(): ServiceResult<MailSyncResult[]>;
  /**
   * Downloads the newest letters in the inbox of a new account. Older letters and other folders follow in the background, and are
   * reported by `autoSyncMail`.
   */
  mailInitialSync(request: { readonly accountId: number }): ServiceResult<MailSyncResult>;
}

/** Actions of the user on stored letters. */
export interface LetterFunctions {
  /** Changes flags of letters, such as "read", here and on the mail servers. `data` is true if all changes succeeded. */
  processFlagChanges(changes: readonly FlagChange[]): ServiceResult<boolean>;
  /** Moves letters to another folder of the same account. */
  movingMessagesToFolders(request: MoveMessagesRequest): ServiceResult<MailOperationResult>;
  moveMessagesBetweenAccounts(request: MoveBetweenAccountsRequest): ServiceResult<MessageMoveResult[]>;
  /** Deletes letters for good, instead of moving them to the trash. */
  deleteMessage(request: DeleteMessagesRequest): ServiceResult<MailOperationResult>;
  /**
   * Uploads letters that are stored only on this computer to their mail servers. `removeMessagesFromServer` does the reverse: it
   * deletes letters on the server, and keeps them on this computer.
   */
  appendMessagesToServer(letters: readonly MessageRef[]): LetterPlaceResult[];
  removeMessagesFromServer(letters: readonly MessageRef[]): LetterPlaceResult[];
  appendThreadsToServer(threadIds: readonly number[]): ThreadsPlaceResult;
  removeThreadsFromServer(threadIds: readonly number[]): ThreadsPlaceResult;
  /**
   * Verifies a letter again, and decrypts it if possible. With `isAsked`, requests revocation data even if it is cached. With
   * `isPatient`, waits for CAs that did not answer the last check in time.
   */
  verifyDecryptSmimeMessage(
    letter: MailMessage & { readonly isAsked?: boolean; readonly isPatient?: boolean },
  ): ServiceResult<SmimeCheckResult>;
  /** Saves a letter as an .eml file. */
  saveMessageToFile(request: {
    readonly msgId: number;
    readonly folderId: number;
    readonly savePath: string;
  }): ServiceResult<MailOperationResult>;
}

export interface SendingFunctions {
  /** An error with `sent` means that the letter was sent, but something failed afterwards. */
  sendMessage(params: SendMessageParams): SendAnswer;
  isBeingSent(draftId: number): boolean;
  /** Called when the program quits. Resolves when the copies of sent letters are stored on this computer. */
  settleLetters(): void;
  /**
   * Called if the worker crashed while sending a letter. Returns whether the letter was sent, and in that case stores its copy
   * and deletes the draft. Rejects if this is unknown.
   */
  completeInterruptedSend(message: MailMessage): boolean;
  saveMessageDraft(params: SendMessageParams): ServiceResult<MessageSaveResult>;
  /** Returns the ids of the letters that a draft from another computer quotes; 0 for each letter that is not stored here. */
  findQuotedLetters(draftId: number): number[];
  /** Stores a letter that is being written, on this computer only, so that it can be recovered after a crash. */
  noteUnfinishedLetter(note: UnfinishedLetterUpdate): void;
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
 * Why a letter was not sent; undefined if the failure occurred before a mail server was involved.
 * - unreachable: no connection, a failed login, or the server accepts nothing from this sender. The next letter of the account
 *   would fail too.
 * - later: the server does not accept the letter now, but may do so later.
 * - refused, tooLarge: the server will never accept the letter.
 * - uncertain: the server received the letter, but did not confirm it. It may have been sent.
 */
export type SendObstacle = 'unreachable' | 'later' | 'refused' | 'tooLarge' | 'uncertain';

export interface MailAccountFunctions {
  getMailConnectionProfiles(): MailAccountProfile[];
  /** Returns the id of a new account or, with `editMode`, the number of changed rows. */
  saveMailConnectionProfile(request: {
    readonly connectionParams: MailAccountRecord;
    readonly editMode: boolean;
  }): number;
  /** With `preserveLocal`, letters that are stored only on this computer are kept. */
  deleteMailAccount(request: { readonly accountId: number; readonly preserveLocal: boolean }): boolean;
  /** Tests the connection settings. Rejects with a `ConnectionError`. */
  connectionMailAccount(connection: MailConnectionForm): ConnectionTestResult;
  createServerSpecialFolders(connection: MailConnectionForm): ServerFoldersResult;
  /**
   * Creates the folders of a stored account that `defaultFolders` requires. With `editMode`, also deletes local folders that are
   * empty and no longer required.
   */
  initDeafaultMailFolders(request: {
    readonly accountId: number;
    readonly defaultFolders: Readonly<Record<string, SpecialFolderInfo>>;
    readonly capabilityCreateSpecialUse: boolean;
    readonly editMode: boolean;
  }): boolean;
  /** Whether the path exists. False for a relative path. Rejects if this cannot be determined. */
  getFolderStatus(path: string): boolean;
}

/** Rules for incoming letters, and mailings of files. */
export interface MailRuleFunctions {
  getCountMessagesMatchRule(request: {
    readonly accountId: number;
    readonly rule: MailProcessingRule;
  }): number;
  /** Applies rules to all stored incoming letters. Failures are reported by `ruleErrors` and `routeErrors`. */
  applyRulesToIncoming(request: {
    readonly accountId: number;
    readonly rules: readonly MailProcessingRule[];
  }): void;
  saveMailProcessingRules(request: {
    readonly accountId: number;
    readonly rules: readonly MailProcessingRule[];
  }): void;
  /** Returns the error, or undefined if the list was saved. */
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
  /** Results of background work on letters: syncs, rules, mailings, and uploads of drafts and sent letters. */
  autoSyncMail: {
    readonly data: readonly (MailSyncResult | MailOperationResult)[];
    readonly errorMsgs?: ErrorMsg[];
  };
}
