import type { ErrorMsg } from './errors';
import type { LetterSigner } from './mailMessage';
import type { SpecialFolderInfo } from './mailFolder';

/** Letters of a folder that were added, changed or deleted. */
export interface FolderChanges {
  readonly folderId: number;
  /**
   * IMAP UIDs or POP3 ids for changes found on the mail server, database ids for changes made by this program. If this program
   * has moved letters, `recieved` contains their new UIDs.
   */
  readonly recieved: readonly (number | string)[];
  readonly changed: readonly (number | string)[];
  readonly removed: readonly (number | string)[];
}

/** Changes in the folders of an account, so that the window reloads them. */
export interface ProfileChanges {
  readonly accountId: number;
  readonly folderChanges: readonly FolderChanges[];
  /** Number of consecutive failed connections; undefined if the account was reached. */
  readonly connErrorsCount?: number;
}

/** Result of an action on letters. `suberrors` tells why some letters failed; all others were processed. */
export interface MailOperationResult {
  readonly status: boolean;
  readonly suberrors: readonly ErrorMsg[];
  readonly profileChanges?: ProfileChanges;
}

/** Sender and subject of a new letter, for the desktop notification. */
export interface NewLetterInfo {
  readonly from: string;
  readonly subject: string;
}

/** Result of the sync of one account. */
export interface MailSyncResult extends MailOperationResult {
  readonly messagesRecieved: number;
  readonly messagesChanged: number;
  readonly messagesRemoved: number;
  readonly recievedInfo?: readonly NewLetterInfo[];
  /** Folders were added, renamed or deleted, or their purpose or their ability to hold letters has changed. */
  readonly needToRefreshFolders?: boolean;
}

/** Result of moving one letter from the mail server to this computer, or back. */
export interface LetterPlaceResult {
  readonly status: boolean;
  /** 0 if the letter was already there, or could not be moved. */
  readonly messagesChanged?: number;
  readonly suberrors: readonly ErrorMsg[];
  readonly folderChanges?: FolderChanges;
}

/** Result of moving whole conversations from the mail server to this computer, or back. */
export type ThreadsPlaceResult = MailOperationResult & { readonly messagesChanged: number };

/** Result of moving one letter to another account. */
export interface MessageMoveResult extends MailOperationResult {
  /** Database id of the letter as text, not its Message-ID. */
  readonly messageId: string;
}

/** Result of saving a draft. */
export interface MessageSaveResult extends MailOperationResult {
  readonly messageId?: string;
  /** Id of the database row. */
  readonly msgId?: number;
}

/** Number of letters or conversations in a list. */
export interface ItemCounts {
  readonly total: number;
  readonly unread: number;
}

export interface MailCounts {
  /** By folder id, for one account. */
  readonly folders: Readonly<Record<number, ItemCounts>>;
  readonly allMail: ItemCounts;
  readonly saved: ItemCounts;
  readonly reports: ItemCounts;
}

/** Result of verifying and decrypting a letter again. */
export interface SmimeCheckResult {
  readonly operationStatus: true;
  readonly isSigned: boolean;
  readonly verifyResult: boolean;
  /** ISO string; empty if the letter is not signed. */
  readonly verifyTime: string;
  /** ISO string; undefined if the signature has no signing time. */
  readonly signingTime?: string;
  readonly signCertSaveStatus: boolean;
  /** True if the certificates of all signers are trusted. */
  readonly signCertStatus: boolean;
  readonly signer?: LetterSigner;
  /** A CA has not answered yet, so the signer's certificate may still turn out to be revoked. */
  readonly isPreliminary?: boolean;
  readonly isEncrypted: boolean;
  readonly decryptResult: boolean;
  readonly containFiles: number;
  /**
   * Text of the letter, or a notice that it is encrypted. `content` and `contentHtml` are undefined for an unencrypted letter
   * whose text the window already shows.
   */
  readonly content?: string;
  readonly contentHtml?: string;
}

/** Result of testing the connection settings of an account. */
export interface ConnectionTestResult {
  readonly status: boolean;
  /** Folders with a special purpose, by name. `enabled` is true for those that the server already has. */
  readonly defaultFolders: Readonly<Record<string, Omit<SpecialFolderInfo, 'location'>>>;
  readonly capabilityCreateSpecialUse: boolean;
}

export interface ConnectionError extends ErrorMsg {
  /** 2 (no TLS), 5 (wrong login) and 6 (IMAP switched off) are login failures, all others connection failures. */
  readonly statusError: number;
}

/** Result of creating folders on the mail server. `status` is true if all requested folders exist now. */
export interface ServerFoldersResult extends ConnectionTestResult {
  readonly defaultFolders: Readonly<Record<string, SpecialFolderInfo>>;
}
