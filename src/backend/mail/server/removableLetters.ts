import type { ComparedMessage } from '../../database/messages/unsettledMessages';

/**
 * Returns the letters to delete here because the server no longer has them; `shown` holds the UIDs that it has. Leaves out
 * letters whose only copy is here, letters that are being moved, and letters that arrived after the folder was opened.
 */
export const removableLetters = (
  stored: readonly ComparedMessage[],
  shown: ReadonlySet<number>,
  uidNext: number,
): ComparedMessage[] =>
  stored.filter(({ UID, isMirror }) => isMirror === 1 && UID !== null && UID < uidNext && !shown.has(UID));
