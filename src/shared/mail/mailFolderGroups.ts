import { FolderFlag } from '../../constants/mailFlags';
import type { MailFolder } from '../../types/mailFolder';

type Folder = Pick<MailFolder, 'id' | 'name' | 'flags'>;

/** Returns the folders with this flag, then all folders whose path begins with the path of one of these. */
export function foldersWithFlag<F extends Folder>(flag: number, folders: readonly F[]): F[] {
  const flagged = folders.filter(({ flags }) => ((flags ?? 0) & flag) !== 0);
  const inbox = folders.find(({ name }) => name === 'INBOX');
  const isInboxMissing = flag & FolderFlag.FolderFlagInbox && !flagged.some(({ name }) => name === 'INBOX');
  const own = isInboxMissing && inbox ? [...flagged, inbox] : flagged;
  const below = own.flatMap((parent) =>
    folders.filter(({ name }) => name !== parent.name && name?.startsWith(parent.name ?? '')),
  );
  return [...new Set([...own, ...below])];
}

export interface FolderGroups<F> {
  readonly inbox: readonly F[];
  readonly sent: readonly F[];
  readonly drafts: readonly F[];
  readonly trash: readonly F[];
  readonly other: readonly F[];
}

/** Groups the folders of an account for its folder list. The first folder of a group is the special folder itself. */
export function groupFoldersForDisplay<F extends Folder>(folders: readonly F[] = []): FolderGroups<F> {
  const inbox = foldersWithFlag(FolderFlag.FolderFlagInbox, folders);
  const sent = foldersWithFlag(FolderFlag.FolderFlagSentMail, folders);
  const drafts = foldersWithFlag(FolderFlag.FolderFlagDrafts, folders);
  const trash = foldersWithFlag(FolderFlag.FolderFlagTrash, folders);
  const grouped = new Set([...inbox, ...sent, ...drafts, ...trash].map(({ name }) => name));
  return { inbox, sent, drafts, trash, other: folders.filter(({ name }) => !grouped.has(name)) };
}
