import type { FileInfo, DateOrIso } from '../../../types/fileInfo';
import type { JournalEntry } from '../../../types/journal';
import type { LetterSigner } from '../../../types/mailMessage';
import type { PkiItem } from '../../../types/pkiItem';
import type { SignerProps } from '../../../types/signatures';

export type ReportedFile = Partial<Pick<FileInfo, 'name' | 'extname' | 'birthtime' | 'size'>> & {
  readonly signProps?: readonly SignerProps[];
};

/** A letter with the result of its signature check. */
export interface ReportedLetter {
  readonly Subject?: string;
  readonly From?: string;
  readonly Date?: DateOrIso;
  readonly signingTime?: DateOrIso;
  /** The signature matches the letter. */
  readonly verifyStatus?: boolean;
  /** Why the signature could not be checked. */
  readonly checkFailure?: string;
  readonly certificate?: LetterSigner;
}

export type ReportedCertificate = PkiItem & { readonly chain?: readonly PkiItem[] };

/** A power of attorney and its schema as object trees: attributes under "$", text under "_". */
export interface ReportedMchd {
  readonly xmlObject?: object;
  readonly xsdObject?: object;
}

/** Contents of a report. Each property that is set adds a section. */
export interface ReportDocumentProps {
  readonly selectedFile?: ReportedFile;
  readonly selectedMessage?: ReportedLetter;
  readonly selectedCert?: ReportedCertificate;
  /** Printed in this order. */
  readonly sortedEntries?: readonly JournalEntry[];
  readonly MCHDParams?: {
    readonly MCHD: ReportedMchd;
    /** Signatures in separate files. */
    readonly signs?: readonly ReportedFile[];
  };
}
