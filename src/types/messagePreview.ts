/** The flags of a letter as fields of their own, 0 or 1; the store adds them to every letter it hands out. */
export interface ParsedFlags {
  isViewed: number;
  isAnswered: number;
  isFlagged: number;
  isDeleted: number;
  isDraft: number;
  isMDNSent: number;
  isForwarded: number;
  isSubmitPending: number;
  isSubmitted: number;
}

/** One stored letter: a row of the table `Preview`. Switches are 0 or 1, dates ISO texts in UTC. */
export interface PreviewRow {
  id: number;
  /** The server's number of the letter within its folder; 0 or null when the letter has none there. */
  UID: number | null;
  /** The POP3 server's own id of the letter; unique within one mailbox only. */
  popUID: string | null;
  folderId: number;
  accountId: number | null;
  date: string | null;
  sender: string | null;
  subject: string | null;
  from: string | null;
  /** Address lists are joined with ", ". */
  replyTo: string | null;
  to: string | null;
  cc: string | null;
  bcc: string | null;
  messageId: string | null;
  inReplyTo: string | null;
  plainText: string | null;
  htmlBody: string | null;
  tag: number | null;
  /** Sum of `MessageFlag` bits. */
  allFlags: number | null;
  isSigned: number | null;
  verifyStatus: number | null;
  /** JSON text of the signer's `PkiItem`. */
  signerCert: string | null;
  signingTime: string | null;
  verifyTime: string | null;
  isEncrypted: number | null;
  decryptStatus: number | null;
  /** How many attachments the letter has. */
  containAttachments: number | null;
  enableDeliveryReport: number | null;
  enableReadReport: number | null;
  recipientsOfDeliveryReport: string | null;
  recipientsOfReadReport: string | null;
  sendReadReceipt: number | null;
  threadId: number | null;
  attachesInfo: string | null;
  /** 1 for a letter whose only copy is here. No synchronisation may remove it. */
  localMessage: number | null;
  isReport: number | null;
}

/** A letter as the store hands it out. */
export interface StoredPreview extends PreviewRow, ParsedFlags {
  /** Message-IDs of the letters that this one refers to. */
  references: string[];
  /** It was written here, and its server has still to get it. */
  isUnfiled?: boolean;
}

/** The source of a letter: its bytes stand in a file, or in the row itself when no file could be written. */
export interface MessageSourceRecord {
  /** Filled in by the store when it saves the letter. */
  previewId?: number;
  content: Uint8Array;
  /** To be stored in place of `content`: a copy of this file, for letters too large for the memory. */
  file?: string;
  /** Relative to the messages folder. */
  contentPath?: string | null;
  /** The letter as HTML, or a text that it could not be decrypted. */
  decryptedContent?: string | null;
  decryptedContentPath?: string | null;
}

/** A letter to be stored. Columns that it does not name stay empty, or as they are when a draft is saved again. */
export interface MessagePreview extends Partial<PreviewRow>, Partial<ParsedFlags> {
  readonly folderId: number;
  readonly accountId: number;
  readonly messageId: string;
  readonly messageValue?: MessageSourceRecord;
  readonly references?: readonly string[];
  /** Under which the server has given the `UID`: the letter is refused once the folder is known under another one. */
  readonly uidValidity?: number;
  /** It was written here, and its server has still to get it. */
  readonly isUnfiled?: boolean;
}
