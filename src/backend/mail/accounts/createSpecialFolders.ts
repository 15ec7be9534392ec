import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ServerFolder } from '../../../../platform/mail/imap/types';
import type { SpecialFolderInfo } from '../../../types/mailFolder';

export interface CreatedFolders {
  /** The server's paths of the folders that it has for their purposes now, by their names. */
  readonly paths: ReadonlyMap<string, string>;
  /** Names of plain folders that were made in place of special ones and could not be deleted again. */
  readonly leftPlain: ReadonlySet<string>;
}

const findFor = (folders: readonly ServerFolder[], flag: number): ServerFolder | undefined =>
  folders.find(({ flags }) => flags & flag);

/**
 * Creates the special folders that the server lacks. Its list of folders says what has come of it: some servers make a
 * plain folder without a word. Such a one is deleted again, unless it was there before or holds letters.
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
