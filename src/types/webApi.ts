import type { CertificateRequestTemplate } from './certificates';
import type { ProcessSettings } from './documents';
import type { FileInfo } from './fileInfo';
import type { PkiItem } from './pkiItem';
import type { SignerProps } from './signatures';
import type { TrustedServiceRecord } from './trustedService';

/** A command of a web service or of a local program, as its address says it. */
export interface ParsedApiUrl {
  /** The command word in lower case. */
  readonly command: string;
  /** Where the web service hears everything; empty for a local call. */
  readonly responseUrl: string;
  /** Free text of the caller. It goes back to him and stands nowhere else. */
  readonly id: string;
  /** Names the command in tabs, folders and answers. No other command ever has it, and no tab of the user. */
  readonly key: string;
  /** Origin of the web service, or words that say that the call is a local one. */
  readonly hostname: string;
  /** The parameters of a local call as JSON; only a local call has them. */
  readonly paramsJson?: string;
}

/** What the window is told of a command. */
export type ApiCaller = Pick<ParsedApiUrl, 'command' | 'key' | 'hostname'> & { readonly isLocal: boolean };

/**
 * Everything that a command asks the user: what the window is told, and what it answers. Exactly one answer is due, also
 * when the user closes the dialog or the tab.
 */
export interface ApiQuestions {
  /** A program on this computer wants something. */
  localApproval(about: object): LocalApproval;
  /** A web service that is not allowed yet, or has a new certificate. */
  access(service: AccessQuestion): AccessAnswer;
  diagnostics(about: DiagnosticsQuestion): DiagnosticsAnswer;
  /** Opens the sign tab. `apiFiles` brings the files; until then nothing can be run. */
  signAndEncrypt(order: SignOrder): ApiOperationReply;
  /** Some files of an order could not be had: the user goes on without them or not. */
  missingFiles(missing: MissingFiles): { readonly isCanceled: boolean };
  /** Opens the tab that checks and takes apart. `apiFiles` brings the files, already checked. */
  verify(order: VerifyOrder): ApiOperationReply;
  importCertificate(offer: CertificateOffer): CertificateImportAnswer;
  exportCertificates(wish: CertificateWish): CertificateExportAnswer;
  /** Answered when the user closes the tab. */
  showCertificate(shown: { readonly cert: PkiItem }): object;
  certificateRequest(wish: { readonly template: CertificateRequestTemplate }): CertificateRequestAnswer;
  /** Answered when the letter has gone out, or its tab was closed and the letter is kept. */
  newLetter(letter: LetterRequest): { readonly isCanceled: boolean };
}

export type ApiQuestionKind = keyof ApiQuestions;

/** One question to the window; its `kind` says what stands in `question`. */
export type APIParams = { readonly [K in ApiQuestionKind]: ApiQuestion<K> }[ApiQuestionKind];

export interface ApiQuestion<K extends ApiQuestionKind> {
  readonly kind: K;
  readonly parsedURL: ApiCaller;
  /** The whole name under which the worker waits for the answer. */
  readonly callbackChannel: string;
  readonly question: Parameters<ApiQuestions[K]>[0];
}

export type ApiAnswer<K extends ApiQuestionKind> = ReturnType<ApiQuestions[K]>;

export interface LocalApproval {
  readonly approve: boolean;
  /** No further local call is asked about until the program ends. */
  readonly areAllLocalAPICallsAllowed: boolean;
}

export interface ServiceIdentity {
  /** The server's certificate with its text in `x509`; absent when it shows none that is fit for a server. */
  readonly cert?: PkiItem;
  /** The certificate first, its root last. */
  readonly chain: readonly PkiItem[];
}

export interface AccessQuestion extends ServiceIdentity {
  /** What the user has chosen for the service when it had another certificate. */
  readonly before?: Pick<TrustedServiceRecord, 'signCertificate' | 'archivedCopy'>;
}

export type AccessAnswer =
  | { readonly action: false }
  /** What the user has chosen for the service; its name and certificate are the worker's affair. */
  | { readonly action: true; readonly params: Omit<TrustedServiceRecord, 'id' | 'name' | 'certificate'> };

export interface DiagnosticsQuestion {
  /** Whether the service may be answered without a question from now on; absent when that cannot be allowed. */
  readonly diagnosticBackgroundMode?: boolean;
}

export interface DiagnosticsAnswer extends DiagnosticsQuestion {
  readonly action: boolean;
}

/** A file by the names that its service gave it. */
export interface ApiFileName {
  readonly id: string;
  readonly name: string;
}

/** A file of a command on this computer. */
export interface UploadedApiFile extends FileInfo {
  readonly id: string;
  /** What a check of a file with signatures found out. */
  readonly signProps?: readonly SignerProps[];
  /** In the place of that, when the check has failed: one sentence for the user. */
  readonly whyUnchecked?: string;
}

export interface SignOrder {
  readonly files: readonly ApiFileName[];
  readonly processOperations: {
    readonly sign: boolean;
    readonly archiving: boolean;
    readonly encrypt: boolean;
  };
  /** The settings that the order names itself: the user cannot change them. */
  readonly processProps: ProcessSettings;
  /** Those that the tab begins with besides. */
  readonly proposedProps: ProcessSettings;
}

export interface VerifyOrder {
  readonly files: readonly ApiFileName[];
}

export interface MissingFiles {
  readonly names: readonly string[];
  /** Sentences without a full stop. */
  readonly reasons: readonly string[];
}

/** The files of a sign or verify tab, in place of their names. */
export interface ApiFiles {
  readonly key: string;
  readonly files: readonly UploadedApiFile[];
}

export interface ApiOperationReply {
  /** For each source file its first final output, `path` "" without one; or only the archive. */
  readonly resultFiles: readonly ApiResultFile[];
  readonly isCanceled: boolean;
  /** The user has taken files of the order over into a tab of his own, or has left a run that works on them. */
  readonly areFilesInUse?: boolean;
}

export interface ApiResultFile {
  readonly id?: string;
  readonly path?: string;
  readonly signProps?: readonly SignerProps[];
}

export interface CertificateOffer {
  readonly cert: PkiItem;
  /** The store that the service has named; may be empty. */
  readonly storeName: string;
  readonly bestStore: string;
}

export type CertificateImportAnswer =
  { readonly isCanceled: true } | { readonly isCanceled: false; readonly store: string };

export interface CertificateWish {
  /** Sections whose certificates are offered. */
  readonly store: readonly string[];
  readonly multy: boolean;
}

export interface CertificateExportAnswer {
  readonly certs: readonly PkiItem[];
  readonly isCanceled: boolean;
}

/** The tab makes the request itself, and stays open with all that was typed when that fails. */
export type CertificateRequestAnswer =
  { readonly isCanceled: true } | { readonly isCanceled?: false; readonly cert: PkiItem };

/** A letter that a service or a program has begun. */
export interface LetterRequest {
  readonly to: readonly string[];
  readonly cc: readonly string[];
  readonly bcc: readonly string[];
  readonly subject: string;
  /** The text without its looks. */
  readonly content: string;
  readonly htmlContent: string;
  readonly files: readonly UploadedApiFile[];
  readonly deliveryReport: boolean;
  readonly readReport: boolean;
  readonly sign: boolean;
  readonly encrypt: boolean;
}

/** Sections of the certificates screen that a web service may open. */
export type CertificateSection = 'MyAll' | 'AddressBook' | 'CaAndRoot' | 'KEYS';
