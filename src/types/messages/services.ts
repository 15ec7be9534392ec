import type { CertificateRequestParams, KeyContainer } from '../certificates';
import type { ErrorMsg, ServiceResult } from '../errors';
import type { FileInfo } from '../fileInfo';
import type { PkiItem } from '../pkiItem';
import type { SignerProps } from '../signatures';

/** The store of certificates and the key containers, as the backend worker sees them. */
export interface CertificateWorkerFunctions {
  /** The certificate as PEM text. */
  getCertX509(certificate: PkiItem): string;
  /** A failure comes as a global error: nobody waits for the answer. */
  certificateRequest(params: CertificateRequestParams): void;
  addCertToAddressBook(certificate: PkiItem): ServiceResult<true>;
  /** Everything in the stores, opened anew on request; what cannot be read is listed, with an error beside it. */
  getCerts(isUpdateNeeded: boolean): ServiceResult<PkiItem[]>;
  /** The certificate itself first, its root last; the status of each tells whether its own chain is valid. */
  getCertChain(certificate: PkiItem): ServiceResult<PkiItem[]>;
  /** Whether the certificate's chain is valid. */
  getCertStatus(certificate: PkiItem): ServiceResult<boolean>;
  getContainers(): ServiceResult<KeyContainer[]>;
  installCertificateFromContainer(containerName: string): ServiceResult<void>;
  /** The private key is gone for good. */
  removeContainer(containerName: string): ServiceResult<void>;
  /** The same for the container with the certificate's key, also when the certificate has just been removed. */
  removeContainerByCeritificate(certificate: PkiItem): ServiceResult<void>;
  removeCertificate(certificate: PkiItem): ServiceResult<void>;
}

/** Documents on disk. */
export interface FileWorkerFunctions {
  /** At most one file; the tab that asks is marked when something fails. */
  getPropertiesByFilePath(question: {
    readonly file: string;
    readonly fullRoute?: string;
  }): ServiceResult<(DescribedFile & { readonly id: string })[]>;
  /** The files that lie directly in a folder; none when it cannot be read. */
  getFilesFromFolder(folder: string): ServiceResult<DescribedFile[]>;
  /** Deletes for good; one outcome for each file, in the same order. */
  removeFiles(files: readonly RemovableFile[]): FileRemoval[];
}

/** A file, and what a check found out about its signatures when it is a ".bin" file that holds any. */
export interface DescribedFile extends FileInfo {
  readonly signProps?: readonly SignerProps[];
}

export type RemovableFile = Partial<FileInfo> & Pick<FileInfo, 'path'>;

/** The record as it came, emptied, or the failure. */
export type FileRemoval =
  { readonly data: RemovableFile & { readonly id: string } } | { readonly errorMsgs: ErrorMsg[] };

export interface ContactWorkerFunctions {
  /** Which columns the table of contacts shows, and how. */
  saveContactsColumnsSettings(columns: readonly unknown[]): ServiceResult<void>;
}
