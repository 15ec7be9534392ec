import type { AppThunk } from '../state';
import { selectErrorRoute } from '../user/selectors';
import { withFailureNotice } from '../user/withFailureNotice';
import { requestMain } from './requestMain';

/** Shows a file in the file manager of the system. If that fails, a notice tells why. */
export const viewFileInFolder =
  (path: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    await dispatch(
      withFailureNotice(selectErrorRoute(getState()), () => requestMain('viewFileInFolder', path)),
    );
  };
