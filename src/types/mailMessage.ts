import type { PkiItem } from './pkiItem';

export interface LetterSigner extends PkiItem {
  /** Certificates of the other signers of the same letter. */
  readonly cosigners?: readonly PkiItem[];
  /**
   * Hash of `issuers`, the CA certificates that came with the letter. They are not stored. A verdict is reused for other letters
   * of the same signer only if they have the same hash. Undefined for letters stored by earlier versions.
   */
  readonly issuersMark?: string;
}

/** A letter in the window: a stored one, or a new one that is being written. */
export interface MailMessage {
  /** Id of the database row; 0 if the letter is not stored. */
  readonly id: number;
  readonly threadId: number;
  /** ISO string. */
  readonly Date: string | null;
  readonly Subject: string | null;
  readonly From: string | null;
  readonly Reply_To: readonly string[];
  /** Each entry is an address, or a name followed by the address in angle brackets. */
  readonly To?: readonly string[];
  readonly Cc: readonly string[];
  readonly Bcc: readonly string[];
  readonly Message_ID: string | null;
  readonly Folder_ID: number;
  readonly In_Reply_To: string | null;
  readonly References: readonly string[];
  readonly attributesId: number;
  /** Plain text of the letter: complete for a draft that is open in a tab, for other letters often only the beginning. */
  readonly preview: string;
  readonly isRemoved: boolean;
  /** Id of the mail account. */
  readonly profileId: number;
  readonly tag: string;
  readonly groupName: readonly string[];
  readonly groupEmails: readonly string[];
  readonly chosenGroupId?: number | string;
  readonly isViewed: boolean;
  /** The letter is encrypted, even if it could not be decrypted. `decryptStatus` tells whether it could. */
  readonly isDecrypted: boolean;
  readonly decryptStatus: boolean;
  readonly reDecrypted?: boolean;
  readonly isSigned: boolean;
  readonly verifyStatus: boolean;
  readonly signingTime: string;
  readonly verifyTime: string;
  readonly reVerifyed?: boolean;
  /** Certificates or revocation lists have changed since the letter was checked, so the verdict may be wrong. */
  readonly isOutdated?: boolean;
  /** The letter is being verified or decrypted now. */
  readonly isBeingChecked?: boolean;
  /** Why the signature could not be checked, as a text for the user. */
  readonly checkFailure?: string;
  /** Number of attachments. */
  readonly containFiles: number;
  readonly profilePhoto: string;
  readonly certificate?: LetterSigner;
  /** HTML of the letter. Untrusted: it must be sanitized before it is shown. */
  readonly content: string | null;
  /** Number of letters in the conversation; undefined if the letter was read without its conversation. */
  readonly chainLength?: number | null;
  readonly enableDeliveryReport: boolean;
  readonly recipientsOfDeliveryReport?: string | null;
  readonly enableReadReport: boolean;
  readonly recipientsOfReadReport?: string | null;
  /** The sender asks for a read receipt, and none was sent yet. Only set for letters that arrived in the inbox. */
  readonly sendReadReceipt: boolean;
  /** The letter is a read receipt that is being sent. False for received read receipts. */
  readonly mailRead: boolean;
  /** The only copy of the letter is on this computer. */
  readonly localMessage: boolean;
  /** The letter was written on this computer and is not yet uploaded to the mail server. */
  readonly isUnfiled?: boolean;
}

/** Initial values of a new letter. */
export interface NewMessageParams
  extends
    Pick<MailMessage, 'profileId'>,
    Partial<
      Pick<
        MailMessage,
        'To' | 'groupName' | 'groupEmails' | 'chosenGroupId' | 'enableDeliveryReport' | 'enableReadReport'
      >
    > {
  readonly Message_ID: string;
}
