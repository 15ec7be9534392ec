import type { FolderChanges, ProfileChanges } from '../../../types/mailResults';

/** Returns the changes that the window has to show after a letter was stored and its earlier versions were deleted. */
export const changesOf = (
  accountId: number,
  folderId: number,
  previewId: number,
  removed: readonly FolderChanges[],
): ProfileChanges => ({
  accountId,
  folderChanges: [...removed, { folderId, recieved: [previewId], changed: [], removed: [] }],
});
