import type {
  CertificateExportParams,
  CertificateImportParams,
  CertificateImportResult,
  CertificateRequestParams,
  CertificateRequestResult,
  CertificateRequestTemplate,
  ConversionResult,
  ConversionType,
  KeyContainer,
  KeyTestResult,
} from '../certificates';
import type { ErrorMsg, ServiceResult } from '../errors';
import type { PkiItem } from '../pkiItem';

interface FromContacts {
  /** The dialog offers certificate files only. */
  readonly addFromContacts?: boolean;
}

/** The provider's stores and keys. Whatever asks for a file gives nothing when the user cancels. */
export interface CertificateRequests {
  /** Asks where to; true when the file was written. */
  exportCertificate(params: CertificateExportParams): boolean;
  /** True only for a personal certificate whose private key may leave its container. */
  getStatusExportablePrivateKey(certificate: PkiItem): boolean;
  /** Asks for the file when there is no path. */
  importCertificate(params: CertificateImportParams & FromContacts): CertificateImportResult | undefined;
  /** Trusts a root that an import has stored. */
  trustRoot(certificate: PkiItem): void;
  /** Opens the system's own dialog; false, and nothing more, where the system has none. */
  viewCertificate(certificate: PkiItem): boolean;
  /** The certificate of a file that the user chooses; nothing is imported. */
  requestCertificateFromFile(params: FromContacts): PkiItem | undefined;
  privateKeyContainerTest(certificate: PkiItem): KeyTestResult;
  /** True when the file was written. */
  exportCRL(params: { readonly CRL: PkiItem }): boolean;
  removeCRL(list: PkiItem): void;
  convertCertificate(params: {
    readonly data: readonly PkiItem[];
    readonly type: ConversionType;
  }): ConversionResult;
  /** The container with the certificate's private key, by the name that the user knows; empty without one. */
  getContainerNameByCertificate(certificate: PkiItem): string;
}

/** Files of certificate requests, the user's templates for them, and files with data to fill them in. */
export interface RequestFileRequests {
  /** The path of a request's file, found by its name or by the certificate under which the request is listed. */
  getRequestPath(params: RequestFileQuestion): string;
  /** Copies a request file to where the user wants it. */
  exportRequest(path: string): void;
  /** The user's own templates. */
  getUserCertificateTemplate(): CertificateRequestTemplate[];
  /** Adds the templates of a file that the user chooses, and gives them. */
  openDialogForTemplateFile(): CertificateRequestTemplate[] | undefined;
  removeUserCertificateTemplate(uid: string): void;
  /** The fields of a request as an XML file holds them. */
  openDialogForXmlFile(): TemplateData | undefined;
}

export interface RequestFileQuestion {
  readonly fileName?: string;
  readonly certificate?: PkiItem;
  readonly showInFolder?: boolean;
}

export interface TemplateData {
  /**
   * The root element under its name: attributes under "$", text under "_", children under their names. Each child of
   * "person" names a field of the request by its `Oid` and gives its `DefaultValue`.
   */
  readonly templateJsonData: Readonly<Record<string, unknown>>;
  readonly path: string;
  /** Present when the root element is not "person". */
  readonly errorMsg?: ErrorMsg;
}

/** The store of certificates and the key containers, as the backend worker sees them. */
export interface CertificateWorkerFunctions {
  /** The certificate as PEM text. */
  getCertX509(certificate: PkiItem): string;
  certificateRequest(params: CertificateRequestParams): CertificateRequestResult;
  addCertToAddressBook(certificate: PkiItem): ServiceResult<true>;
  /** Everything in the stores, opened anew on request; what cannot be read is listed, with an error beside it. */
  getCerts(isUpdateNeeded: boolean): ServiceResult<PkiItem[]>;
  /** The certificate itself first, then its issuers; each tells whether its own chain is valid, and why not. */
  getCertChain(certificate: PkiItem): ServiceResult<PkiItem[]>;
  /**
   * Whether the certificate's chain is valid by now; the rest says why not, and what it is good for, as in `PkiItem`. With
   * `isForSigning` its key has to be meant for that, too.
   */
  getCertStatus(
    certificate: PkiItem & { readonly isForSigning?: boolean },
  ): ServiceResult<boolean> &
    Pick<PkiItem, 'reason' | 'isUnproven' | 'isRevoked' | 'isUnanswered' | 'isNotForEncryption'>;
  /** With `isAsked` the authorities of their certificates are asked again, whatever they have said. */
  getContainers(isAsked?: boolean): ServiceResult<KeyContainer[]>;
  installCertificateFromContainer(containerName: string): ServiceResult<void>;
  /** The private key is gone for good. Fails when the container has got another certificate since it was listed. */
  removeContainer(container: Pick<KeyContainer, 'name' | 'certificate'>): ServiceResult<void>;
  /**
   * Removes a personal certificate with the container of its key: both or neither. One that has just been removed leaves
   * its container to be removed.
   */
  removeContainerByCeritificate(certificate: PkiItem): ServiceResult<void>;
  removeCertificate(certificate: PkiItem): ServiceResult<void>;
}
