import type { AppThunk } from '../state';
import type { NoticePlace } from './errors';
import { tellFailure } from './tellFailure';

/** Does the work and gives back its result; what fails goes into the bell, and nothing comes back. */
export const telling =
  <T>(place: NoticePlace, work: AppThunk<Promise<T>>): AppThunk<Promise<T | undefined>> =>
  async (dispatch, getState) => {
    try {
      return await work(dispatch, getState);
    } catch (error) {
      dispatch(tellFailure(place, error));
      return undefined;
    }
  };
