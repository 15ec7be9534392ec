import type { ListResponse } from 'imapflow';

/** Special folders that mailboxes usually have. The library knows their names in many languages, so its guess is reliable. */
const USUAL = new Set(['\\Sent', '\\Drafts', '\\Trash']);

/**
 * Returns a check whether the special use of a folder is reliable. It is if the server marks the folder. If the library has
 * guessed it from the name, it counts only at the top level and directly in INBOX (not for "Clients/Sent"). If the server marks
 * any other folder, only guesses for `USUAL` folders count.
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
