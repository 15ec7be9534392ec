/** The bits of `allFlags` as separate properties, 0 or 1. The database adds them to every letter that it returns. */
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

/** A stored letter: a row of the table `Preview`. Booleans are 0 or 1, dates are ISO strings in UTC. */
export interface PreviewRow {
  id: number;
  /** IMAP UID of the letter in its folder; 0 or null if it has none. */
  UID: number | null;
  /** Id of the letter on the POP3 server, unique only within one mailbox. */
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
  /** The signer's certificate: a `PkiItem` as JSON. */
  signerCert: string | null;
  signingTime: string | null;
  verifyTime: string | null;
  isEncrypted: number | null;
  decryptStatus: number | null;
  /** Number of attachments; null while the letter is still being processed. */
  containAttachments: number | null;
  enableDeliveryReport: number | null;
  enableReadReport: number | null;
  recipientsOfDeliveryReport: string | null;
  recipientsOfReadReport: string | null;
  sendReadReceipt: number | null;
  threadId: number | null;
  attachesInfo: string | null;
  /** 1 if the only copy of the letter is on this computer. A sync must never delete it. */
  localMessage: number | null;
  isReport: number | null;
}

/** A letter as the database returns it. */
export interface StoredPreview extends PreviewRow, ParsedFlags {
  /** Message-IDs of the letters that this one refers to. */
  references: string[];
  /** The letter was written on this computer and is not yet uploaded to the mail server. */
  isUnfiled?: boolean;
}

/** The raw source of a letter. It is stored in a file, or in the database row if no file could be written. */
export interface MessageSourceRecord {
  /** Set by the database when it saves the letter. */
  previewId?: number;
  content: Uint8Array;
  /** Path of a file to store instead of `content`, for letters too large for memory. */
  file?: string;
  /** Path of the stored file, relative to the messages folder. */
  contentPath?: string | null;
  /** HTML of the letter, or a notice if the letter cannot be decrypted or its decrypted text must not be stored. */
  decryptedContent?: string | null;
  decryptedContentPath?: string | null;
}

/** A letter to store. Missing columns stay empty, or unchanged if a draft is saved again. */
export interface MessagePreview extends Partial<PreviewRow>, Partial<ParsedFlags> {
  readonly folderId: number;
  readonly accountId: number;
  readonly messageId: string;
  readonly messageValue?: MessageSourceRecord;
  readonly references?: readonly string[];
  /** IMAP UIDVALIDITY that the `UID` belongs to. If the folder has another one now, the letter is not saved. */
  readonly uidValidity?: number;
  /** The letter was written on this computer and is not yet uploaded to the mail server. */
  readonly isUnfiled?: boolean;
}
