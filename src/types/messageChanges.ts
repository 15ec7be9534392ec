import type { ParsedFlags } from './messagePreview';

/** New flags of a letter: true or 1 sets a flag, undefined keeps it, any other value clears it. */
export interface FlagChange extends Partial<Record<keyof ParsedFlags, boolean | number | null>> {
  readonly accountId: number;
  readonly folderId: number;
  readonly previewId: number;
}

export interface MoveTarget {
  readonly folderId: number;
  /** Marks the letter as stored only on this computer. */
  readonly makeLocal?: boolean;
  /** UID of the letter in the new folder, if the server has reported it. */
  readonly UID?: number;
  readonly popUID?: string;
}

export interface MoveInfo {
  readonly id: number;
  readonly localMessage: number | null;
}

/** The letters to be moved, in the order of the request. */
export interface MovesInfo {
  readonly resultInfos: MoveInfo[];
  /** Ids for which no letter is stored. */
  readonly idsWithErrors: number[];
}

/** Current location of a stored letter. */
export interface MessagePlace {
  readonly id: number;
  readonly folderId: number;
  readonly threadId: number | null;
  readonly messageId: string | null;
  /** Account of the folder; null if the folder is deleted. */
  readonly accountId: number | null;
}
