import type { SpecialFolderInfo } from './mailFolder';
import type { MailingSettings, MailProcessingRule } from './mailRules';
import type { PkiItem } from './pkiItem';

/** A row of the table `MailAccount`. Switches are 0 or 1. */
export interface MailAccountProfile {
  readonly id: number;
  readonly email: string | null;
  /** Name for the servers when it differs from the address. */
  readonly login: string | null;
  readonly password: string | null;
  /** The sender's name in letters. */
  readonly name: string | null;
  readonly photo: string | null;
  /** How far back letters are kept, in seconds; 0 for all. */
  readonly syncPeriod: number | null;
  /** "imap" or "pop". */
  readonly incomeProtocol: string | null;
  /** The incoming server, also of POP3. */
  readonly imapServer: string | null;
  readonly imapPort: number | null;
  readonly imapConnectionType: string | null;
  readonly smtpServer: string | null;
  readonly smtpPort: number | null;
  readonly smtpConnectionType: string | null;
  /** JSON text of the `PkiItem` with which the account signs. */
  readonly certificate: string | null;
  readonly addSignInfoToLetters: number | null;
  readonly addElectronicSign: number | null;
  readonly emailMatchingForIncoming: number | null;
  readonly emailMatchingForYours: number | null;
  readonly encryptOutgoingLetters: number | null;
  readonly encryptOutgoingForMyself: number | null;
  /** Letters that came encrypted are kept in decrypted form. */
  readonly inDecryptedForm: number | null;
  readonly inEncryptedForm: number | null;
  readonly imagesDisplay: number | null;
  readonly lettersGrouping: number | null;
  readonly markAsRead: number | null;
  readonly newLetterNotification: number | null;
  readonly sendCancel: string | null;
  readonly noticeDelivery: number | null;
  readonly noticeRead: number | null;
  /** "request", "always" or "never". */
  readonly sendNoticeRead: string | null;
  /** JSON text of the mail signatures. */
  readonly signParams: string | null;
  readonly hideReports: number | null;
  readonly eraseMailFromServer: number | null;
  /** JSON text of `MailAccountParams`. */
  readonly otherParams: string | null;
  /** 1 for a removed account of which the saved letters are kept. */
  readonly inactive: number | null;
  /** Failed connections in a row. */
  readonly errorCount: number | null;
}

/** What an account keeps besides its columns. Several places write their own key and must leave the others alone. */
export interface MailAccountParams {
  readonly mailProcessingRules?: readonly MailProcessingRule[];
  readonly mailingsSettings?: readonly MailingSettings[];
  readonly mailDefaultFolders?: Readonly<Record<string, SpecialFolderInfo>>;
  readonly capabilityCreateSpecialUse?: boolean;
}

interface MailServer {
  readonly server?: string;
  /** A decimal number. */
  readonly port?: string;
  /** Connection label, as the user chose it. */
  readonly encryption?: string;
}

/** A mail account as the interface edits it. */
export interface MailAccountRecord {
  /** Absent until the account is stored. */
  readonly id?: number;
  readonly mailAccountConnectionParams: {
    readonly mail: string;
    readonly password?: string;
    readonly name?: string;
    readonly login?: string;
    readonly syncPeriod?: number;
    readonly incoming: MailServer & { readonly protocol?: string };
    readonly outgoing: MailServer;
    readonly errorCount?: number;
    readonly mailFolders?: Readonly<Record<string, SpecialFolderInfo>>;
    readonly capabilityCreateSpecialUse?: boolean;
  };
  readonly mailAccountSafetyParams: {
    readonly certificate?: PkiItem;
    readonly addSignInfoToLetters?: boolean;
    readonly addElectronicSign?: boolean;
    readonly emailMatchingForIncoming?: boolean;
    readonly emailMatchingForYours?: boolean;
    readonly encryptOutgoingLetters?: boolean;
    readonly encryptOutgoingForMyself?: boolean;
    readonly inDecryptedForm?: boolean;
    readonly inEncryptedForm?: boolean;
    readonly eraseMailFromServer?: boolean;
  };
  readonly mailAccountCommonParams?: {
    readonly imagesDisplay?: boolean;
    readonly lettersGrouping?: boolean;
    readonly markAsRead?: boolean;
    readonly newLetterNotification?: boolean;
    readonly sendCancel?: string;
    readonly noticeDelivery?: boolean;
    readonly noticeRead?: boolean;
    readonly sendNoticeRead?: string;
    readonly hideReports?: boolean;
  };
  readonly mailAccountSignParams?: readonly MailSignature[];
  readonly mailProcessingRules?: readonly MailProcessingRule[];
  readonly mailAccountMailings?: readonly MailingSettings[];
}

/** A text that ends the letters of an account. */
export interface MailSignature {
  readonly id: string;
  readonly name: string;
  readonly signTextHtml: string;
  /** The text is as an editor of this program has handed it over: the user has seen all of it. */
  readonly isTextSeen?: boolean;
  readonly default?: boolean;
  /** Stands above the quoted text of a reply. */
  readonly addBeforeText?: boolean;
}
