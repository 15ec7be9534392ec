import type { ErrorMsg } from './errors';
import type { FileInfo } from './fileInfo';
import type { SignerProps } from './signatures';

/** The network services of a signature, and the time stamps that a plain one gets. */
export interface TimestampSettings {
  readonly timestampOnSign?: boolean;
  readonly timestampOnData?: boolean;
  /** Addresses of the services. */
  readonly TSP?: string;
  readonly OCSP?: string;
  /** For the time-stamp service only. */
  readonly useProxy?: boolean;
  readonly proxyAdress?: string;
  readonly proxyPort?: string;
  readonly proxyLogin?: string;
  readonly proxyPassword?: string;
}

export interface SignParams {
  /** "CAdES-T", "CAdES-XLT1" or "CAdES-A"; anything else makes a CAdES-BES signature. */
  readonly signatureStandard?: string;
  /** "PEM" or "DER". */
  readonly signatureEncoding?: string;
  /** Without its dot. */
  readonly signatureExtension?: string;
  readonly signType?: 'attached' | 'detached';
  readonly settingsCMS: TimestampSettings;
  readonly settingsCAdES?: TimestampSettings;
  /** The document of a detached signature that gets a further signer, as an earlier check found it. */
  readonly originalFile?: string;
  /** Names the document inside a signature that gets a further signer, as an earlier check found it. */
  readonly contentDigest?: string;
}

export interface EncryptParams {
  /** "BASE-64" makes a PEM file, anything else a DER file. */
  readonly fileEncoding?: string;
  /** "ZODE_R3412_2015_M" or "ZODE_R3412_2015_K"; anything else is ZODE_28147. */
  readonly encryptionAlgorithm?: string;
}

/** One file that an operation made or kept. */
export interface ResultFileInfo extends FileInfo {
  /** What the check of a new signature found out. */
  readonly signProps?: readonly SignerProps[];
  /** The result list shows it, and the deletion of sources spares it. */
  readonly isFinal?: boolean;
  /** The document of a detached signature. */
  readonly isOriginalFile?: boolean;
  /** A power of attorney, or a signature of one. */
  readonly isMCHD?: boolean;
  /** A second one, in the documents folder. */
  readonly isCopy?: boolean;
}

/** What one step on a file gives. */
export interface StepResult {
  /** What was made comes first. Sources that are to be deleted are left out: whoever runs the steps deletes them. */
  readonly files: readonly ResultFileInfo[];
  /** What went wrong once they were made, and takes nothing from them. */
  readonly remark?: ErrorMsg;
}
