import type { MailError } from '../connection/MailError';
import type { LetterSource } from '../mime/LetterSource';

/** Paths are the server's own, in modified UTF-7; flags are sums of bits (`flags.ts`). */
export interface ServerFolder {
  readonly path: string;
  readonly flags: number;
}

/** Tells whether letters have come, and where a MODSEQ is kept, whether anything has changed. */
export interface FolderNumbers {
  readonly uidNext: number;
  readonly uidValidity: number;
  /** 0 when the server keeps none for the folder. */
  readonly highestModSeqValue: bigint;
}

export interface FolderStatus extends FolderNumbers {
  /** The flags of letters that the folder keeps; others it forgets without a word. */
  readonly keptFlags: number;
}

export interface ServerMessage {
  readonly uid: number;
  readonly flags: number;
}

/** What tells a letter from others. */
export interface MessageIdentity extends ServerMessage {
  /** Empty when the letter has none. */
  readonly messageId: string;
  readonly size: number;
}

export interface FolderChanges {
  /** In rising order. */
  readonly modifiedOrAddedMessages: readonly ServerMessage[];
  readonly vanishedMessages: readonly number[];
}

/** Where a letter has arrived; zeros when the server does not tell it, and then it has to be looked for. */
export interface NewPlace {
  readonly uid: number;
  /** The number holds under this UIDVALIDITY alone. */
  readonly uidValidity: number;
}

/** The same for many letters, by the numbers that they had; those of which the server tells nothing are missing. */
export type NewPlaces = ReadonlyMap<number, NewPlace>;

export type FetchedLetter = { readonly uid: number } & (LetterSource | { readonly error: MailError });

export type StoreFlagsKind = 'StoreFlagsKindAdd' | 'StoreFlagsKindSet' | 'StoreFlagsKindRemove';
