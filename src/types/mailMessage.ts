import type { PkiItem } from './pkiItem';

/** Whoever has signed a letter. */
export interface LetterSigner extends PkiItem {
  /** Others whose signatures stand beside his. */
  readonly cosigners?: readonly PkiItem[];
  /** Differs where his letters bring along different `issuers`, which are not stored. Unknown for letters of earlier versions. */
  readonly issuersMark?: string;
}

/** A letter as the window works with it: made from a stored row, or empty for one that is being written. */
export interface MailMessage {
  /** The stored row's id; 0 for a letter that was never stored. */
  readonly id: number;
  readonly threadId: number;
  /** ISO text. */
  readonly Date: string | null;
  readonly Subject: string | null;
  readonly From: string | null;
  readonly Reply_To: readonly string[];
  /** Each a bare address, or a name and the address in angle brackets. */
  readonly To?: readonly string[];
  readonly Cc: readonly string[];
  readonly Bcc: readonly string[];
  readonly Message_ID: string | null;
  readonly Folder_ID: number;
  readonly In_Reply_To: string | null;
  readonly References: readonly string[];
  readonly attributesId: number;
  /** The plain text: the whole of a draft, the beginning of any other letter. */
  readonly preview: string;
  readonly isRemoved: boolean;
  /** The account's id. */
  readonly profileId: number;
  readonly tag: string;
  readonly groupName: readonly string[];
  readonly groupEmails: readonly string[];
  readonly chosenGroupId?: number | string;
  readonly isViewed: boolean;
  /** The letter came encrypted, whether or not it could be opened. */
  readonly isDecrypted: boolean;
  readonly decryptStatus: boolean;
  readonly reDecrypted?: boolean;
  readonly isSigned: boolean;
  readonly verifyStatus: boolean;
  readonly signingTime: string;
  readonly verifyTime: string;
  readonly reVerifyed?: boolean;
  /** Certificates or revocation lists have come or gone since it was opened. */
  readonly isOutdated?: boolean;
  /** The letter is being checked or opened now. */
  readonly isBeingChecked?: boolean;
  /** Why the last check could not be made. */
  readonly checkFailure?: string;
  /** How many attachments it has. */
  readonly containFiles: number;
  readonly profilePhoto: string;
  readonly certificate?: LetterSigner;
  /** HTML from outside. */
  readonly content: string | null;
  /** How many letters the conversation has, when the letter was read together with it. */
  readonly chainLength?: number | null;
  readonly enableDeliveryReport: boolean;
  readonly recipientsOfDeliveryReport?: string | null;
  readonly enableReadReport: boolean;
  readonly recipientsOfReadReport?: string | null;
  /** The sender asks to be told when the letter is read. */
  readonly sendReadReceipt: boolean;
  /** The letter itself tells that another was read. */
  readonly mailRead: boolean;
  /** Its only copy is on this device. */
  readonly localMessage: boolean;
  /** Only until its server gets it: it was written here a moment ago. */
  readonly isUnfiled?: boolean;
}

/** What is known of a letter that somebody begins to write. */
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
