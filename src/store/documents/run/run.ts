import type { ProcessFileResult, ProcessOperations } from '../../../types/batches';
import type { DocumentFileEntry, ProcessSettings } from '../../../types/documents';
import type { ErrorMsg } from '../../../types/errors';
import type { FileFacts } from '../../../types/fileInfo';
import type { StampAreaSettings } from '../../../types/pdfStamp';
import type { PkiItem } from '../../../types/pkiItem';

/** Everything that a run needs, copied from the tab when the user starts it. Later changes to the tab do not affect the run. */
export interface RunSnapshot {
  /** What the sign tab and the result tab have in common: "3" of "/processFileTab/:3" and "/processResult/:3". */
  readonly key: string;
  readonly files: readonly DocumentFileEntry[];
  /** Paths of listed documents that are not in `files`, because their detached signatures are signed instead. */
  readonly signedDocuments?: readonly string[];
  readonly operations: ProcessOperations;
  /** Settings as the user chose them. Another tab can start with them. */
  readonly settings: ProcessSettings;
  /** The store does not hold the certificate to sign with. */
  readonly isSignerMissing?: boolean;
  /** Certificates to encrypt for, including those of chosen contacts. */
  readonly recipients?: readonly PkiItem[];
  /**
   * Owners of chosen certificates that must be imported before the run. Profiles of earlier versions have only the names of
   * certificates.
   */
  readonly missing?: readonly string[];
  /** Names of chosen contacts for whom nothing can be encrypted. */
  readonly unreachable?: readonly string[];
  /** The power of attorney and its signatures, as they were when they were checked. */
  readonly checkedMCHD?: readonly FileFacts[];
  /** Settings of the printed stamp. Its picture is drawn when the run starts. */
  readonly imageArea?: StampAreaSettings;
  /** Folder of the Archive. */
  readonly pathToFileStorage: string;
}

export interface FileOutcome {
  /** Id of the source file. */
  readonly id: string;
  readonly files: readonly DocumentFileEntry[];
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Whether there are errors and no result. A file with results may still have errors, such as a missing printable form. */
export const hasFailed = ({ files, errorMsgs }: FileOutcome): boolean =>
  errorMsgs.length > 0 && files.length === 0;

export type Run = { readonly order: RunSnapshot } & (
  | { readonly state: 'preparing' }
  | { readonly state: 'running' | 'stopping'; readonly outcomes: readonly FileOutcome[] }
  | {
      readonly state: 'finished';
      readonly outcomes: readonly FileOutcome[];
      readonly result: ProcessFileResult;
    }
);

export const signRoute = (key: string | number): string => `/processFileTab/:${key}`;
export const verifyRoute = (key: string | number): string => `/reverseProcessTab/:${key}`;
export const resultRoute = (key: string | number): string => `/processResult/:${key}`;

/** Name of the subfolder of the temp folder for intermediate files of a run. */
export const runFolder = (key: string): string => `processResult${key}`;
