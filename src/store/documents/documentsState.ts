import type { ProcessOperations } from '../../types/batches';
import type {
  DocumentFileEntry,
  PowerOfAttorney,
  ProcessSettings,
  RowSignProps,
} from '../../types/documents';
import type { PdfViewerParameters, StampAreaSettings } from '../../types/pdfStamp';
import type { PkiItem } from '../../types/pkiItem';
import type { OCSPProps } from '../../types/signatures';
import type { Run } from './run/run';
import type { ReverseNode } from './verify/reverseNode';

/** By the full route of a tab, such as "/processFileTab/:3". */
export type ByRoute<T> = Record<string, T>;
export type DocumentList = readonly DocumentFileEntry[];

/** How far a run has come; kept under the route of its result tab. */
export interface ProcessingLine {
  /** Exactly 100 once every step has ended. */
  readonly percentsOfDone: number;
  readonly percentsForOneFile: number;
  /** One for each file, and one for the archive. */
  readonly filesArrayLength: number;
  readonly filesSuccess: number;
  readonly filesError: number;
  readonly errorItems: DocumentList;
  readonly isArchivingSuccessfull: boolean;
}

/** What the user has chosen by hand on a tab: he was asked there about what was not valid. */
export interface ChosenByHand {
  readonly MCHD?: boolean;
  readonly signCertificate?: boolean;
  readonly encryptionCertificate?: boolean;
}

/** A file as it was when the user saw it. */
export type SeenFile = Pick<DocumentFileEntry, 'size' | 'mtime' | 'signProps'>;

/** The whole documents area. What a tab holds lies under its full route until the tab is closed. */
export interface DocumentsState {
  /** The documents folder. */
  localDocuments: DocumentList;
  /** The attachments of all letters. */
  attachedDocuments: DocumentList;
  /** By path, what the user knows of each listed file: see `seen.ts`. */
  seen: Readonly<Record<string, SeenFile>>;
  departmentToDisplay: 'documents' | 'attachments';
  idsOfSelectedLocalDocuments: readonly string[];
  isDocumentsLoading: boolean;
  /** The tabs from which files are being saved; one as often as that goes on. */
  savingRoutes: readonly string[];
  settingsDocumentsPanel: {
    readonly showPanel: boolean;
    readonly type?: 'sign' | 'reverse' | 'newMessage';
  };
  searchStrOnPanel: string;

  uploadedForProcessFiles: ByRoute<DocumentList>;
  idsOfCheckedDocuments: ByRoute<readonly string[]>;
  /** An empty text when no row is the current one. */
  selectedDocumentId: ByRoute<string>;

  /** How deep the report on a file's signatures is open: one map for each level. */
  certInformation: ByRoute<RowSignProps>;
  currentCert: PkiItem;
  openCertificate: ByRoute<boolean>;
  tabs: ByRoute<string>;
  ocsp: ByRoute<Partial<OCSPProps>>;
  timeStamp: ByRoute<number>;

  /** Numbers of the next tabs. */
  processFileTabIndex: number;
  reverseProcessTabIndex: number;

  processOperations: ByRoute<ProcessOperations>;
  processProps: ByRoute<ProcessSettings>;
  selectedSignDocumentsInSignMaster: ByRoute<ChosenByHand>;
  showMCHDPanel: boolean;
  /** `null` stands for a draft that removes the power of attorney; no entry for no draft. */
  MCHDDraft: ByRoute<PowerOfAttorney | null>;
  MCHDSignsDraft: ByRoute<DocumentList | null>;

  /** The stamp of a tab's own signature. */
  pdfCertificationArea: ByRoute<StampAreaSettings>;
  /** Which pages get it. */
  pdfArbitraryArea: ByRoute<StampAreaSettings>;
  pdfViewerParameters: ByRoute<PdfViewerParameters>;

  /** By the route of the result tab, as are the lists below. */
  runs: ByRoute<Run>;
  processingLine: ByRoute<ProcessingLine>;
  /** Files that still wait, and what was made of the others. */
  processedFiles: ByRoute<DocumentList>;
  processResultStatus: ByRoute<string>;
  showAllFiles: ByRoute<boolean>;
  showMCHDFiles: ByRoute<boolean>;

  reverseNodes: ByRoute<readonly ReverseNode[]>;
}

declare module '../state' {
  interface RootState {
    readonly documents: DocumentsState;
  }
}

export const initialDocumentsState: DocumentsState = {
  localDocuments: [],
  attachedDocuments: [],
  seen: {},
  departmentToDisplay: 'documents',
  idsOfSelectedLocalDocuments: [],
  isDocumentsLoading: false,
  savingRoutes: [],
  settingsDocumentsPanel: { showPanel: false },
  searchStrOnPanel: '',
  uploadedForProcessFiles: {},
  idsOfCheckedDocuments: {},
  selectedDocumentId: {},
  certInformation: {},
  currentCert: {},
  openCertificate: {},
  tabs: {},
  ocsp: {},
  timeStamp: {},
  processFileTabIndex: 0,
  reverseProcessTabIndex: 0,
  processOperations: {},
  processProps: {},
  selectedSignDocumentsInSignMaster: {},
  showMCHDPanel: false,
  MCHDDraft: {},
  MCHDSignsDraft: {},
  pdfCertificationArea: {},
  pdfArbitraryArea: {},
  pdfViewerParameters: {},
  runs: {},
  processingLine: {},
  processedFiles: {},
  processResultStatus: {},
  showAllFiles: {},
  showMCHDFiles: {},
  reverseNodes: {},
};
