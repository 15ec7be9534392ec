import type { ErrorMsg } from './errors';
import type { LetterSigner } from './mailMessage';
import type { SpecialFolderInfo } from './mailFolder';

/** What has become of the letters of a folder. The window only reads which folder it is. */
export interface FolderChanges {
  readonly folderId: number;
  /** Numbers on the server, or ids of POP3 letters, or of stored ones. */
  readonly recieved: readonly (number | string)[];
  readonly changed: readonly (number | string)[];
  readonly removed: readonly (number | string)[];
}

/** What has become of an account: its folders that have to be shown anew. */
export interface ProfileChanges {
  readonly accountId: number;
  readonly folderChanges: readonly FolderChanges[];
  /** Only of an account that could not be reached: how often in a row. */
  readonly connErrorsCount?: number;
}

/** What came of an action on letters: those that failed stand in `suberrors`, the others are done. */
export interface MailOperationResult {
  readonly status: boolean;
  readonly suberrors: readonly ErrorMsg[];
  readonly profileChanges?: ProfileChanges;
}

/** Who has written about what. */
export interface RecievedInfo {
  readonly from: string;
  readonly subject: string;
}

/** What a synchronisation has brought to an account. */
export interface MailSyncResult extends MailOperationResult {
  readonly messagesRecieved: number;
  readonly messagesChanged: number;
  readonly messagesRemoved: number;
  readonly recievedInfo?: readonly RecievedInfo[];
  /** Folders have come or gone. */
  readonly needToRefreshFolders?: boolean;
}

/** What came of one letter that was kept here alone or put back on its server. */
export interface LetterPlaceResult {
  readonly status: boolean;
  /** 0 when there was nothing to do. */
  readonly messagesChanged?: number;
  readonly suberrors: readonly ErrorMsg[];
  readonly folderChanges?: FolderChanges;
}

/** The same for whole conversations. */
export type ThreadsPlaceResult = MailOperationResult & { readonly messagesChanged: number };

/** What came of one letter that was moved to another account. */
export interface MessageMoveResult extends MailOperationResult {
  /** The stored letter's id as text. */
  readonly messageId: string;
}

/** What came of saving a draft or a sent letter. */
export interface MessageSaveResult extends MailOperationResult {
  readonly messageId?: string;
  /** Id of the stored row. */
  readonly msgId?: number;
}

/** How many entries a list has. */
export interface ItemCounts {
  readonly total: number;
  readonly unread: number;
}

/** The counters of the mail screen, all of one moment. */
export interface MailCounts {
  /** Of one account, by folder. */
  readonly folders: Readonly<Record<number, ItemCounts>>;
  readonly allMail: ItemCounts;
  readonly saved: ItemCounts;
  readonly reports: ItemCounts;
}

/** What is known of a letter once its signature was checked and its envelope opened again. */
export interface SmimeCheckResult {
  readonly operationStatus: true;
  readonly isSigned: boolean;
  readonly verifyResult: boolean;
  /** ISO text. */
  readonly verifyTime: string;
  /** ISO text; absent when the signature tells none. */
  readonly signingTime?: string;
  readonly signCertSaveStatus: boolean;
  /** The certificates of all signers can be trusted. */
  readonly signCertStatus: boolean;
  readonly signer?: LetterSigner;
  /** An authority has not answered yet: the signer's certificate may turn out to be revoked. */
  readonly isPreliminary?: boolean;
  readonly isEncrypted: boolean;
  readonly decryptResult: boolean;
  readonly containFiles: number;
  /** The letter's text, or that it is encrypted: both only where the window shows another one. */
  readonly content?: string;
  readonly contentHtml?: string;
}

/** What a mail server has said to the settings of an account. */
export interface ConnectionTestResult {
  readonly status: boolean;
  /** By the names of `mailDefaultFolders`; `enabled` are those that the server has. */
  readonly defaultFolders: Readonly<Record<string, Omit<SpecialFolderInfo, 'location'>>>;
  readonly capabilityCreateSpecialUse: boolean;
}

export interface ConnectionError extends ErrorMsg {
  /** 2, 5 and 6: something is wrong with the login; any other: with the connection. */
  readonly statusError: number;
}

/** What came of the folders that a server was asked for: `status` is true when it has them all. */
export interface ServerFoldersResult extends ConnectionTestResult {
  readonly defaultFolders: Readonly<Record<string, SpecialFolderInfo>>;
}
