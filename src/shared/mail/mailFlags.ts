import { FolderFlag, MessageFlag } from '../../constants';
import type { FolderKinds } from '../../types/mailFolder';
import type { ParsedFlags } from '../../types/messagePreview';

/** Properties of a letter, and the bit of its flags that each one stands for. */
export const FLAG_BITS = {
  isViewed: MessageFlag.MessageFlagSeen,
  isAnswered: MessageFlag.MessageFlagAnswered,
  isFlagged: MessageFlag.MessageFlagFlagged,
  isDeleted: MessageFlag.MessageFlagDeleted,
  isDraft: MessageFlag.MessageFlagDraft,
  isMDNSent: MessageFlag.MessageFlagMDNSent,
  isForwarded: MessageFlag.MessageFlagForwarded,
  isSubmitPending: MessageFlag.MessageFlagSubmitPending,
  isSubmitted: MessageFlag.MessageFlagSubmitted,
} as const satisfies Record<keyof ParsedFlags, number>;

const FIELDS = Object.entries(FLAG_BITS) as [keyof ParsedFlags, number][];

/** Adds the nine flag properties to a letter. Changes the record itself, because lists contain many letters. */
export function parseFlags<Row extends { readonly allFlags?: number | null }>(
  row: Row,
): asserts row is Row & ParsedFlags {
  const flags = row.allFlags ?? 0;
  const fields = row as Row & ParsedFlags;
  for (const [field, bit] of FIELDS) (fields as ParsedFlags)[field] = flags & bit ? 1 : 0;
}

/**
 * Returns `newFlagValues` with one bit changed. If `flagVal` is undefined, the bit is copied from `oldFlags`. A truthy value,
 * such as true or 1, sets it, and any other value clears it.
 */
export function applyFlag(
  flagVal: unknown,
  bitToCheck: number,
  newFlagValues: number,
  oldFlags: number,
): number {
  const isSet = flagVal === undefined ? (oldFlags & bitToCheck) !== 0 : Boolean(flagVal);
  return isSet ? newFlagValues | bitToCheck : newFlagValues & ~bitToCheck;
}

/** Returns the `FolderFlag` bits of the kinds that are true. */
export const parsedFlagsToFlags = (kinds: FolderKinds): number =>
  Object.entries(kinds).reduce(
    (flags, [kind, isOn]) => (isOn ? flags | FolderFlag[`FolderFlag${kind as keyof FolderKinds}`] : flags),
    0,
  );
