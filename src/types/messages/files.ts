import type { ErrorMsg, ErrorContext, ServiceResult } from '../errors';
import type { FileFacts, FileInfo } from '../fileInfo';
import type {
  AttachedFiles,
  WriteAttachmentsRequest,
  FileFilter,
  FileToCopy,
  InlineImageRequest,
  InlineImagesQuestion,
  OpenPathRequest,
  PrintedMail,
  SaveAsRequest,
  SelectFilesRequest,
  WrittenAttachment,
} from '../fileRequests';
import type { InlineImageRecord, MailAttachmentEntry } from '../messageAttachment';
import type { MCHDFileProps, MCHDFileRequest } from '../powersOfAttorney';
import type { SignerProps } from '../signatures';

/** Requests about files on disk. If the user cancels a file dialog, the result is undefined. */
export interface FileRequests {
  /** Opens a file or folder in its default application. Executable files are not run, but shown in their folder. */
  openPath(request: OpenPathRequest): void;
  /** Returns the files that the user chooses, and an error for each file that cannot be read. */
  selectFilesInDialog(request: SelectFilesRequest): ServiceResult<FileInfo[]> | undefined;
  /** Asks the user for a folder. Rejects if they have no access to it. */
  showOpenDialogSelectPath(): string | undefined;
  getFilePath(request: {
    readonly filterParams?: FileFilter;
    readonly pointer?: ErrorContext;
  }): string | undefined;
  /** Asks the user where to save a file. `defaultPath` is a full path or only a file name. */
  showSaveDialog(request: { readonly defaultPath: string; readonly title?: string }): string | undefined;
  /** Copies a file to a path that the user chooses, and returns the path. */
  saveAs(request: SaveAsRequest): string | undefined;
  /** Copies files into a folder that the user chooses. */
  saveUploadFile(request: { readonly UploadedFile: readonly FileToCopy[] }): void;
  /**
   * Copies files into the Archive, the user's folder of documents, and returns an error for each file that failed. If there was
   * only one file, `onlyName` is the name of its copy.
   */
  copyFiles(files: readonly FileToCopy[]): { readonly errorMsgs: ErrorMsg[]; readonly onlyName?: string };
  /** Returns the content of a JPEG or PNG file of at most 10 MB, such as the logo of a printed stamp. */
  readPicture(path: string): Uint8Array;
  /** Reads a machine-readable power of attorney. `data` is empty if the user cancels the file dialog. */
  getMCHDFileProps(request: MCHDFileRequest): ServiceResult<MCHDFileProps[]>;
}

/** Requests about attachments, and about images in the text of letters. */
export interface AttachmentRequests {
  /** Saves one attachment, or a ZIP file of several, in a folder that the user chooses. */
  saveFile(request: AttachedFiles): void;
  /** Writes attachments to a new temporary folder. With `justOpen`, also opens them, and returns undefined. */
  saveFileInTmp(request: AttachedFiles & { readonly justOpen?: boolean }): WrittenAttachment[] | undefined;
  /** Stores an image for a letter or mail signature that is being written, and returns its content id. */
  addInlineAttachmentForMessage(request: InlineImageRequest): string;
  /** Stores images that were pasted into a letter, or those of a letter that is recovered after a crash of the program. */
  restoreInlineImages(order: { readonly messageId: string; readonly images: readonly InlineImage[] }): void;
  /** Returns the images to send with a letter. Deletes stored images that its text no longer shows. */
  getInlineAttachesFromDB(question: InlineImagesQuestion): ServiceResult<InlineImage[]>;
  /** Asks the user for an image file. */
  getInlneAttachPath(): string | undefined;
  showMessageContextMenu(isTextSelected: boolean): void;
}

export type InlineImage = Omit<InlineImageRecord, 'mailAccountId' | 'signId'>;

/**
 * Requests to print. They open a PDF document in its default application, where the user can print it. They reject if that is
 * impossible.
 */
export interface PrintRequests {
  /** `arrayBuffer` is a PDF document. */
  printDocument(request: { readonly arrayBuffer?: Uint8Array }): void;
  /** Prints the report on the signature of a letter. `bytes` is a PDF document. */
  printMailSign(bytes: Uint8Array): void;
  /** Prints all letters in one document, in the order of the list. */
  printMail(letters: readonly PrintedMail[]): void;
}

/** Functions of the backend worker for files on disk. */
export interface FileWorkerFunctions {
  /** Returns a list with this file, or an empty one if it cannot be read. */
  getPropertiesByFilePath(question: { readonly file: string }): ServiceResult<ListedFile[]>;
  /**
   * Returns the files that were dropped on the window, in the same order. A folder is replaced by all files in it, sorted by
   * name; links in folders are skipped.
   */
  getDroppedFiles(drop: { readonly paths: readonly string[] }): ServiceResult<ListedFile[]>;
  /** Returns the files directly in a folder. `data` is undefined if the folder cannot be read. */
  getFilesFromFolder(folder: string): ServiceResult<DescribedFile[]>;
  /**
   * Like `getFilesFromFolder`, but returns a long list in parts. Pass the `mark` of the last result as `known`: if the folder is
   * unchanged, no list is returned.
   */
  getChangedFolder(question: { readonly folder: string; readonly known?: string }): FolderContents;
  /** Returns the next part of a long list; empty if another list was read since, even from the same folder. */
  getMoreFiles(place: { readonly mark: string; readonly from: number }): DescribedFile[];
  /** Returns the paths of files that exist, but no longer match their `FileFacts`. */
  findChangedFiles(question: ChangedFilesQuestion): string[];
  /** Returns the current properties of files. Skips deleted files, and those on drives that do not respond in time. */
  readFilesAnew(paths: readonly string[]): FileInfo[];
  /**
   * Deletes files for good, unless they have changed since they were listed. Returns one result for each file, in the same order.
   */
  removeFiles(files: readonly RemovableFile[]): FileRemoval[];
}

export interface FolderContents extends ServiceResult<DescribedFile[]> {
  /** Hash of the file list. Pass it as `known` to the next `getChangedFolder`. */
  readonly mark?: string;
  /** Total number of files. `getMoreFiles` returns those that are missing in `data`. */
  readonly count?: number;
}

export interface ChangedFilesQuestion {
  readonly files: readonly FileFacts[];
  /**
   * For checks that the window repeats regularly. If an earlier check of a file is still running, its result is used for this one
   * too, so that a drive that does not respond is asked only once.
   */
  readonly isRoutine?: boolean;
}

/** Functions of the backend worker for attachments of stored letters. */
export interface AttachmentWorkerFunctions {
  getMailAttachmentsCount(): number;
  /** Pass the `mark` of the last result as `known`: if the list is unchanged, `data` is undefined. */
  getMailAttachmentsList(question: { readonly known?: string }): {
    readonly data?: MailAttachmentEntry[];
    readonly mark?: string;
  };
  /**
   * Writes attachments, or a ZIP file of them, and returns the paths. Never replaces existing files. The worker does it, because
   * large files would block the main process.
   */
  writeAttachments(order: WriteAttachmentsRequest): string[];
  /** Whether the file of an attachment exists. If it is missing, tries to restore it from the letter first. */
  checkAttachmentFileAvailability(path: string): boolean;
  /**
   * Returns the paths of attachments that are deleted, whose path now belongs to another letter, or whose `wanted` file does not
   * exist. Missing files are restored from the letter first, if possible.
   */
  findMissingAttachments(files: readonly AttachmentQuestion[]): string[];
}

export interface AttachmentQuestion {
  /** Path of the stored attachment. */
  readonly path: string;
  readonly previewId: number;
  /** Path of the file that must exist: the attachment itself, or the document that it signs. */
  readonly wanted: string;
}

/**
 * A file on disk. `signProps` is only set for ".bin" files with signatures, because their extension does not tell that they
 * contain any.
 */
export interface DescribedFile extends FileInfo {
  readonly signProps?: readonly SignerProps[];
}

/** A file in a list. `id` is the path. */
export type ListedFile = DescribedFile & { readonly id: string };

export type RemovableFile = Partial<FileInfo> & Pick<FileInfo, 'path'>;

/** The deleted file, with an empty name and size 0, or the errors if it could not be deleted. */
export type FileRemoval =
  { readonly data: RemovableFile & { readonly id: string } } | { readonly errorMsgs: ErrorMsg[] };
