import type { ErrorMsg } from './errors';
import type { FileInfo } from './fileInfo';
import type { SignerProps } from './signatures';

/**
 * Services used for signing. `timestampOnSign` and `timestampOnData` only apply to CAdES-BES signatures, because the other
 * formats always contain their time stamps.
 */
export interface TimestampSettings {
  readonly timestampOnSign?: boolean;
  readonly timestampOnData?: boolean;
  /** URLs of the time stamp service and the OCSP service. */
  readonly TSP?: string;
  readonly OCSP?: string;
  /** Uses the proxy for the time stamp service, not for OCSP. */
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
  /** Without the dot. */
  readonly signatureExtension?: string;
  readonly signType?: 'attached' | 'detached';
  readonly settingsCMS: TimestampSettings;
  readonly settingsCAdES?: TimestampSettings;
  /** Path of the signed document, if a signature is added to a detached signature file. */
  readonly originalFile?: string;
  /** Digest of the signed document from an earlier check, in hex. If the document has changed since, no signature is added. */
  readonly contentDigest?: string;
}

export interface EncryptParams {
  /** "BASE-64" makes a PEM file, anything else a DER file. */
  readonly fileEncoding?: string;
  /** "ZODE_R3412_2015_M" or "ZODE_R3412_2015_K"; anything else is ZODE_28147. */
  readonly encryptionAlgorithm?: string;
}

/** A file that an operation created, or its unchanged source file. */
export interface ResultFileInfo extends FileInfo {
  /** Result of checking the new signature. */
  readonly signProps?: readonly SignerProps[];
  /**
   * The file is a final result, not an intermediate file: it is listed in the result tab, and not deleted with the source files.
   */
  readonly isFinal?: boolean;
  /** The document of a detached signature. */
  readonly isOriginalFile?: boolean;
  /** A power of attorney or its detached signature. */
  readonly isMCHD?: boolean;
  /** An additional copy in the Archive, the user's folder of documents. */
  readonly isCopy?: boolean;
}

/** Result of signing or encrypting one file. */
export interface StepResult {
  /**
   * New files first, then the document of a detached signature or the source file. The source file may be missing, for example
   * because the caller will delete it.
   */
  readonly files: readonly ResultFileInfo[];
  /** A problem that occurred after the files were created. They can be used all the same. */
  readonly remark?: ErrorMsg;
}
