import type { Moment } from './fileInfo';

/** An attachment of a letter. */
export interface MessageAttachment {
  readonly previewId: number;
  readonly contentType?: string | null;
  readonly filename?: string | null;
  /** The bytes as Base64 text. */
  readonly content?: string | null;
  /** To be stored in place of `content`: a copy of this file, for attachments too large for the memory. */
  readonly file?: string;
  /** Relative to the attachments folder; filled in by the store. */
  readonly contentPath?: string | null;
  readonly size?: number | null;
  /** Only of inline parts: the name under which the letter's text shows them. */
  readonly contentId?: string | null;
}

export interface StoredAttachment extends MessageAttachment {
  readonly id: number;
}

/** What is known of an attachment without its content, which can be larger than the window bears. */
export type ListedAttachment = Pick<
  StoredAttachment,
  'id' | 'previewId' | 'filename' | 'size' | 'contentId' | 'contentPath'
>;

/** A picture inside a letter being written or inside a mail signature. */
export interface InlineImageRecord {
  readonly contentType?: string;
  readonly name: string;
  /** The bytes as Base64 text. */
  readonly content: string;
  readonly size: number;
  readonly contentId: string;
  /** Only of signature pictures: the account, and the signature's id in the account's list. */
  readonly mailAccountId?: number;
  readonly signId?: string;
}

/** An attachment as the documents archive lists it, beside plain files. */
export interface MailAttachmentEntry {
  /** The path relative to the attachments folder. */
  readonly id: string;
  /** Its own id and that of its letter: paths are given again when a letter has gone. */
  readonly attachmentId: number;
  readonly previewId: number;
  readonly path: string;
  readonly size: number;
  readonly name: string;
  readonly dirname: string;
  readonly extname: string;
  /** The letter's date. */
  readonly birthtime: Moment;
  readonly content: string | null;
  readonly contentId: string | null;
  readonly contentType: string | null;
  readonly isOriginalFile: true;
  readonly fromTmpDir: true;
  /** Its letter came encrypted. */
  readonly wasEncrypted?: boolean;
  readonly sourceMessageInfo: {
    readonly from: string | null;
    readonly accountName: string | null;
    readonly subject: string | null;
  };
  /** Never there. They are named since the archive asks every entry of its list for them, attachment or file. */
  readonly mtime?: undefined;
  readonly atime?: undefined;
  readonly ctime?: undefined;
  readonly isFinal?: undefined;
  readonly signProps?: undefined;
  readonly reverseStatus?: undefined;
  readonly mailAccountId?: undefined;
  readonly signId?: undefined;
}
