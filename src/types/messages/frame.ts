import type { DataPaths } from '../../constants/dataPaths';
import type { ErrorMsg, ServiceResult } from '../errors';
import type { FileInfo } from '../fileInfo';
import type { AppNotification } from '../syncProgress';
import type { SystemInformation } from '../systemInformation';
import type { TrustedServiceRecord } from '../trustedService';
import type { APIParams, ApiFiles, CertificateSection } from '../webApi';

/** Requests of a page about its window, temporary folders and trusted web services. */
export interface FrameRequests {
  /** The page has registered its listeners, so links and files that were opened during the start can be sent to it. */
  pageReady(): void;
  /** Response to `programEnds`. False if a letter could not be saved: then the program stays open, except at system shutdown. */
  pageIsDone(isAllKept: boolean): void;
  closeWindow(): void;
  minimizeWindow(): void;
  toggleMaximizeWindow(): void;
  isWindowMaximized(): boolean;
  viewFileInFolder(path: string): void;
  getOsType(): string;
  allowAllLocalCalls(allowed: boolean): void;
  goToLink(url: string): void;
  /** Shows a desktop notification, which is visible even if the window is hidden. A click on it shows the window. */
  showDesktopNotice(notice: { readonly title: string; readonly text: string }): void;
  /** Stops the batches that use this folder. Then deletes it as soon as `keepTempFolders` no longer lists it. */
  removeTempSubfolder(name: string): void;
  /**
   * Sets the temporary folders whose files are in use by tabs or letters being written. They are not deleted until a later call
   * omits them.
   */
  keepTempFolders(folders: readonly string[]): void;
  quit(forceQuit?: boolean): void;
  /** Tells whether any form has unsaved changes. If so, the user is asked before the program quits. */
  noteChanges(areThere: boolean): void;
  /** The user is working in the window, so it must not be hidden when a command ends. */
  keepWindow(): void;
  writeJournalInformation(record: ErrorMsg): void;

  getTrustedServices(): TrustedServiceRecord[] | false;
  /** Also cancels the running commands of the service. */
  removeTrustedService(service: { readonly id: number; readonly name: string }): void;
  saveTrustedService(record: TrustedServiceRecord): ServiceResult<unknown>;
}

export interface SystemRequests {
  getDataPaths(): DataPaths;
  getSystemInfo(): ServiceResult<SystemInformation>;
  saveSystemInformation(file: { fileName: string; content: string }): void;
  sendAppRating(rating: Record<string, unknown>): { success: boolean } | undefined;
}

/** Requests of the preloader, the page that is shown while the program starts. */
export interface PreloaderRequests {
  isFirstStart(): boolean;
  importProfiles(): void;
  answerProfileImport(isWanted: boolean): void;
  /** Sent by the main window, not by the preloader: it has reloaded the signing profiles after `profilesImported`. */
  profilesAreRead(): void;
  closePreloader(): void;
}

/** Global options, the crypto log, and the path of the Archive, the user's folder of documents. */
export interface SettingsWorkerFunctions {
  setGlobalOption(change: { option: string; value: boolean }): void;
  getGlobalOption(option: string): boolean;
  setupLogger(): void;
  getDocumentsDirectory(): string;
}

/** Messages from the main process to the worker about the page. */
export interface PageWorkerFunctions {
  /**
   * The page has crashed and is being reloaded. Cancels open questions to the user, stops running batches, and reports letters
   * that were not sent. Returns true if there were any batches.
   */
  pageIsNew(): boolean;
}

/** Command URLs of web services and local programs. */
export interface WebApiWorkerFunctions {
  /** Runs the first command URL in `argv`, if there is one. */
  handleAPICalls(call: ApiCalls): void;
  /**
   * The user has finished their part of the command with this key, for example by starting to sign, so closing the window no
   * longer cancels it. Ignored if `key` belongs to no command.
   */
  noteServed(key: string): void;
  /** Cancels the commands of web services and notifies the services, because the window is closed or the program is quitting. */
  callOffOrders(why: { readonly isEnding: boolean }): void;
  /** Cancels the commands of the service with this origin, because the user no longer trusts it. */
  endOrdersOf(hostname: string): void;
}

export interface ApiCalls {
  readonly argv: readonly string[];
  /** Unique key of the command. */
  readonly key: string;
  readonly areAllLocalAPICallsAllowed: boolean;
  /** State of the main window before the first of the commands that are running, to be restored when the last one ends. */
  readonly isWindowMinimized?: boolean;
  readonly isWindowVisible?: boolean;
}

/** Messages from the main process or a worker to a page. */
export interface FrameChannels {
  /** The program is quitting: the page must save open letters, and then send `pageIsDone`. */
  programEnds: true;
  /** Asks the user whether to quit although files are being processed. */
  quitQuestion: true;
  /** The processing that `quitQuestion` was about has ended, so the question no longer has to warn about it. */
  workIsOver: true;
  /** The page must ask the user about unsaved changes in forms, and then quit the program. */
  changesQuestion: true;
  /** Makes the preloader ask the user whether to import signing profiles of earlier versions. */
  showImportDialog: true;
  /**
   * Signing profiles were imported after the page had loaded them: the page must reload them, and then send `profilesAreRead`.
   */
  profilesImported: true;
  /** Tells the preloader that the database is being upgraded, which may take minutes. */
  showUpgrade: true;
  /** A question to the user from a command of a web service or a local program. */
  APIParams: APIParams;
  /** The files of a command are ready and can be shown in its tab. */
  apiFiles: ApiFiles;
  /** A web service opens a section of the certificates screen. */
  openCertificates: CertificateSection;
  /** `key` of a running command whose link was clicked again: the page shows the tab or dialog of the command. */
  commandRepeated: string;
  /** `key` of a command that has ended: the page closes its question. */
  commandOver: string;
  /** Time of the last change of certificates, CRLs or keys, by any process. */
  certificatesChanged: number;
  /** Files that the user opened outside of the program: to sign, or to verify and decrypt. */
  filesOpened: OpenedFiles;
  /** A "mailto:" link that the user clicked in the page. */
  mailLink: string;
}

export interface OpenedFiles {
  readonly uploadedProcessFiles: FileInfo[];
  readonly uploadedReverseProcessFiles: FileInfo[];
}

/** Messages from the workers and the main process to the page, sent on the channel `COMMON_PUSH`. */
export interface FramePushes {
  globalErrors: { readonly errorMsgs: ErrorMsg[] };
  /** Replaces the notice with the same `key`, or removes it if `notice` is undefined. */
  passingNotice: { readonly key: string; readonly notice?: ErrorMsg & { readonly isDone?: boolean } };
  routeErrors: { readonly route: string; readonly errors: ErrorMsg[] };
  /** Progress of a mail sync, sent at most every 150 ms. */
  appNotification: AppNotification;
  /** Errors of automatic mailings, each with the id of the mailing. `ruleErrors` are those of rules for incoming mail. */
  autoMailingErrors: readonly (ErrorMsg & { readonly idMailing?: string | number })[];
  ruleErrors: readonly (ErrorMsg & { readonly idRule?: string | number })[];
}

/** Requests from a worker to the main process. */
export interface MainRequests {
  utilShowWindow(): void;
  /** Shows the window if the user has closed it, because of an error that they would not notice otherwise. */
  utilShowClosedWindow(): void;
  utilHideWindow(state?: { isWindowMinimized?: boolean; isWindowVisible?: boolean }): void;
  addBusyProcess(): void;
  removeBusyProcess(): void;
  /**
   * Registers a command that is not answered yet, so that the main process can answer the service if the worker crashes. Replaces
   * an earlier operation with the same `key`.
   */
  addPendingOperation(operation: PendingAPIOperation): void;
  /** `operationId` is the operation's `key`. */
  setPendingOperationMethod(change: { operationId: string; method: string }): void;
  /** The service was sent the result at the time `at`, so it must not get another response. */
  setPendingOperationAnswered(answer: { operationId: string; at: number }): void;
  removePendingOperationById(key: string): void;
  setAreAllLocalAPICallsAllowed(allowed: boolean): void;
}

/** A running command of a web service or a local program. */
export interface PendingAPIOperation {
  readonly parsedURL: {
    /** Id chosen by the service, and repeated in the response. Not unique: two services may choose the same one. */
    readonly id: string;
    /** Unique key of the operation. */
    readonly key: string;
    readonly responseUrl: string;
    /** TLS certificate that identifies the service, as PEM text; undefined until the program has connected to the service. */
    readonly pinned?: string;
  };
  readonly method: string;
}
