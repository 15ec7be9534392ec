import type { MailError } from '../connection/MailError';
import type { LetterSource } from '../mime/LetterSource';

/** `path` is the name on the server, in modified UTF-7. `flags` is a bit mask (see `flags.ts`). */
export interface ServerFolder {
  readonly path: string;
  readonly flags: number;
}

/** If `uidNext` has changed, there are new letters. If the MODSEQ has changed, there are changes of any kind. */
export interface FolderNumbers {
  readonly uidNext: number;
  readonly uidValidity: number;
  /** 0 if the server keeps no MODSEQ for the folder. */
  readonly highestModSeqValue: bigint;
}

export interface FolderStatus extends FolderNumbers {
  /** The flags that the folder can store. The server silently drops all others. */
  readonly keptFlags: number;
}

export interface ServerMessage {
  readonly uid: number;
  readonly flags: number;
}

/** Properties by which a letter can be recognised. */
export interface MessageIdentity extends ServerMessage {
  /** Empty when the letter has none. */
  readonly messageId: string;
  readonly size: number;
}

export interface FolderChanges {
  /** Sorted by UID. */
  readonly modifiedOrAddedMessages: readonly ServerMessage[];
  readonly vanishedMessages: readonly number[];
}

/** The UID of a letter that was moved or appended. Zeros if the server does not report it; then search for the letter. */
export interface NewPlace {
  readonly uid: number;
  /** `uid` is valid only under this UIDVALIDITY. */
  readonly uidValidity: number;
}

/** The new UIDs of many letters, by their old UIDs. Letters whose new UID the server does not report are missing. */
export type NewPlaces = ReadonlyMap<number, NewPlace>;

export type FetchedLetter = { readonly uid: number } & (LetterSource | { readonly error: MailError });

export type StoreFlagsKind = 'StoreFlagsKindAdd' | 'StoreFlagsKindSet' | 'StoreFlagsKindRemove';
