import { readdir, rmdir, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR, DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import { joinInside } from '../../files';

/** Relative paths as stored in the database. Empty ones are skipped. */
type Paths = readonly (string | null | undefined)[];

async function removeFiles(base: string, files: Paths): Promise<void> {
  for (const file of files) {
    if (!file) continue;
    try {
      await unlink(joinInside(base, file));
    } catch (error) {
      console.error('Error while removing a file of a letter:', error);
    }
  }
}

export const removeMessagesFiles = (files: Paths): Promise<void> => removeFiles(DEFAULT_MESSAGES_DIR, files);
export const removeAttachmentsFiles = (files: Paths): Promise<void> =>
  removeFiles(DEFAULT_ATTACHMENTS_DIR, files);

/** Deletes all empty folders in `folder`, and `folder` itself if nothing is left in it. */
async function cleanEmptyFolders(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) if (entry.isDirectory()) await cleanEmptyFolders(join(folder, entry.name));
  // `rmdir` fails if the folder is not empty, so a file that was added just now is not lost.
  await rmdir(folder).catch(() => {});
}

/** Safe while letters are being stored: `writeFiles.ts` creates a missing folder again. */
export const cleanEmptyAttachmentsFolders = (): Promise<void> => cleanEmptyFolders(DEFAULT_ATTACHMENTS_DIR);
export const cleanEmptyMessagesFolders = (): Promise<void> => cleanEmptyFolders(DEFAULT_MESSAGES_DIR);
