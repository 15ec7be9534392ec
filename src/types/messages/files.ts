import type { ErrorMsg, Pointer, ServiceResult } from '../errors';
import type { FileFacts, FileInfo } from '../fileInfo';
import type {
  AttachedFiles,
  AttachmentsOrder,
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

/** Files on disk. Whatever asks the user for a path gives nothing when the user cancels. */
export interface FileRequests {
  /** Opens a file or folder with the system's program for it; a program is shown in its folder instead. */
  openPath(request: OpenPathRequest): void;
  /** The chosen files, and a record for each one that cannot be read. */
  selectFilesInDialog(request: SelectFilesRequest): ServiceResult<FileInfo[]> | undefined;
  /** A folder that the user may enter. */
  showOpenDialogSelectPath(): string | undefined;
  getFilePath(request: {
    readonly filterParams?: FileFilter;
    readonly pointer?: Pointer;
  }): string | undefined;
  /** Where to save; `defaultPath` is a path or a name alone. */
  showSaveDialog(request: { readonly defaultPath: string; readonly title?: string }): string | undefined;
  /** Copies a file to where the user wants it; gives that path. */
  saveAs(request: SaveAsRequest): string | undefined;
  /** Copies files into a folder that the user chooses. */
  saveUploadFile(request: { readonly UploadedFile: readonly FileToCopy[] }): void;
  /** Copies files into the documents folder; gives a record for each one that failed, and the name that a single one has got. */
  copyFiles(files: readonly FileToCopy[]): { readonly errorMsgs: ErrorMsg[]; readonly onlyName?: string };
  /** The bytes of a JPEG or PNG file of at most 10 MB, such as the logo of a stamp. */
  readPicture(path: string): Uint8Array;
  /** Reads a machine-readable power of attorney; no data when the user cancels. */
  getMCHDFileProps(request: MCHDFileRequest): ServiceResult<MCHDFileProps[]>;
}

/** Attachments of letters and the pictures inside their texts. */
export interface AttachmentRequests {
  /** Saves one attachment, or an archive of several, in a folder that the user chooses. */
  saveFile(request: AttachedFiles): void;
  /** Writes attachments to a new temporary folder; with `justOpen` they are opened and nothing is given. */
  saveFileInTmp(request: AttachedFiles & { readonly justOpen?: boolean }): WrittenAttachment[] | undefined;
  /** Stores a picture for a letter or signature that is being written; gives its content id. */
  addInlineAttachmentForMessage(request: InlineImageRequest): string;
  /** Shows pictures again that were stored for a letter being written before the program was started anew. */
  restoreInlineImages(order: { readonly messageId: string; readonly images: readonly InlineImage[] }): void;
  /** The pictures that a letter is sent with; those that its text no longer shows are removed from the store. */
  getInlineAttachesFromDB(question: InlineImagesQuestion): ServiceResult<InlineImage[]>;
  /** A picture file that the user chooses. */
  getInlneAttachPath(): string | undefined;
  /** The menu of a letter's text; takes whether any text is selected. */
  showMessageContextMenu(isTextSelected: boolean): void;
}

export type InlineImage = Omit<InlineImageRecord, 'mailAccountId' | 'signId'>;

/** Whatever is printed is shown first, in the system's program for PDF files; a request fails when that cannot be. */
export interface PrintRequests {
  /** The bytes of a PDF document. */
  printDocument(request: { readonly arrayBuffer?: Uint8Array }): void;
  /** The same for the report on a letter's signature. */
  printMailSign(bytes: Uint8Array): void;
  /** Letters, in the order in which they are to be printed. */
  printMail(letters: readonly PrintedMail[]): void;
}

/** Documents on disk. */
export interface FileWorkerFunctions {
  /** At most one file. */
  getPropertiesByFilePath(question: { readonly file: string }): ServiceResult<ListedFile[]>;
  /**
   * What was dropped on the window: files in the order in which they come, and in the place of a folder all that is in
   * it, sorted by name. Links inside folders are left out.
   */
  getDroppedFiles(drop: { readonly paths: readonly string[] }): ServiceResult<ListedFile[]>;
  /** The files that lie directly in a folder; no list at all when it cannot be read. */
  getFilesFromFolder(folder: string): ServiceResult<DescribedFile[]>;
  /** The same in parts, for a list that is read again and again; nothing when the folder is still as `known` says. */
  getChangedFolder(question: { readonly folder: string; readonly known?: string }): FolderContents;
  /** The next files of a long list; none when another one has been read since. */
  getMoreFiles(place: { readonly mark: string; readonly from: number }): DescribedFile[];
  /** Which of the files are there and have changed since they were noted. */
  findChangedFiles(question: ChangedFilesQuestion): string[];
  /** Files as they are at this moment; nothing about those that have gone, or whose drive does not answer soon. */
  readFilesAnew(paths: readonly string[]): FileInfo[];
  /** Deletes for good what is still as it is described; one outcome for each file, in the same order. */
  removeFiles(files: readonly RemovableFile[]): FileRemoval[];
}

export interface FolderContents extends ServiceResult<DescribedFile[]> {
  /** Stands for the files as they were. */
  readonly mark?: string;
  /** So many files there are; those that `data` lacks are still to be fetched. */
  readonly count?: number;
}

export interface ChangedFilesQuestion {
  readonly files: readonly FileFacts[];
  /** Nothing hangs on the answer at this moment, as when the user comes back to a list. */
  readonly isRoutine?: boolean;
}

/** Attachments of stored letters, for the documents archive. */
export interface AttachmentWorkerFunctions {
  getMailAttachmentsCount(): number;
  /** No list when it is still the one that `known` stands for. */
  getMailAttachmentsList(question: { readonly known?: string }): {
    readonly data?: MailAttachmentEntry[];
    readonly mark?: string;
  };
  /** Writes attachments, or an archive of them, under free names; gives the paths. Megabytes would hold the main process up. */
  writeAttachments(order: AttachmentsOrder): string[];
  /** Whether the file of an attachment is there. */
  checkAttachmentFileAvailability(path: string): boolean;
  /**
   * Gives the paths of listed attachments that have gone, or are those of other letters by now. Files that the disk alone has lost
   * come back out of their letters.
   */
  findMissingAttachments(files: readonly AttachmentQuestion[]): string[];
}

export interface AttachmentQuestion {
  /** Where the attachment is stored. */
  readonly path: string;
  readonly previewId: number;
  /** The file that has to be there: the attachment, or the document that it signs. */
  readonly wanted: string;
}

/** A file, and what a check found out about its signatures when it is a ".bin" file that holds any. */
export interface DescribedFile extends FileInfo {
  readonly signProps?: readonly SignerProps[];
}

/** Lists know a file by its path. */
export type ListedFile = DescribedFile & { readonly id: string };

export type RemovableFile = Partial<FileInfo> & Pick<FileInfo, 'path'>;

/** The record as it came, emptied, or the failure. */
export type FileRemoval =
  { readonly data: RemovableFile & { readonly id: string } } | { readonly errorMsgs: ErrorMsg[] };
