import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ServerFolder } from '../../../../platform/mail/imap/types';
import type { SpecialFolderInfo } from '../../../types/mailFolder';

export interface CreatedFolders {
  /** Paths of the special folders on the server, by their requested names. Folders that the server has refused are missing. */
  readonly paths: ReadonlyMap<string, string>;
  /** Names of ordinary folders that the server has created instead of special ones, and that could not be deleted. */
  readonly leftPlain: ReadonlySet<string>;
}

const findFor = (folders: readonly ServerFolder[], flag: number): ServerFolder | undefined =>
  folders.find(({ flags }) => flags & flag);

/**
 * Creates the special folders that the server lacks, then checks its folder list, because some servers silently create an
 * ordinary folder instead. Such a folder is deleted if it is new and empty.
 */
export async function createSpecialFolders(
  session: IMAPSession,
  wanted: readonly SpecialFolderInfo[],
): Promise<CreatedFolders> {
  const paths = new Map<string, string>();
  const leftPlain = new Set<string>();
  if (wanted.length === 0) return { paths, leftPlain };
  const before = await session.fetchAllFoldersAsync();
  for (const { name, flag } of wanted)
    if (!findFor(before, flag)) await session.createSpecialFolder(name, flag).catch(() => {});

  const folders = await session.fetchAllFoldersAsync();
  const isNew = ({ path }: ServerFolder) => !before.some((folder) => folder.path === path);
  for (const { name, flag } of wanted) {
    const found = findFor(folders, flag);
    if (found) paths.set(name, found.path);
    else if (folders.some((folder) => folder.path === name && isNew(folder)))
      await deleteIfEmpty(session, name).catch(() => leftPlain.add(name));
  }
  return { paths, leftPlain };
}

async function deleteIfEmpty(session: IMAPSession, path: string): Promise<void> {
  const { uidNext } = await session.folderStatusAsync(path);
  const letters = await session.fetchMessagesByUIDAsync(path, 1, uidNext);
  if (letters.length === 0) await session.deleteFolder(path);
}
