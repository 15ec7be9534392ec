import type { ErrorContext } from './errors';
import type { FileFacts, FileInfo } from './fileInfo';
import type { StoredAttachment } from './messageAttachment';

export interface FileFilter {
  readonly name: string;
  /** Without dots; "*" for all files. */
  readonly extensions: readonly string[];
}

export interface OpenPathRequest {
  readonly path: string;
  /** Opens a signed or encrypted file itself instead of its content. */
  readonly onlyOpen?: boolean;
  /** Subfolder of the temp folder for the extracted content. */
  readonly tabDirName?: string;
}

/** A file to copy. If it no longer matches these `FileFacts`, it is not copied. */
export interface FileToCopy extends FileFacts {
  /**
   * Path of the detached signature that this document belongs to. The copy is named after the signature, so that other programs
   * find it beside the signature.
   */
  readonly documentOf?: string;
}

export interface SelectFilesRequest {
  readonly props?: readonly 'multiSelections'[];
  /** Opens the dialog in the folder of the journal files. */
  readonly openBaseDir?: boolean;
  readonly filterParams?: FileFilter;
}

export interface SaveAsRequest {
  readonly filePath: string;
  readonly extensions: readonly string[];
  readonly pointer?: ErrorContext;
}

type Attachment = Partial<StoredAttachment>;

/** Attachments of stored letters need no `content`: the worker reads it from the stored file, the database or the letter. */
export interface AttachedFiles {
  readonly attachedFiles: readonly Attachment[];
}

/** Request to write attachments into a folder. */
export interface WriteAttachmentsRequest extends AttachedFiles {
  readonly folder: string;
  /** Writes one ZIP file that contains all attachments. */
  readonly isArchive?: boolean;
}

/** An attachment that was written to a temporary folder. */
export type WrittenAttachment = Omit<Attachment, 'content'> &
  FileInfo & { readonly filename: string; readonly fromTmpDir: true };

export interface InlineImageRequest {
  /** Path of an image file, or an HTTP address. */
  readonly url: string;
  /**
   * True if the image is for a letter: a stored one (`msgId`) or one that is not stored yet (`messageId`). False if the image is
   * for the mail signature `signId`.
   */
  readonly isNewMessage: boolean;
  readonly msgId?: number;
  readonly messageId?: string;
  readonly mailAccountId?: number;
  readonly signId?: string;
}

export interface InlineImagesQuestion {
  /** Content ids of the images in the mail signature. */
  readonly signCids: readonly string[];
  /** Content ids of the images in the text of the letter. */
  readonly messageCids: readonly string[];
  readonly msgId?: number;
}

export interface PrintedMail {
  readonly subject: string;
  /** A complete HTML document. */
  readonly htmlContent: string;
  readonly date: Date | string | number;
  readonly from: string;
  readonly to: readonly string[];
}
