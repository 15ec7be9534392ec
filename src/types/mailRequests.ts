import type { FileFacts } from './fileInfo';
import type { MailAccountRecord } from './mailAccount';
import type { FolderKinds, MailFolder } from './mailFolder';
import type { MailMessage } from './mailMessage';
import type { PkiItem } from './pkiItem';

/**
 * Identifies a stored letter. Only `id` is reliable: the other values may be outdated, because letters can move to other folders.
 */
export interface MessageRef {
  readonly id: number;
  readonly folderId: number;
  readonly accountId: number;
  /** The letter's Message-ID. */
  readonly messageId: string | null;
  readonly threadId?: number;
}

export interface MoveMessagesRequest {
  readonly accountId: number;
  readonly messagesToMove: readonly MessageRef[];
  readonly targetFolderId: number;
  /**
   * Folder in which the user sees the letters. Some mail servers show each label of a letter as a folder: then only the label of
   * this folder is replaced, unless the letters are moved to the trash.
   */
  readonly shownFolderId?: number;
  /**
   * The folder of the letters is about to be deleted. Instead of being moved to `targetFolderId`, the letters are kept on this
   * computer without a folder.
   */
  readonly isFolderNotExist?: boolean;
}

export interface MoveBetweenAccountsRequest {
  readonly previewIds: readonly number[];
  readonly targetAccountId: number;
  readonly targetFolderId: number;
  readonly sourceAccountId: number;
  readonly sourceFolderId: number;
}

export interface DeleteMessagesRequest {
  readonly accountId: number;
  /** Folder in which the user deletes the letters. The result reports this folder as changed. */
  readonly folderId: number;
  readonly messagesToRemove: readonly MessageRef[];
}

/** An attachment of an outgoing letter: `content` in Base64 or, if that is empty, the file at `path`. */
export interface MessageAttachmentInput {
  readonly name: string;
  readonly content?: string;
  readonly path?: string;
  /** State of the file when it was attached. If the file has changed since, the letter is not sent. */
  readonly attached?: FileFacts;
  /** Set for an image in the text of the letter, which refers to it as "cid:" and this id. */
  readonly contentId?: string;
}

export interface HiddenRecipient {
  /** The recipient's entry in `Bcc`. */
  readonly recipient: string;
  readonly certificates: readonly PkiItem[];
}

/** Recovery data of a letter that was being written when the program crashed. */
export interface UnfinishedLetter {
  /** Key of the letter's tab. */
  readonly key: string;
  readonly letter: string;
  /** Attachments and quoted text as JSON, as they were when all of them were last stored; empty if they never were. */
  readonly enclosed: string;
}

/** Update of the recovery data: the letter, one part of `enclosed`, or both. Everything else stays as stored before. */
export interface UnfinishedLetterUpdate {
  readonly key: string;
  readonly letter?: string;
  readonly enclosed?: { readonly part: number; readonly text: string; readonly isLast: boolean };
}

/** A letter to send or to save as a draft. */
export interface SendMessageParams {
  /** Key of the letter's tab. If a web service has requested the letter, this is the key of its command. */
  readonly key?: string;
  readonly message: MailMessage;
  readonly attaches?: readonly MessageAttachmentInput[];
  readonly sign: boolean;
  /**
   * Hash of the signing certificate that the user sees in the window. The letter is not sent if the stored account has another
   * one, for example because the user's new choice is not stored yet.
   */
  readonly signer?: string;
  readonly encrypted: boolean;
  /** Certificates to encrypt the letter for. */
  readonly recipients?: readonly PkiItem[];
  /**
   * Recipients from `Bcc` that get a separate encrypted copy, because an encrypted letter names the certificates of all its
   * recipients.
   */
  readonly hiddenRecipients?: readonly HiddenRecipient[];
  readonly isDraft: boolean;
  /** Drafts only: ids of the quoted letters. Their text is added when the draft is sent. */
  readonly quotedIds?: readonly number[];
  /** Drafts only: the draft is about to be sent, so it is stored on this computer without waiting for the mail server. */
  readonly isBeingSent?: boolean;
}

/** A mail folder with its `flags` as booleans. */
export interface ListedFolder extends MailFolder {
  readonly parsedFlags: FolderKinds;
}

/** The settings of a new account that are needed to test its incoming server and to create folders there. */
export type MailConnectionForm = Pick<
  MailAccountRecord['mailAccountConnectionParams'],
  'mail' | 'login' | 'password' | 'incoming' | 'mailFolders'
>;
