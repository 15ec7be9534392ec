import type { AppThunk } from '../state';
import { selectErrorRoute } from '../user/selectors';
import { tellFailure } from '../user/tellFailure';
import { requestMain } from './requestMain';

/** Shows a file in the system's file manager. That it is gone, or that there is no file manager, is told. */
export const revealInFolder =
  (path: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    try {
      await requestMain('revealInFolder', path);
    } catch (errors) {
      dispatch(tellFailure(selectErrorRoute(getState()), errors));
    }
  };
