import type { DocumentFileEntry } from '../../types/documents';
import { DATA_PATHS } from '../dataPaths';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { tellFailure } from '../user/tellFailure';
import { documentsActions } from './documentsSlice';

const ROUTE = '/documents';

/** Lists know a file by its path. */
export const listed = <File extends { readonly path: string }>(
  files: readonly File[] = [],
): (File & Pick<DocumentFileEntry, 'id'>)[] => files.map((file) => ({ ...file, id: file.path }));

/** Reads the documents folder anew. After a failure the list stays as it was. */
export const reloadLocalDocuments = (): AppThunk<Promise<void>> => async (dispatch) => {
  dispatch(documentsActions.setDocumentsLoading(true));
  try {
    const { data, errorMsgs } = await invokeBackend('getFilesFromFolder', DATA_PATHS.DEFAULT_DOCUMENTS_DIR);
    if (!errorMsgs?.length) dispatch(documentsActions.saveLocalDocuments(listed(data)));
    dispatch(tellFailure(ROUTE, errorMsgs));
  } catch (error) {
    dispatch(tellFailure(ROUTE, error));
  } finally {
    dispatch(documentsActions.setDocumentsLoading(false));
  }
};

/** Copies files into the documents folder under free names. */
export const copyToArchive =
  (paths: readonly string[], route = ROUTE): AppThunk<Promise<void>> =>
  async (dispatch) => {
    if (paths.length === 0) return;
    try {
      dispatch(tellFailure(route, await requestMain('copyFiles', paths)));
    } catch (error) {
      dispatch(tellFailure(route, error));
    }
    await dispatch(reloadLocalDocuments());
  };
