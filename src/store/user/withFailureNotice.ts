import type { AppThunk } from '../state';
import type { NoticePlace } from './errors';
import { notifyFailure } from './notifyFailure';

/** Does the work and gives back its result; what fails goes into the bell, and nothing comes back. */
export const withFailureNotice =
  <T>(place: NoticePlace, work: AppThunk<Promise<T>>): AppThunk<Promise<T | undefined>> =>
  async (dispatch, getState) => {
    try {
      return await work(dispatch, getState);
    } catch (error) {
      dispatch(notifyFailure(place, error));
      return undefined;
    }
  };
