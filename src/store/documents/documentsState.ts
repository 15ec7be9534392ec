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

/** Progress of a run, stored under the route of its result tab. */
export interface ProcessingLine {
  /** Exactly 100 once every step has ended. */
  readonly percentsOfDone: number;
  readonly percentsForOneFile: number;
  /** Number of steps: one for each file, plus one for the archive. A run that archives without signing has only one. */
  readonly filesArrayLength: number;
  readonly filesSuccess: number;
  readonly filesError: number;
  readonly errorItems: DocumentList;
  readonly isArchivingSuccessfull: boolean;
}

/**
 * Whether the user chose the power of attorney and the certificates on the tab itself, not through a profile. The tab has then
 * already asked about invalid ones, so the run does not ask again.
 */
export interface ChosenByHand {
  readonly MCHD?: boolean;
  readonly signCertificate?: boolean;
  readonly encryptionCertificate?: boolean;
}

/** Facts about a file as the user last saw it. */
export type SeenFile = Pick<DocumentFileEntry, 'size' | 'mtime' | 'signProps'>;

/** State of the documents screens. The data of a tab is stored under its full route until the tab is closed. */
export interface DocumentsState {
  /** Files of the Archive. */
  localDocuments: DocumentList;
  /** The attachments of letters in all accounts. */
  attachedDocuments: DocumentList;
  /** Each listed file as the user last saw it, keyed by path: see `seen.ts`. */
  seen: Readonly<Record<string, SeenFile>>;
  departmentToDisplay: 'documents' | 'attachments';
  idsOfSelectedLocalDocuments: readonly string[];
  isDocumentsLoading: boolean;
  /** Routes of tabs that are saving files. A route appears once for each save that is still running. */
  savingRoutes: readonly string[];
  settingsDocumentsPanel: {
    readonly showPanel: boolean;
    readonly type?: 'sign' | 'reverse' | 'newMessage';
  };
  searchStrOnPanel: string;

  uploadedForProcessFiles: ByRoute<DocumentList>;
  idsOfCheckedDocuments: ByRoute<readonly string[]>;
  /** Empty if no row is selected. */
  selectedDocumentId: ByRoute<string>;

  /** This and the next five fields tell which details of the signature report are open. */
  certInformation: ByRoute<RowSignProps>;
  currentCert: PkiItem;
  openCertificate: ByRoute<boolean>;
  tabs: ByRoute<string>;
  ocsp: ByRoute<Partial<OCSPProps>>;
  timeStamp: ByRoute<number>;

  /** Numbers for the next new tabs. */
  processFileTabIndex: number;
  reverseProcessTabIndex: number;

  processOperations: ByRoute<ProcessOperations>;
  processProps: ByRoute<ProcessSettings>;
  selectedSignDocumentsInSignMaster: ByRoute<ChosenByHand>;
  showMCHDPanel: boolean;
  /**
   * The choice in the panel for powers of attorney, until the user accepts it: `null` for none. No entry while the panel is
   * closed.
   */
  MCHDDraft: ByRoute<PowerOfAttorney | null>;
  MCHDSignsDraft: ByRoute<DocumentList | null>;

  /** Printed stamp for the signatures that a tab creates. */
  pdfCertificationArea: ByRoute<StampAreaSettings>;
  /** Pages that get the printed stamp. Only `pagesSelection` and `pageNumbers` are used. */
  pdfArbitraryArea: ByRoute<StampAreaSettings>;
  pdfViewerParameters: ByRoute<PdfViewerParameters>;

  /** Keyed by the route of the result tab, like the next five fields. */
  runs: ByRoute<Run>;
  processingLine: ByRoute<ProcessingLine>;
  /** Results, and files that are still to be processed. */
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
