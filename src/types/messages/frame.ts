import type { DataPaths } from '../../constants/dataPaths';
import type { ErrorMsg, ServiceResult } from '../errors';
import type { FileInfo } from '../fileInfo';
import type { AppNotification } from '../syncProgress';
import type { SystemInformation } from '../systemInformation';
import type { TrustedServiceRecord } from '../trustedService';
import type { APIParams, ApiFiles, CertificateSection } from '../webApi';

/** What a page asks of its window, and about the allowed web services. */
export interface FrameRequests {
  /** The main window's page has its listeners in place: waiting links and files may come. */
  pageReady(): void;
  /** Answers `programEnds`. False when a letter could not be stored, whose tab now says why. */
  pageIsDone(isAllKept: boolean): void;
  closeWindow(): void;
  minimizeWindow(): void;
  toggleMaximizeWindow(): void;
  isWindowMaximized(): boolean;
  viewFileInFolder(path: string): void;
  getOsType(): string;
  allowAllLocalCalls(allowed: boolean): void;
  goToLink(url: string): void;
  /** On the desktop, where it is seen also while the window is hidden; a click on it shows the window. */
  showDesktopNotice(notice: { readonly title: string; readonly text: string }): void;
  /** Once no batch works there any more, and no file in it is listed. */
  removeTempSubfolder(name: string): void;
  /**
   * The folders of all files below the temp folder that tabs and letters being written list now. Each of them stays
   * until a later call leaves it out.
   */
  keepTempFolders(folders: readonly string[]): void;
  quit(forceQuit?: boolean): void;
  /** Whether some form holds what is not saved: the user is asked before he quits. */
  noteChanges(areThere: boolean): void;
  /** The user works in the window: no command puts it away. */
  keepWindow(): void;
  writeJournalInformation(record: ErrorMsg): void;

  getTrustedServices(): TrustedServiceRecord[] | false;
  /** Its open orders end with the permission. */
  removeTrustedService(service: { readonly id: number; readonly name: string }): void;
  saveTrustedService(record: TrustedServiceRecord): ServiceResult<unknown>;
}

/** Facts about the program and the computer, and what the user thinks of it. */
export interface SystemRequests {
  getDataPaths(): DataPaths;
  getSystemInfo(): ServiceResult<SystemInformation>;
  saveSystemInformation(file: { fileName: string; content: string }): void;
  sendAppRating(rating: Record<string, unknown>): { success: boolean } | undefined;
}

/** What the preloader asks on the first start. */
export interface PreloaderRequests {
  isFirstStart(): boolean;
  importProfiles(): void;
  answerProfileImport(isWanted: boolean): void;
  /** The main window's page answers `profilesImported`. */
  profilesAreRead(): void;
  closePreloader(): void;
}

/** Options of the whole program, the crypto log and the place of the documents. */
export interface SettingsWorkerFunctions {
  setGlobalOption(change: { option: string; value: boolean }): void;
  getGlobalOption(option: string): boolean;
  setupLogger(): void;
  getDocumentsDirectory(): string;
}

/** What the main process tells the worker of the window's page. */
export interface PageWorkerFunctions {
  /**
   * The page was lost and is loaded anew: nobody answers its questions, and no further file of its batches is begun.
   * True when there were any.
   */
  pageIsNew(): boolean;
}

/** Command URLs of web services and local programs. */
export interface WebApiWorkerFunctions {
  /** Runs the first command URL among the texts; nothing happens when there is none. */
  handleAPICalls(call: ApiCalls): void;
  /** The user has begun to serve the order with this key, and may close the window. Nothing happens for his own work. */
  noteServed(key: string): void;
  /** Tells web services that nothing comes of their orders, because the window or the whole program is closed. */
  callOffOrders(why: { readonly isEnding: boolean }): void;
  /** The user has taken back the permission of the service with this origin. */
  endOrdersOf(hostname: string): void;
}

export interface ApiCalls {
  readonly argv: readonly string[];
  /** Of the command that they hold; no other one ever has it. */
  readonly key: string;
  readonly areAllLocalAPICallsAllowed: boolean;
  /** The main window's state when the call was made, to be restored after the command. */
  readonly isWindowMinimized?: boolean;
  readonly isWindowVisible?: boolean;
}

/** What the main process tells a page by name. */
export interface FrameChannels {
  /** The program ends: the page keeps what is being written, and says `pageIsDone`. */
  programEnds: true;
  /** Asks whether to quit although work is under way. */
  quitQuestion: true;
  /** What the question was about has ended meanwhile. */
  workIsOver: true;
  /** Quits, unless the user wants to keep what he has changed in some form. */
  changesQuestion: true;
  /** Asks the preloader to show the question about earlier profiles. */
  showImportDialog: true;
  /** Earlier profiles were imported after the page has read the stored ones: it reads them anew, and says `profilesAreRead`. */
  profilesImported: true;
  /** Tells the preloader that the database is being brought up to date, which may take minutes. */
  showUpgrade: true;
  /** A command of a web service or a local program asks the user. */
  APIParams: APIParams;
  /** The files of a command's tab are here. */
  apiFiles: ApiFiles;
  /** A web service opens a section of the certificates screen. */
  openCertificates: CertificateSection;
  /** The `key` of a command whose link was pressed once more while the user writes in its tab. */
  commandRepeated: string;
  /** The `key` of a command that has ended: nobody waits for the answer to its question any more. */
  commandOver: string;
  /** Certificates, revocation lists or keys have changed, by any process; when the last change was noticed. */
  certificatesChanged: number;
  /** Files handed over by the system: to sign, and to verify or take apart. */
  filesOpened: OpenedFiles;
  /** A "mailto:" link of the page was followed. */
  mailLink: string;
}

export interface OpenedFiles {
  readonly uploadedProcessFiles: FileInfo[];
  readonly uploadedReverseProcessFiles: FileInfo[];
}

/** What the workers tell the page on the common push. */
export interface FramePushes {
  globalErrors: { readonly errorMsgs: ErrorMsg[] };
  /** Replaces the earlier notice with this `key`, or withdraws it when no `notice` is given. */
  passingNotice: { readonly key: string; readonly notice?: ErrorMsg & { readonly isDone?: boolean } };
  routeErrors: { readonly route: string; readonly errors: ErrorMsg[] };
  /** The progress of a synchronisation, at most every 150 ms. */
  appNotification: AppNotification;
  /** Each names the mailing, or the rule for incoming mail, that failed. */
  autoMailingErrors: readonly (ErrorMsg & { readonly idMailing?: string | number })[];
  ruleErrors: readonly (ErrorMsg & { readonly idRule?: string | number })[];
}

/** What a worker asks the main process to do. */
export interface MainRequests {
  utilShowWindow(): void;
  /** For what its user has to know who has closed it, sure that all was done. Else it stays where it is. */
  utilShowClosedWindow(): void;
  utilHideWindow(state?: { isWindowMinimized?: boolean; isWindowVisible?: boolean }): void;
  addBusyProcess(): void;
  removeBusyProcess(): void;
  /** In place of an earlier one with the same `key`. */
  addPendingOperation(operation: PendingAPIOperation): void;
  /** `operationId` is the operation's `key`. */
  setPendingOperationMethod(change: { operationId: string; method: string }): void;
  /** The service may have heard since `at` how it has ended: it is told nothing else. */
  setPendingOperationAnswered(answer: { operationId: string; at: number }): void;
  removePendingOperationById(key: string): void;
  setAreAllLocalAPICallsAllowed(allowed: boolean): void;
}

/** A request of a web service that still owes the service an answer. */
export interface PendingAPIOperation {
  readonly parsedURL: {
    /** The service's own id, which its answer carries. Two services may choose the same one. */
    readonly id: string;
    /** Tells the operation from all others that are running. */
    readonly key: string;
    readonly responseUrl: string;
    /** PEM text of the certificate by which the service is known; absent until somebody has looked. */
    readonly pinned?: string;
  };
  readonly method: string;
}
