import type { ListResponse } from 'imapflow';

/** The usual special folders. Every mailbox has them, and the library recognises their names in many languages. */
const USUAL = new Set(['\\Sent', '\\Drafts', '\\Trash']);

/**
 * Returns a check whether the special use of a folder is reliable. If the server does not mark it, the library guesses it by the
 * name. A guess counts only for top-level folders (not "Clients/Sent"), and only for the `USUAL` ones if the server marks others.
 */
export function createSpecialUseCheck(listed: readonly ListResponse[]): (folder: ListResponse) => boolean {
  const isMarked = ({ specialUse, specialUseSource }: ListResponse) =>
    Boolean(specialUse) && specialUseSource === 'extension';
  const marksNone = !listed.some(isMarked);
  return (folder) => {
    const { specialUse = '', parentPath = '' } = folder;
    if (isMarked(folder)) return true;
    return (marksNone || USUAL.has(specialUse)) && ['', 'INBOX'].includes(parentPath.toUpperCase());
  };
}
