import type { ParsedFlags } from './messagePreview';

/** New flags of one letter: true sets a bit, an absent switch leaves it, any other value clears it. */
export interface FlagChange extends Partial<Record<keyof ParsedFlags, boolean | number | null>> {
  readonly accountId: number;
  readonly folderId: number;
  readonly previewId: number;
}

/** Where a letter is moved to. */
export interface MoveTarget {
  readonly folderId: number;
  /** The letter's only copy is here from now on. */
  readonly makeLocal?: boolean;
  /** The letter's number in the new folder, when the server has told it. */
  readonly UID?: number;
  readonly popUID?: string;
}

export interface MoveInfo {
  readonly id: number;
  readonly localMessage: number | null;
}

/** What is known of letters that shall be moved, in the order asked. */
export interface MovesInfo {
  readonly resultInfos: MoveInfo[];
  /** Letters that are not stored. */
  readonly idsWithErrors: number[];
}

/** Which letter stands behind an id, and where. */
export interface MessagePlace {
  readonly id: number;
  readonly folderId: number;
  readonly threadId: number | null;
  readonly messageId: string | null;
  /** The account of the folder; null when the folder is gone. */
  readonly accountId: number | null;
}
