import type { DocumentFileEntry } from '../../types/documents';
import { DATA_PATHS } from '../dataPaths';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import type { AppThunk, RootState } from '../state';
import { tellFailure } from '../user/tellFailure';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';
import { selectArchiveDocuments } from './lists';

const ROUTE = '/documents';

/** Lists know a file by its path. */
export const listed = <File extends { readonly path: string }>(
  files: readonly File[] = [],
): (File & Pick<DocumentFileEntry, 'id'>)[] => files.map((file) => ({ ...file, id: file.path }));

let lastReading = 0;

/** Reads the documents folder anew. When it cannot be read, the list stays as it was. */
export const reloadLocalDocuments = (): AppThunk<Promise<void>> => async (dispatch) => {
  const reading = ++lastReading;
  dispatch(documentsActions.setDocumentsLoading(true));
  try {
    const { data, errorMsgs } = await invokeBackend('getFilesFromFolder', DATA_PATHS.DEFAULT_DOCUMENTS_DIR);
    // A later reading knows better.
    if (data && reading === lastReading) dispatch(documentsActions.saveLocalDocuments(listed(data)));
    dispatch(tellFailure(ROUTE, errorMsgs));
  } catch (error) {
    dispatch(tellFailure(ROUTE, error));
  } finally {
    if (reading === lastReading) dispatch(documentsActions.setDocumentsLoading(false));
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

/** Deletes files of the documents folder for good. When the current row is among them, the next one becomes it. */
export const deleteFromArchive =
  (files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    try {
      const outcomes = await invokeBackend(
        'removeFiles',
        files.map(({ path }) => ({ path })),
      );
      const gone = outcomes.flatMap((outcome) => ('data' in outcome ? outcome.data.id : []));
      const documentId = remainingNeighbour(getState(), new Set(gone));
      dispatch(documentsActions.changeSelectedDocumentId({ fullRoute: ROUTE, documentId }));
      dispatch(documentsActions.removeLocalDocuments(gone));
      const errorMsgs = outcomes.flatMap((outcome) => ('errorMsgs' in outcome ? outcome.errorMsgs : []));
      dispatch(tellFailure(ROUTE, errorMsgs));
    } catch (error) {
      dispatch(tellFailure(ROUTE, error));
    }
    // What others have deleted before is gone as well.
    await dispatch(reloadLocalDocuments());
  };

/** The current row, or else the nearest one that stays: below it, then above. */
function remainingNeighbour(state: RootState, gone: ReadonlySet<string>): string {
  const { ids } = selectArchiveDocuments(state);
  const place = Math.max(0, ids.indexOf(state.documents.selectedDocumentId[ROUTE] ?? ''));
  return [...ids.slice(place), ...ids.slice(0, place).reverse()].find((id) => !gone.has(id)) ?? '';
}
