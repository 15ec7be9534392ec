import type { ComparedMessage } from '../../database/messages/unsettledMessages';

/**
 * Which of a folder's stored letters a synchronisation may remove, when the server shows these numbers of theirs: never the
 * only copy of a letter, nor one on its way elsewhere, nor one that came after the folder was opened.
 */
export const removableLetters = (
  stored: readonly ComparedMessage[],
  shown: ReadonlySet<number>,
  uidNext: number,
): ComparedMessage[] =>
  stored.filter(({ UID, isMirror }) => isMirror === 1 && UID !== null && UID < uidNext && !shown.has(UID));
