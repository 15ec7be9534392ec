import type { FolderChanges, ProfileChanges } from '../../../types/mailResults';

/** A letter has been stored, and earlier versions of it are gone. */
export const changesOf = (
  accountId: number,
  folderId: number,
  previewId: number,
  removed: readonly FolderChanges[],
): ProfileChanges => ({
  accountId,
  folderChanges: [...removed, { folderId, recieved: [previewId], changed: [], removed: [] }],
});
