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
  /** Shows only certificate files in the file dialog. */
  readonly addFromContacts?: boolean;
}

/** Requests about certificates, CRLs and keys. If the user cancels a file dialog, the result is undefined or false. */
export interface CertificateRequests {
  /** Asks the user for a path. Returns true if the file was written. */
  exportCertificate(params: CertificateExportParams): boolean;
  /** Returns true only for a personal certificate whose private key can be exported. */
  getStatusExportablePrivateKey(certificate: PkiItem): boolean;
  /** Asks the user for a file if `path` is missing. */
  importCertificate(params: CertificateImportParams & FromContacts): CertificateImportResult | undefined;
  /** Marks a root certificate from an import as trusted. */
  trustRoot(certificate: PkiItem): void;
  /** Shows the certificate in the dialog of the operating system. Returns false if the system has none. */
  viewCertificate(certificate: PkiItem): boolean;
  /** Returns the certificate from a file that the user chooses, without importing it. */
  requestCertificateFromFile(params: FromContacts): PkiItem | undefined;
  privateKeyContainerTest(certificate: PkiItem): KeyTestResult;
  /** Returns true if the file was written. */
  exportCRL(params: { readonly CRL: PkiItem }): boolean;
  removeCRL(list: PkiItem): void;
  convertCertificate(params: {
    readonly data: readonly PkiItem[];
    readonly type: ConversionType;
  }): ConversionResult;
  /** Returns the display name of the key container with the private key, or an empty string if there is none. */
  getContainerNameByCertificate(certificate: PkiItem): string;
}

/** Requests about files of certificate requests, their templates, and XML files with data to fill in. */
export interface RequestFileRequests {
  /**
   * Returns the path of a certificate request file, found by its file name or by the placeholder certificate that represents the
   * request in the store. With `showInFolder`, also shows the file in the file manager.
   */
  getRequestPath(params: RequestFileQuestion): string;
  /** Copies a certificate request file to a path that the user chooses. */
  exportRequest(path: string): void;
  getUserCertificateTemplate(): CertificateRequestTemplate[];
  /** Adds the templates from a file that the user chooses, and returns them. */
  openDialogForTemplateFile(): CertificateRequestTemplate[] | undefined;
  removeUserCertificateTemplate(uid: string): void;
  /** Reads the subject name for a certificate request from an XML file that the user chooses. */
  openDialogForXmlFile(): TemplateData | undefined;
}

export interface RequestFileQuestion {
  readonly fileName?: string;
  readonly certificate?: PkiItem;
  readonly showInFolder?: boolean;
}

export interface TemplateData {
  /**
   * The XML document: attributes under "$", text under "_", children under their names. Each child of the root element "person"
   * has the `Oid` and the `DefaultValue` of one field.
   */
  readonly templateJsonData: Readonly<Record<string, unknown>>;
  readonly path: string;
  /** Set if the root element is not "person". */
  readonly errorMsg?: ErrorMsg;
}

/** Functions of the backend worker for certificates and key containers. */
export interface CertificateWorkerFunctions {
  /** Returns the certificate as PEM text. */
  getCertX509(certificate: PkiItem): string;
  certificateRequest(params: CertificateRequestParams): CertificateRequestResult;
  addCertToAddressBook(certificate: PkiItem): ServiceResult<true>;
  /**
   * Returns all certificates and CRLs. `errorMsgs` reports damaged files, which are missing from the list, and entries whose
   * details could not be read. With `isUpdateNeeded`, the store is reopened, and the next certificate checks request revocation
   * data again.
   */
  getCerts(isUpdateNeeded: boolean): ServiceResult<PkiItem[]>;
  /** Returns the certificate and then its issuers, each with its own `status` and `reason`. */
  getCertChain(certificate: PkiItem): ServiceResult<PkiItem[]>;
  /**
   * Returns whether the certificate chain is valid now. The other properties explain the result, see `PkiItem`. With
   * `isForSigning`, the key usage must also allow signing.
   */
  getCertStatus(
    certificate: PkiItem & { readonly isForSigning?: boolean },
  ): ServiceResult<boolean> &
    Pick<PkiItem, 'reason' | 'isUnproven' | 'isRevoked' | 'isUnanswered' | 'isNotForEncryption'>;
  /**
   * Returns all key containers. With `isAsked`, set when the user clicks the refresh button, the next certificate checks request
   * revocation data again, even if it is cached.
   */
  getContainers(isAsked?: boolean): ServiceResult<KeyContainer[]>;
  installCertificateFromContainer(containerName: string): ServiceResult<void>;
  /**
   * Deletes a key container with its private key for good. Fails if the container has another certificate than when it was
   * listed.
   */
  removeContainer(container: Pick<KeyContainer, 'name' | 'certificate'>): ServiceResult<void>;
  /**
   * Deletes a personal certificate and its key container, both or neither. If the certificate is already deleted, only the
   * container is deleted.
   */
  removeContainerByCeritificate(certificate: PkiItem): ServiceResult<void>;
  removeCertificate(certificate: PkiItem): ServiceResult<void>;
}
