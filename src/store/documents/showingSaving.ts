import type { AppThunk } from '../state';
import { documentsActions } from './documentsSlice';

/** Nobody wonders earlier whether anything goes on. */
const SOON_MS = 300;

/**
 * Shows in the tab that its files are being saved. Many or large ones take a minute: whoever saw nothing until then would save them
 * again, or pull out the memory stick.
 */
export const showingSaving =
  <T>(route: string, save: () => Promise<T>): AppThunk<Promise<T>> =>
  async (dispatch, getState) => {
    const routes = () => getState().documents.savingRoutes;
    let isShown = false;
    const patience = setTimeout(() => {
      isShown = true;
      dispatch(documentsActions.setSavingRoutes([...routes(), route]));
    }, SOON_MS);
    try {
      return await save();
    } finally {
      clearTimeout(patience);
      if (isShown) dispatch(documentsActions.setSavingRoutes(routes().toSpliced(routes().indexOf(route), 1)));
    }
  };
