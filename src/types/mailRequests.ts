import type { FileFacts } from './fileInfo';
import type { MailAccountRecord } from './mailAccount';
import type { FolderKinds, MailFolder } from './mailFolder';
import type { MailMessage } from './mailMessage';
import type { PkiItem } from './pkiItem';

/** A stored letter, named by whoever shows it. Letters move meanwhile: only `id` is sure. */
export interface MessageRef {
  readonly id: number;
  readonly folderId: number;
  readonly accountId: number;
  /** The letter's Message-ID. */
  readonly messageId: string | null;
  readonly threadId?: number;
}

export interface MoveMessagesRequest {
  readonly accountId: number;
  readonly messagesToMove: readonly MessageRef[];
  readonly targetFolderId: number;
  /** Of several labels of a letter the one under which the user sees it: the others stay. */
  readonly shownFolderId?: number;
  /** The letters' folder is about to go: they stay without one. */
  readonly isFolderNotExist?: boolean;
}

export interface MoveBetweenAccountsRequest {
  readonly previewIds: readonly number[];
  readonly targetAccountId: number;
  readonly targetFolderId: number;
  readonly sourceAccountId: number;
  readonly sourceFolderId: number;
}

export interface DeleteMessagesRequest {
  readonly accountId: number;
  /** The folder in which the user deletes them. */
  readonly folderId: number;
  readonly messagesToRemove: readonly MessageRef[];
}

/** An attachment of a letter to be written: `content` (Base64) or, when it is empty, the file at `path`. */
export interface MessageAttachmentInput {
  readonly name: string;
  readonly content?: string;
  readonly path?: string;
  /** What was at `path` when it was attached: nothing else goes out in its place. */
  readonly attached?: FileFacts;
  /** Of a picture that the letter's text shows as "cid:" and this id. */
  readonly contentId?: string;
}

export interface HiddenRecipient {
  /** As it stands in `Bcc`. */
  readonly recipient: string;
  readonly certificates: readonly PkiItem[];
}

/** A letter that is being written, as the window had it a few seconds ago. */
export interface UnfinishedLetter {
  /** Of its tab. */
  readonly key: string;
  readonly letter: string;
  /** Its files and what it quotes; empty if the end came before all of that was stored. */
  readonly enclosed: string;
}

/** What is to be noted of it: the letter, a part of what is enclosed, or both. The rest stays as it was noted before. */
export interface UnfinishedNote {
  readonly key: string;
  readonly letter?: string;
  readonly enclosed?: { readonly part: number; readonly text: string; readonly isLast: boolean };
}

/** A letter to be sent or kept as a draft. */
export interface SendMessageParams {
  /** That of its tab; a letter that a service has ordered has that of the order. */
  readonly key?: string;
  readonly message: MailMessage;
  readonly attaches?: readonly MessageAttachmentInput[];
  readonly sign: boolean;
  /** The hash of the certificate that the user signs with. Changes of an account are shown before they are stored. */
  readonly signer?: string;
  readonly encrypted: boolean;
  /** The certificates that the letter is encrypted for. */
  readonly recipients?: readonly PkiItem[];
  /** Whoever of `Bcc` gets an encrypted copy of his own: an envelope names everybody who can open it. */
  readonly hiddenRecipients?: readonly HiddenRecipient[];
  readonly isDraft: boolean;
  /** Of a draft: the stored letters that it quotes. They stand in its text only when it goes out. */
  readonly quotedIds?: readonly number[];
  /** Of a draft: the letter goes out next. It is stored here at once, and nobody waits for a server. */
  readonly isBeingSent?: boolean;
}

/** A folder as its account lists it, with its kinds as switches. */
export interface ListedFolder extends MailFolder {
  readonly parsedFlags: FolderKinds;
}

/** An account while it is set up: what its incoming server is asked with, and the folders to be created there. */
export type MailConnectionForm = Pick<
  MailAccountRecord['mailAccountConnectionParams'],
  'mail' | 'login' | 'password' | 'incoming' | 'mailFolders'
>;
