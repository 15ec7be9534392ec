import type { AppThunk } from '../state';
import { selectErrorRoute } from '../user/selectors';
import { withFailureNotice } from '../user/withFailureNotice';
import { requestMain } from './requestMain';

/** Shows a file in the system's file manager. That it is gone, or that there is no file manager, is told. */
export const viewFileInFolder =
  (path: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    await dispatch(
      withFailureNotice(selectErrorRoute(getState()), () => requestMain('viewFileInFolder', path)),
    );
  };
