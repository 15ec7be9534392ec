import type { ListResponse } from 'imapflow';

/** Every mailbox has them, and what they are for shows in any language. */
const USUAL = new Set(['\\Sent', '\\Drafts', '\\Trash']);

/**
 * The library guesses from its name what a folder is for when the server marks none for the purpose. That counts for the usual
 * ones, and for all where the server marks no folder at all; never for folders within others: "Clients/Sent" is one of many.
 */
export function purposesKnownBy(listed: readonly ListResponse[]): (folder: ListResponse) => boolean {
  const isMarked = ({ specialUse, specialUseSource }: ListResponse) =>
    Boolean(specialUse) && specialUseSource === 'extension';
  const marksNone = !listed.some(isMarked);
  return (folder) => {
    const { specialUse = '', parentPath = '' } = folder;
    if (isMarked(folder)) return true;
    return (marksNone || USUAL.has(specialUse)) && ['', 'INBOX'].includes(parentPath.toUpperCase());
  };
}
