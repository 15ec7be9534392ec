import type { AppThunk } from '../state';
import type { NoticePlace } from './errors';
import { notifyFailure } from './notifyFailure';

/** Runs `work` and returns its result. If it fails, shows a notice at `place` and returns undefined. */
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
