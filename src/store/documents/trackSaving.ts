import type { AppThunk } from '../state';
import { documentsActions } from './documentsSlice';

/** Keeps the temp folder of a tab until `save` has ended, even if the tab is closed. */
export const trackSaving =
  <T>(route: string, save: () => Promise<T>): AppThunk<Promise<T>> =>
  async (dispatch, getState) => {
    const routes = () => getState().documents.savingRoutes;
    dispatch(documentsActions.setSavingRoutes([...routes(), route]));
    try {
      return await save();
    } finally {
      dispatch(documentsActions.setSavingRoutes(routes().toSpliced(routes().indexOf(route), 1)));
    }
  };
