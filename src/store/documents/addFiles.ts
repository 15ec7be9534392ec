import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { tellFailure } from '../user/tellFailure';
import { listed } from './archive';
import type { DocumentList } from './documentsState';

/**
 * What was dropped on the window, read in one go: a folder gives all that is in it. Whatever cannot be read is told under
 * `route`, and the rest is given.
 */
export const readDroppedFiles =
  (route: string, dropped: readonly File[]): AppThunk<Promise<DocumentList>> =>
  async (dispatch) => {
    try {
      const paths = await Promise.all(dropped.map((file) => window.quorvex.filePath(file)));
      const { data, errorMsgs } = await invokeBackend('getDroppedFiles', { paths: paths.filter(Boolean) });
      dispatch(tellFailure(route, errorMsgs));
      return data ?? [];
    } catch (error) {
      dispatch(tellFailure(route, error));
      return [];
    }
  };

/** What the user chooses in the system's dialog; nothing when it was cancelled. */
export const chooseFiles =
  (route: string): AppThunk<Promise<DocumentList>> =>
  async (dispatch) => {
    try {
      const chosen = await requestMain('selectFilesInDialog', { props: ['multiSelections'] });
      dispatch(tellFailure(route, chosen?.errorMsgs));
      return listed(chosen?.data);
    } catch (error) {
      dispatch(tellFailure(route, error));
      return [];
    }
  };
