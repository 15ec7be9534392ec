import type { CertificateRequestTemplate } from './certificates';
import type { ProcessSettings } from './documents';
import type { FileInfo } from './fileInfo';
import type { PkiItem } from './pkiItem';
import type { SignerProps } from './signatures';
import type { TrustedServiceRecord } from './trustedService';

/** A command of a web service or a local program, parsed from its quorvex:// link. */
export interface ParsedApiUrl {
  /** Name of the command, in lower case. */
  readonly command: string;
  /** URL that receives all messages to the web service; empty for a local call. */
  readonly responseUrl: string;
  /** Any text chosen by the caller. It is only sent back to the caller, because it may not be unique. */
  readonly id: string;
  /** Unique key of the command. It identifies the tab, the folder and the questions of the command. */
  readonly key: string;
  /** Origin of the web service, or a Russian text that means "local call". */
  readonly hostname: string;
  /** Parameters of a local call as JSON; undefined for web services. */
  readonly paramsJson?: string;
}

/** The data of a command that the window receives. */
export type ApiCaller = Pick<ParsedApiUrl, 'command' | 'key' | 'hostname'> & { readonly isLocal: boolean };

/**
 * Questions of a command to the user: the window receives the parameter, and the result is its answer. There is exactly one
 * answer to each question, even if the user closes the dialog or tab.
 */
export interface ApiQuestions {
  /** Asks whether a program on this computer may run commands. */
  localApproval(about: object): LocalApproval;
  /** Asks whether to trust a web service that is new, or has a new certificate. */
  access(service: AccessQuestion): AccessAnswer;
  diagnostics(about: DiagnosticsQuestion): DiagnosticsAnswer;
  /** Opens a tab to sign and encrypt files. The user can start when the message `apiFiles` has delivered the files. */
  signAndEncrypt(order: SignAndEncryptQuestion): ApiOperationReply;
  /** Asks whether to continue, although some files could not be downloaded. */
  missingFiles(missing: MissingFiles): { readonly isCanceled: boolean };
  /** Opens a tab to verify and decrypt files. The message `apiFiles` delivers the files, already checked. */
  verify(order: VerifyQuestion): ApiOperationReply;
  importCertificate(offer: CertificateImportQuestion): CertificateImportAnswer;
  exportCertificates(wish: CertificateExportQuestion): CertificateExportAnswer;
  /** Answered when the user closes the tab. */
  showCertificate(shown: { readonly cert: PkiItem }): object;
  certificateRequest(wish: { readonly template: CertificateRequestTemplate }): CertificateRequestAnswer;
  /** Answered when the letter is sent, or when its tab is closed and the draft is stored. */
  newLetter(letter: LetterRequest): { readonly isCanceled: boolean };
}

export type ApiQuestionKind = keyof ApiQuestions;

/** A question to the window. `kind` determines the type of `question`. */
export type APIParams = { readonly [K in ApiQuestionKind]: ApiQuestion<K> }[ApiQuestionKind];

export interface ApiQuestion<K extends ApiQuestionKind> {
  readonly kind: K;
  readonly parsedURL: ApiCaller;
  /** Id under which the worker waits for the answer. */
  readonly callbackChannel: string;
  readonly question: Parameters<ApiQuestions[K]>[0];
}

export type ApiAnswer<K extends ApiQuestionKind> = ReturnType<ApiQuestions[K]>;

export interface LocalApproval {
  readonly approve: boolean;
  /** Allows all further local calls until the program quits. */
  readonly areAllLocalAPICallsAllowed: boolean;
}

export interface ServiceIdentity {
  /**
   * TLS certificate of the server, including `x509`. Undefined if the certificate is only meant for other purposes, such as
   * signing.
   */
  readonly cert?: PkiItem;
  /** TLS certificate of the server first, then its issuers. Empty if `cert` is undefined. */
  readonly chain: readonly PkiItem[];
}

export interface AccessQuestion extends ServiceIdentity {
  /** Settings that the user chose before the certificate of the service changed. The dialog proposes them again. */
  readonly before?: Pick<TrustedServiceRecord, 'signCertificate' | 'archivedCopy'>;
}

export type AccessAnswer =
  | { readonly action: false }
  /** Settings that the user has chosen for the service. The worker adds its name and certificate. */
  | { readonly action: true; readonly params: Omit<TrustedServiceRecord, 'id' | 'name' | 'certificate'> };

export interface DiagnosticsQuestion {
  /** Whether to answer the service without asking the user from now on; undefined if this choice is not offered. */
  readonly diagnosticBackgroundMode?: boolean;
}

export interface DiagnosticsAnswer extends DiagnosticsQuestion {
  readonly action: boolean;
}

/** Id and name that the web service has given a file. */
export interface ApiFileName {
  readonly id: string;
  readonly name: string;
}

/** A file of a command, stored on this computer. */
export interface UploadedApiFile extends FileInfo {
  readonly id: string;
  /** One record for each signer, if the file contains signatures. */
  readonly signProps?: readonly SignerProps[];
  /** Set instead of `signProps` if the check failed: the reason, as a sentence for the user. */
  readonly whyUnchecked?: string;
}

export interface SignAndEncryptQuestion {
  readonly files: readonly ApiFileName[];
  readonly processOperations: {
    readonly sign: boolean;
    readonly archiving: boolean;
    readonly encrypt: boolean;
  };
  /** Settings specified by the web service. The user cannot change them. */
  readonly processProps: ProcessSettings;
  /** Initial values of all other settings, which the user can change. */
  readonly proposedProps: ProcessSettings;
}

export interface VerifyQuestion {
  readonly files: readonly ApiFileName[];
}

export interface MissingFiles {
  readonly names: readonly string[];
  /** Why the files are missing: sentences for the user, without a full stop. */
  readonly reasons: readonly string[];
}

/** The files of a command. In its tab, they replace the names that were listed before. */
export interface ApiFiles {
  readonly key: string;
  readonly files: readonly UploadedApiFile[];
}

export interface ApiOperationReply {
  /**
   * One result for each source file; `path` is empty if the file failed. If all results are in one ZIP file, the list contains
   * this ZIP file, and an entry with an empty `path` for each source file that is missing in it.
   */
  readonly resultFiles: readonly ApiResultFile[];
  readonly isCanceled: boolean;
  /** Files of the command are still in use by another tab or by a run, so their folder must not be deleted yet. */
  readonly areFilesInUse?: boolean;
}

export interface ApiResultFile {
  readonly id?: string;
  readonly path?: string;
  readonly signProps?: readonly SignerProps[];
}

export interface CertificateImportQuestion {
  readonly cert: PkiItem;
  /** Certificate store that the service has requested; may be empty. */
  readonly storeName: string;
  readonly bestStore: string;
}

export type CertificateImportAnswer =
  { readonly isCanceled: true } | { readonly isCanceled: false; readonly store: string };

export interface CertificateExportQuestion {
  /** Sections of the certificates screen from which the user can choose. */
  readonly store: readonly string[];
  readonly multy: boolean;
}

export interface CertificateExportAnswer {
  readonly certs: readonly PkiItem[];
  readonly isCanceled: boolean;
}

/**
 * Sent after the certificate request was created. If that fails, the tab stays open with the user's input, and no answer is sent.
 */
export type CertificateRequestAnswer =
  { readonly isCanceled: true } | { readonly isCanceled?: false; readonly cert: PkiItem };

/** A new letter requested by a web service or a local program. */
export interface LetterRequest {
  readonly to: readonly string[];
  readonly cc: readonly string[];
  readonly bcc: readonly string[];
  readonly subject: string;
  /** Plain text of the letter. */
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
