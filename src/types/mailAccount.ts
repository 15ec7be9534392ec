import type { SpecialFolderInfo } from './mailFolder';
import type { MailingSettings, MailProcessingRule } from './mailRules';
import type { PkiItem } from './pkiItem';

/** A row of the table `MailAccount`. Boolean settings are 0 or 1. */
export interface MailAccountProfile {
  readonly id: number;
  readonly email: string | null;
  /** Login name for the mail servers, if it is not the e-mail address. */
  readonly login: string | null;
  readonly password: string | null;
  /** Sender name in outgoing letters. */
  readonly name: string | null;
  readonly photo: string | null;
  /**
   * Age limit for downloaded letters in seconds; 0 for no limit. A sync stops only after many older letters in a row, and these
   * are stored all the same.
   */
  readonly syncPeriod: number | null;
  /** "imap" or "pop". */
  readonly incomeProtocol: string | null;
  /** Host of the incoming server, for POP3 too. */
  readonly imapServer: string | null;
  readonly imapPort: number | null;
  readonly imapConnectionType: string | null;
  readonly smtpServer: string | null;
  readonly smtpPort: number | null;
  readonly smtpConnectionType: string | null;
  /** Certificate that signs outgoing letters: a `PkiItem` as JSON. */
  readonly certificate: string | null;
  readonly addSignInfoToLetters: number | null;
  readonly addElectronicSign: number | null;
  readonly emailMatchingForIncoming: number | null;
  readonly emailMatchingForYours: number | null;
  readonly encryptOutgoingLetters: number | null;
  readonly encryptOutgoingForMyself: number | null;
  /** Stores received encrypted letters in decrypted form. */
  readonly inDecryptedForm: number | null;
  readonly inEncryptedForm: number | null;
  readonly imagesDisplay: number | null;
  readonly lettersGrouping: number | null;
  readonly markAsRead: number | null;
  readonly newLetterNotification: number | null;
  readonly sendCancel: string | null;
  readonly noticeDelivery: number | null;
  readonly noticeRead: number | null;
  /** Whether to send read receipts: "request" (ask the user), "always" or "never". */
  readonly sendNoticeRead: string | null;
  /** List of `MailSignature` as JSON. */
  readonly signParams: string | null;
  readonly hideReports: number | null;
  readonly eraseMailFromServer: number | null;
  /** `MailAccountParams` as JSON. */
  readonly otherParams: string | null;
  /** 1 if the account was removed, but the letters saved on this computer were kept. */
  readonly inactive: number | null;
  /** Number of consecutive failed connections. Only a rejected login raises it above 2, see `FAILURES_UNTIL_LEFT_OUT`. */
  readonly errorCount: number | null;
}

/** Account data in the column `otherParams`. Several modules write it: each must change only its own key and keep the others. */
export interface MailAccountParams {
  readonly mailProcessingRules?: readonly MailProcessingRule[];
  readonly mailingsSettings?: readonly MailingSettings[];
  readonly mailDefaultFolders?: Readonly<Record<string, SpecialFolderInfo>>;
  readonly capabilityCreateSpecialUse?: boolean;
}

interface MailServer {
  readonly server?: string;
  /** A decimal number as text. */
  readonly port?: string;
  /** One of the texts in `ENCRYPTIONS`. */
  readonly encryption?: string;
}

/** A mail account as the window edits it. The database stores it as a `MailAccountProfile`. */
export interface MailAccountRecord {
  /** Undefined until the account is stored. */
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

/** A text that is added at the end of outgoing letters. */
export interface MailSignature {
  readonly id: string;
  readonly name: string;
  readonly signTextHtml: string;
  /** The text is unchanged output of this program's editor, so it has no hidden parts that must be removed before editing. */
  readonly isTextSeen?: boolean;
  readonly default?: boolean;
  /** Places the signature above the quoted text of a reply. */
  readonly addBeforeText?: boolean;
}
