import type { ErrorMsg } from './errors';
import type { FileFacts } from './fileInfo';
import type { StampAreaSettings } from './pdfStamp';
import type { PkiItem } from './pkiItem';
import type { EncryptParams, ResultFileInfo, SignParams } from './processing';

export interface ProcessOperations {
  readonly sign?: boolean;
  readonly archiving?: boolean;
  readonly encrypt?: boolean;
  /** True on tabs that verify and decrypt. */
  readonly reverse?: boolean;
}

/** Settings of a whole batch. The worker reads them from the first request only. */
export interface BatchSettings {
  readonly processOperations: ProcessOperations;
  readonly signCert?: PkiItem;
  readonly encryptCerts?: readonly PkiItem[];
  /** Subfolder of the temp folder for intermediate files. */
  readonly tmpDirName?: string;
  /** Folder for the results. If empty, each result is saved beside its source file. */
  readonly selectedPath?: string;
  /** Deletes each source file after it was encrypted. Ignored if the batch does not encrypt. */
  readonly deleteSourceFiles?: boolean;
  /**
   * Paths of documents that get no new signature themselves, because it is added to their detached signature files, which are in
   * the batch. `deleteSourceFiles` deletes these documents too.
   */
  readonly signedDocuments?: readonly string[];
  /** Packs each signed file and its signature into a ZIP file of their own. */
  readonly separateArchivesForSignResults?: boolean;
  /** Folder that receives copies of the results; empty for no copies. */
  readonly pathCopy?: string;
  /** Machine-readable power of attorney (XML file). It is copied beside the signatures, or added to the archive. */
  readonly pathToMCHD?: string;
  readonly pathsToMCHDSigns?: readonly string[];
  /**
   * State of the power of attorney and its signatures when the window checked them. If one has changed since, the whole batch
   * fails.
   */
  readonly checkedMCHD?: readonly FileFacts[];
}

/** One file of a batch. The `BatchSettings` are complete in the first request only. */
export interface ProcessFileRequest extends BatchSettings {
  readonly filePath: string;
  /**
   * State of the file when the user confirmed the run. If it has changed since, processing fails. If a signature is added to a
   * signature file, this is the state of the signed document, because other people may add their signatures at the same time.
   */
  readonly confirmed?: FileFacts;
  /**
   * Suffix of the channels on which the page receives the result: "processFile::SUFFIX" for the file and, in the first request,
   * "processFile::resultSUFFIX" for the batch.
   */
  readonly callbackChannel: string;
  readonly signParams: SignParams;
  readonly encryptParams: EncryptParams;
  /** Also creates a copy of a PDF file with the stamp of `imageArea` printed on it. */
  readonly isAddStampToPdf?: boolean;
  /** Defaults to the `imageArea` of the first request, so that a batch carries the large stamp picture only once. */
  readonly imageArea?: StampAreaSettings;
}

export type ResultStatus =
  'Операция выполнена успешно' | 'Операция выполнена с ошибками' | 'Не удалось выполнить операцию';

/** Result of a whole batch, not of one file. */
export interface ProcessFileResult {
  readonly resultStatus: ResultStatus;
  readonly archive: {
    /**
     * The ZIP file of the batch, its encrypted version and its copy, as requested. If the batch signs nothing, the source files
     * that were not deleted come first, so that the result tab lists them too.
     */
    readonly archives: readonly ResultFileInfo[];
    readonly errors: readonly ErrorMsg[];
  };
  readonly isArchivingSuccessfull: boolean;
}

export interface ReverseProcessRequest {
  readonly filePath: string;
  /**
   * Suffix of the channels on which the page receives the result: "reverseProcessFile::SUFFIX" for the file and, in the first
   * request, "reverseProcessFile::resultSUFFIX" for all files.
   */
  readonly callbackChannel: string;
  /** Subfolder of the temp folder for the decrypted or extracted content. */
  readonly tmpDirName: string;
}
