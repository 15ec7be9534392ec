import type { DateOrIso } from './fileInfo';

export interface MessageAttachment {
  readonly previewId: number;
  readonly contentType?: string | null;
  readonly filename?: string | null;
  /** The bytes as Base64 text. */
  readonly content?: string | null;
  /** Path of a file to store instead of `content`, for attachments too large for memory. */
  readonly file?: string;
  /** Path of the stored file, relative to the attachments folder. Set by the database. */
  readonly contentPath?: string | null;
  readonly size?: number | null;
  /** Inline images only: the id that the text of the letter refers to. */
  readonly contentId?: string | null;
}

export interface StoredAttachment extends MessageAttachment {
  readonly id: number;
}

/** An attachment without its content, which may be too large for the window. */
export type ListedAttachment = Pick<
  StoredAttachment,
  'id' | 'previewId' | 'filename' | 'size' | 'contentId' | 'contentPath'
>;

/** An image in the text of a letter that is being written, or in a mail signature. */
export interface InlineImageRecord {
  readonly contentType?: string;
  readonly name: string;
  /** The bytes as Base64 text. */
  readonly content: string;
  readonly size: number;
  readonly contentId: string;
  /** Images in mail signatures only: ids of the account and of the `MailSignature`. */
  readonly mailAccountId?: number;
  readonly signId?: string;
}

/** An attachment of a stored letter, as listed on the documents screen. */
export interface MailAttachmentEntry {
  /** The path relative to the attachments folder. */
  readonly id: string;
  /**
   * Database ids of the attachment and of its letter. `path` is not unique over time: after a letter is deleted, another
   * attachment may get its path.
   */
  readonly attachmentId: number;
  readonly previewId: number;
  readonly path: string;
  readonly size: number;
  readonly name: string;
  readonly dirname: string;
  readonly extname: string;
  /** Date of the letter. */
  readonly birthtime: DateOrIso;
  readonly content: string | null;
  readonly contentId: string | null;
  readonly contentType: string | null;
  readonly isOriginalFile: true;
  readonly fromTmpDir: true;
  /** The letter was encrypted. */
  readonly wasEncrypted?: boolean;
  readonly sourceMessageInfo: {
    readonly from: string | null;
    readonly accountName: string | null;
    readonly subject: string | null;
  };
  /** Always undefined. Declared because the documents screen reads these properties of every entry, file or attachment. */
  readonly mtime?: undefined;
  readonly atime?: undefined;
  readonly ctime?: undefined;
  readonly isFinal?: undefined;
  readonly signProps?: undefined;
  readonly reverseStatus?: undefined;
  readonly mailAccountId?: undefined;
  readonly signId?: undefined;
}
