import type { DocumentFileEntry } from './documents';
import type { FileInfo } from './fileInfo';
import type { StampAreaSettings } from './pdfStamp';
import type { PkiItem } from './pkiItem';
import type { TimestampSettings } from './processing';

/** A named set of signing, encryption and output settings. Missing settings count as off or empty. */
export interface SignProfile {
  /** Id of the database row; undefined if the profile is not stored yet. */
  readonly id?: number;
  readonly profileName?: string;
  /** The database may contain "CMS" for "CAdES-BES", and "CAdES" for "CAdES-XLT1". Both are converted in the window. */
  readonly signatureStandard?: string;
  /** "DER", or "PEM" for Base64 text. */
  readonly signatureEncoding?: string;
  readonly signType?: 'attached' | 'detached';
  /** Without the dot. */
  readonly signatureExtension?: string;
  /** Encoding of encrypted files: "DER" or "BASE-64". */
  readonly fileEncoding?: string;
  readonly encryptionAlgorithm?: string;
  readonly operationSign?: boolean;
  readonly operationArchiving?: boolean;
  readonly operationEncryption?: boolean;
  /** Not used, but part of the stored format, so it is kept when the profile is saved. */
  readonly operationDecryption?: boolean;
  /** Saves the results in `selectedPath`. */
  readonly isPathToSave?: boolean;
  readonly selectedPath?: string;
  /** Not used, but part of the stored format, so it is kept when the profile is saved. */
  readonly operationSave?: boolean;
  /** Also saves copies of the results in the Archive, the user's folder of documents. */
  readonly operationCopy?: boolean;
  readonly deleteSourceFiles?: boolean;
  readonly separateArchivesForSignResults?: boolean;
  readonly isAddStampToPdf?: boolean;
  readonly settingsCMS?: TimestampSettings;
  readonly settingsCAdES?: TimestampSettings;
  /** Not used, but part of the stored format, so it is kept when the profile is saved. */
  readonly profileSaved?: boolean;
  /** An empty object if no certificate is chosen. */
  readonly selectedCertificateOfSign?: PkiItem;
  readonly selectedCertificatesOfEncryption?: readonly PkiItem[];
  /** Settings of the printed stamp. Its image is not stored, because it is drawn for each signature. */
  readonly imageArea?: StampAreaSettings;
  /** Power of attorney that is copied beside the signatures. `id` is the path of the file. */
  readonly MCHD?: FileInfo & { readonly id?: string };
  /** Detached signatures of the power of attorney. */
  readonly MCHDSigns?: readonly DocumentFileEntry[];
}
