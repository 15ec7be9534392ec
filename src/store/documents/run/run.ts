import type { ProcessFileResult, ProcessOperations } from '../../../types/batches';
import type { DocumentFileEntry, ProcessSettings } from '../../../types/documents';
import type { ErrorMsg } from '../../../types/errors';
import type { FileFacts } from '../../../types/fileInfo';
import type { StampAreaSettings } from '../../../types/pdfStamp';
import type { PkiItem } from '../../../types/pkiItem';

/**
 * All that a run works from, copied from the tab when the user starts it. From then on the run reads nothing else:
 * whatever happens to the tab, the run neither changes nor fails.
 */
export interface RunSnapshot {
  /** What the sign tab and the result tab have in common: "3" of "/processFileTab/:3" and "/processResult/:3". */
  readonly key: string;
  readonly files: readonly DocumentFileEntry[];
  /** Paths of listed documents that are not in `files`, because their detached signatures are. */
  readonly signedDocuments?: readonly string[];
  readonly operations: ProcessOperations;
  /** As the user has chosen them: another tab may begin with them. */
  readonly settings: ProcessSettings;
  /** The store does not hold the certificate to sign with. */
  readonly isSignerMissing?: boolean;
  /** The certificates of all for whom is encrypted, chosen contacts included. */
  readonly recipients?: readonly PkiItem[];
  /** Owners of chosen certificates of which only the name is known: the store does not hold them. */
  readonly missing?: readonly string[];
  /** Names of chosen contacts for whom nothing can be encrypted. */
  readonly unreachable?: readonly string[];
  /** The power of attorney and its signatures, as they were when they were checked. */
  readonly checkedMCHD?: readonly FileFacts[];
  /** Absent when no stamp is wanted. Its picture is drawn from the order when the run begins. */
  readonly imageArea?: StampAreaSettings;
  /** The documents folder. */
  readonly pathToFileStorage: string;
}

/** What became of one file. */
export interface FileOutcome {
  /** The file's id in the order. */
  readonly id: string;
  readonly files: readonly DocumentFileEntry[];
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Nothing has come of the file. One with results may still have something to tell: its printable form is missing. */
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

/** The subfolder of the temp folder for what a run makes on the way. */
export const runFolder = (key: string): string => `processResult${key}`;
