import type { Pointer } from './errors';
import type { FileFacts, FileInfo } from './fileInfo';
import type { StoredAttachment } from './messageAttachment';

export interface FileFilter {
  readonly name: string;
  /** Without dots; "*" for all files. */
  readonly extensions: readonly string[];
}

export interface OpenPathRequest {
  readonly path: string;
  /** Opens a signed or encrypted file as it is, not what is inside. */
  readonly onlyOpen?: boolean;
  /** The subfolder of the temp folder that takes what is inside. */
  readonly tabDirName?: string;
}

/** A file to be copied, as it was when the user has last heard of it: what is another one by now is not copied. */
export interface FileToCopy extends FileFacts {
  /** The signature beside which the copy is to lie as its document, wherever this lies itself. */
  readonly documentOf?: string;
}

export interface SelectFilesRequest {
  readonly props?: readonly 'multiSelections'[];
  /** Begins in the folder of the journal. */
  readonly openBaseDir?: boolean;
  readonly filterParams?: FileFilter;
}

export interface SaveAsRequest {
  readonly filePath: string;
  readonly extensions: readonly string[];
  readonly pointer?: Pointer;
}

type Attachment = Partial<StoredAttachment>;

/** Those of stored letters come without their contents. */
export interface AttachedFiles {
  readonly attachedFiles: readonly Attachment[];
}

/** Attachments on their way into a folder. */
export interface AttachmentsOrder extends AttachedFiles {
  readonly folder: string;
  /** Puts them into one archive there. */
  readonly isArchive?: boolean;
}

/** An attachment written to a temporary folder; whoever asked has its content already. */
export type WrittenAttachment = Omit<Attachment, 'content'> &
  FileInfo & { readonly filename: string; readonly fromTmpDir: true };

export interface InlineImageRequest {
  /** A file, or an address on the web. */
  readonly url: string;
  /** The picture goes into a letter: the stored one `msgId`, or the draft `messageId`. Otherwise into a mail signature. */
  readonly isNewMessage: boolean;
  readonly msgId?: number;
  readonly messageId?: string;
  readonly mailAccountId?: number;
  readonly signId?: string;
}

export interface InlineImagesQuestion {
  /** Content ids that the signature shows. */
  readonly signCids: readonly string[];
  /** Content ids that the letter's own text shows. */
  readonly messageCids: readonly string[];
  readonly msgId?: number;
}

/** A letter as it is printed. */
export interface PrintedMail {
  readonly subject: string;
  /** A whole HTML page. */
  readonly htmlContent: string;
  readonly date: Date | string | number;
  readonly from: string;
  readonly to: readonly string[];
}
