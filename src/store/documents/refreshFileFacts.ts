import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { removeExtractedFiles } from './checkSignatures';
import type { DocumentList } from './documentsState';
import { documentsActions } from './documentsSlice';

/** Updates size and times of changed files in a tab, and removes what was extracted from their old versions. */
export const refreshFileFacts =
  (fullRoute: string, files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const known = files.flatMap(({ path, size, mtime, ctime }) =>
      ctime ? { path, size, mtime, ctime } : [],
    );
    if (known.length === 0) return;
    try {
      const paths = await invokeBackend('findChangedFiles', { files: known, isRoutine: true });
      if (paths.length === 0) return;
      const changed = new Set(paths);
      const stale = files.filter(({ path }) => changed.has(path));
      const fileId = stale.map(({ id }) => id);
      const now = await invokeBackend('readFilesAnew', paths);
      dispatch(removeExtractedFiles(fullRoute, fileId));
      dispatch(documentsActions.updateFileFacts({ fullRoute, now }));
    } catch {
      // If the backend worker fails, the rows keep their old size and times.
    }
  };
