import type { LocalContact } from './contacts';
import type { FileInfo } from './fileInfo';
import type { MailAttachmentEntry } from './messageAttachment';
import type { PkiItem } from './pkiItem';
import type { TimestampSettings } from './processing';
import type { SignerProps } from './signatures';

/** Verdict on one signer of a listed file. If the check itself failed, the file has a single record with `verifyError`. */
export type RowSignProps = SignerProps & { readonly verifyError?: boolean };

/**
 * A machine-readable power of attorney. The XML document and its schema are parsed into objects: attributes under "$", text under
 * "_".
 */
export interface PowerOfAttorney {
  /** `id` is the path of the file. */
  readonly fileInfo: FileInfo & { readonly id?: string };
  readonly xmlObject?: object;
  /** Schema that the document satisfies; undefined if no known schema fits. */
  readonly xsdObject?: object;
}

/** One file in a list of the documents screens. */
export interface DocumentFileEntry extends Partial<Omit<FileInfo, 'path' | 'name'>> {
  /**
   * Identifies the row in its list: the path of the file, or the `previewId` and the relative path of a stored attachment.
   * Files that are still being downloaded from a web service have their index.
   */
  readonly id: string;
  readonly path: string;
  readonly name: string;
  /** One record for each signer; undefined until the file was checked. */
  readonly signProps?: readonly RowSignProps[];
  /**
   * Path of the document that the user chose for this detached signature. If set, the program does not search for the document.
   */
  readonly chosenDocument?: string;
  /** Undefined until the file was read; `null` if it is no power of attorney. */
  readonly xmlProps?: PowerOfAttorney | null;
  readonly isFinal?: boolean;
  readonly isOriginalFile?: boolean;
  readonly isMCHD?: boolean;
  readonly isCopy?: boolean;

  /** The file was taken from an encrypted file or letter, so new letters with it are encrypted by default. */
  readonly wasEncrypted?: boolean;

  /** Database ids of a stored attachment and of its letter. Undefined for all other files, even for copies of attachments. */
  readonly attachmentId?: number;
  readonly previewId?: number;
  /** Attachments only: the content from the database, or empty if it is stored as a file. */
  readonly content?: string | null;
  readonly contentId?: string | null;
  readonly contentType?: string | null;
  /** The letter of an attachment. `Subject` repeats its subject, because lists are sorted by properties of the row itself. */
  readonly sourceMessageInfo?: MailAttachmentEntry['sourceMessageInfo'];
  readonly Subject?: string;
}

/** Settings of one tab for signing, encrypting and saving files. They start as a copy of a `SignProfile`. */
export interface ProcessSettings {
  /** Id of the profile that the settings were copied from, or the name of the web service that opened the tab. */
  readonly signProfile?: string;
  readonly signatureStandard?: string;
  readonly signatureEncoding?: string;
  readonly signType?: 'attached' | 'detached';
  readonly signatureExtension?: string;
  readonly settingsCMS?: TimestampSettings;
  readonly settingsCAdES?: TimestampSettings;
  readonly fileEncoding?: string;
  readonly encryptionAlgorithm?: string;
  /** Also saves copies of the results in the Archive, the user's folder of documents. */
  readonly resultFilesCreateCopy?: boolean;
  /** Folder for the results; empty to save them beside the source files. */
  readonly pathToSaveFile?: string;
  readonly deleteSourceFiles?: boolean;
  readonly separateArchivesForSignResults?: boolean;
  readonly isAddStampToPdf?: boolean;
  readonly MCHD?: PowerOfAttorney;
  readonly MCHDSigns?: readonly DocumentFileEntry[];
  readonly signCertificate?: PkiItem;
  /** Recipients that the user chose by certificate. */
  readonly encryptCertificates?: readonly PkiItem[];
  /** Recipients that the user chose as contacts. Their certificates are looked up when the files are encrypted. */
  readonly contacts?: readonly LocalContact[];
  /** Not used. PINs, by the name of the key container. */
  readonly pin?: Readonly<Record<string, string>>;
}
