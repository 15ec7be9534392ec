import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { tellFailure } from '../user/tellFailure';
import type { DocumentList } from './documentsState';

/** Copies files into a folder that the user chooses. */
export const saveToFolder =
  (route: string, files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      await requestMain('saveUploadFile', { UploadedFile: files.map(({ path }) => ({ path })) });
    } catch (error) {
      dispatch(tellFailure(route, error));
    }
  };
