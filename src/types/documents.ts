import type { LocalContact } from './contacts';
import type { FileInfo } from './fileInfo';
import type { MailAttachmentEntry } from './messageAttachment';
import type { PkiItem } from './pkiItem';
import type { TimestampSettings } from './processing';
import type { SignerProps } from './signatures';

/** What a check of a file left on its row: one record for each signer, or the one that says that the check failed. */
export type RowSignProps = SignerProps & { readonly verifyError?: boolean };

/** A power of attorney with its document and schema as object trees: attributes under "$", text under "_". */
export interface PowerOfAttorney {
  /** Its id is its path. */
  readonly fileInfo: FileInfo & { readonly id?: string };
  readonly xmlObject?: object;
  /** The schema that the document satisfies; absent when its kind is not known. */
  readonly xsdObject?: object;
}

/** One file in a list of the documents screens. */
export interface DocumentFileEntry extends Partial<Omit<FileInfo, 'path' | 'name'>> {
  /** Tells the row in ticks, selections and trees: the path, or the id that a web service gave. */
  readonly id: string;
  readonly path: string;
  readonly name: string;
  /** Absent until the file was checked. */
  readonly signProps?: readonly RowSignProps[];
  /** The document that the user has chosen for a detached signature: no other one may take its place. */
  readonly chosenDocument?: string;
  /** `null` once it was read and is no power of attorney. */
  readonly xmlProps?: PowerOfAttorney | null;
  readonly isFinal?: boolean;
  readonly isOriginalFile?: boolean;
  readonly isMCHD?: boolean;
  readonly isCopy?: boolean;

  /** It has come out of an encrypted file or letter, and must not go out in the clear. */
  readonly wasEncrypted?: boolean;

  /** Of a stored attachment: its own id and that of its letter. Copies of it have none. */
  readonly attachmentId?: number;
  readonly previewId?: number;
  /** Of an attachment: its body as the store holds it, empty when it has a file of its own. */
  readonly content?: string | null;
  readonly contentId?: string | null;
  readonly contentType?: string | null;
  /** The letter that it came with; its subject also by itself, since the list is sorted by it. */
  readonly sourceMessageInfo?: MailAttachmentEntry['sourceMessageInfo'];
  readonly Subject?: string;
}

/** How the files of one tab are signed, encrypted and kept: a copy of a profile that the user changes at will. */
export interface ProcessSettings {
  /** The id of the profile that the tab was opened with, or the name of the web service that has asked for it. */
  readonly signProfile?: string;
  readonly signatureStandard?: string;
  readonly signatureEncoding?: string;
  readonly signType?: 'attached' | 'detached';
  readonly signatureExtension?: string;
  readonly settingsCMS?: TimestampSettings;
  readonly settingsCAdES?: TimestampSettings;
  readonly fileEncoding?: string;
  readonly encryptionAlgorithm?: string;
  /** The documents folder gets copies of the results. */
  readonly resultFilesCreateCopy?: boolean;
  /** Empty for beside the source files. */
  readonly pathToSaveFile?: string;
  readonly deleteSourceFiles?: boolean;
  readonly separateArchivesForSignResults?: boolean;
  readonly isAddStampToPdf?: boolean;
  readonly MCHD?: PowerOfAttorney;
  readonly MCHDSigns?: readonly DocumentFileEntry[];
  readonly signCertificate?: PkiItem;
  /** Recipients who were chosen by their certificates. */
  readonly encryptCertificates?: readonly PkiItem[];
  /** Recipients who were chosen as contacts: a run takes their certificates from the address book. */
  readonly contacts?: readonly LocalContact[];
  /** Key containers whose PIN was refused. */
  readonly pin?: Readonly<Record<string, string>>;
}
