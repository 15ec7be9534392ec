import type { ErrorMsg } from './errors';
import type { FileFacts } from './fileInfo';
import type { StampAreaSettings } from './pdfStamp';
import type { PkiItem } from './pkiItem';
import type { EncryptParams, ResultFileInfo, SignParams } from './processing';

export interface ProcessOperations {
  readonly sign?: boolean;
  readonly archiving?: boolean;
  readonly encrypt?: boolean;
  /** Only on tabs that verify and decrypt. */
  readonly reverse?: boolean;
}

/** What holds for a whole batch: it is read from the first request only. */
export interface BatchSettings {
  readonly processOperations: ProcessOperations;
  readonly signCert?: PkiItem;
  /** The recipients. */
  readonly encryptCerts?: readonly PkiItem[];
  /** The subfolder of the temp folder for what is made on the way. */
  readonly tmpDirName?: string;
  /** Folder of the results; beside each source when empty. */
  readonly selectedPath?: string;
  /** Only files that end up encrypted are deleted. */
  readonly deleteSourceFiles?: boolean;
  /** Listed documents without a request of their own: the signer is added to their listed detached signatures. */
  readonly signedDocuments?: readonly string[];
  /** What signing makes of a file goes into an archive of its own. */
  readonly separateArchivesForSignResults?: boolean;
  /** A folder that gets copies of the results. */
  readonly pathCopy?: string;
  /** A power of attorney that goes along with the signatures. */
  readonly pathToMCHD?: string;
  readonly pathsToMCHDSigns?: readonly string[];
  /** These files as they were when they were checked: in the place of others, nothing is signed. */
  readonly checkedMCHD?: readonly FileFacts[];
}

/** What happens to one file of a batch. */
export interface ProcessFileRequest extends BatchSettings {
  readonly filePath: string;
  /**
   * What the user has agreed to, as it was then: the file, or the document of a detached signature that gets a further one. Others
   * may have added theirs to the signature itself.
   */
  readonly confirmed?: FileFacts;
  /** Ends the names of the channels on which the page hears of this file and, for the first one, of the batch. */
  readonly callbackChannel: string;
  readonly signParams: SignParams;
  readonly encryptParams: EncryptParams;
  /** A PDF file also gets a copy with the stamp of `imageArea`. */
  readonly isAddStampToPdf?: boolean;
  /** That of the first request when left out: with the stamp's picture it is large, so a batch carries it once. */
  readonly imageArea?: StampAreaSettings;
}

export type ResultStatus =
  'Операция выполнена успешно' | 'Операция выполнена с ошибками' | 'Не удалось выполнить операцию';

/** How a batch ended. */
export interface ProcessFileResult {
  readonly resultStatus: ResultStatus;
  readonly archive: {
    /** The archive of the batch in its forms; without signing also the files in it. */
    readonly archives: readonly ResultFileInfo[];
    readonly errors: readonly ErrorMsg[];
  };
  readonly isArchivingSuccessfull: boolean;
}

export interface ReverseProcessRequest {
  readonly filePath: string;
  /** Ends the names of the channels on which the page hears of this file and, for the first one, of all. */
  readonly callbackChannel: string;
  /** The subfolder of the temp folder that takes what comes out of the file. */
  readonly tmpDirName: string;
}
