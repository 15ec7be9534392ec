import type { DocumentFileEntry } from './documents';
import type { FileInfo } from './fileInfo';
import type { StampAreaSettings } from './pdfStamp';
import type { PkiItem } from './pkiItem';
import type { TimestampSettings } from './processing';

/** A named set of signing, encryption and output settings. What is absent counts as off or empty. */
export interface SignProfile {
  /** The number of its stored row; absent while it has none. */
  readonly id?: number;
  readonly profileName?: string;
  /** "CMS" and "CAdES" stand in profiles of earlier generations for "CAdES-BES" and "CAdES-XLT1". */
  readonly signatureStandard?: string;
  /** "DER", or "PEM" for Base64 text. */
  readonly signatureEncoding?: string;
  readonly signType?: 'attached' | 'detached';
  /** Without its dot. */
  readonly signatureExtension?: string;
  /** Of encrypted files: "DER" or "BASE-64". */
  readonly fileEncoding?: string;
  readonly encryptionAlgorithm?: string;
  readonly operationSign?: boolean;
  readonly operationArchiving?: boolean;
  readonly operationEncryption?: boolean;
  /** Kept as it came; nothing reads it. */
  readonly operationDecryption?: boolean;
  /** The results go into `selectedPath`. */
  readonly isPathToSave?: boolean;
  readonly selectedPath?: string;
  /** Kept as it came; nothing reads it. */
  readonly operationSave?: boolean;
  /** The documents folder gets copies of the results. */
  readonly operationCopy?: boolean;
  readonly deleteSourceFiles?: boolean;
  readonly separateArchivesForSignResults?: boolean;
  readonly isAddStampToPdf?: boolean;
  readonly settingsCMS?: TimestampSettings;
  readonly settingsCAdES?: TimestampSettings;
  /** Kept as it came; nothing reads it. */
  readonly profileSaved?: boolean;
  /** An empty record when none is chosen. */
  readonly selectedCertificateOfSign?: PkiItem;
  readonly selectedCertificatesOfEncryption?: readonly PkiItem[];
  /** The stamp and its pages; without its pictures, which are drawn for each signature. */
  readonly imageArea?: StampAreaSettings;
  /** A power of attorney that goes along with the signatures; its id is its path. */
  readonly MCHD?: FileInfo & { readonly id?: string };
  /** Detached signatures of the principal under that power of attorney. */
  readonly MCHDSigns?: readonly DocumentFileEntry[];
}
