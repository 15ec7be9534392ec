import type { UnknownAction } from '@reduxjs/toolkit';
import type { DocumentFileEntry } from '../../types/documents';
import type { FileToCopy } from '../../types/fileRequests';
import type { FolderContents } from '../../types/messages';
import { DATA_PATHS } from '../dataPaths';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import type { AppThunk, RootState } from '../state';
import { notifySuccess } from '../user/notifySuccess';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';
import { selectArchiveDocuments } from './lists';
import { nearestRemainingRow } from './nearestRemainingRow';
import { trackSaving } from './trackSaving';

const ROUTE = '/documents';

/** Lists know a file by its path. */
export const listed = <File extends { readonly path: string }>(
  files: readonly File[] = [],
): (File & Pick<DocumentFileEntry, 'id'>)[] => files.map((file) => ({ ...file, id: file.path }));

/** Numbers of readings: the last one that has begun, and the one that the list shows. */
let [begun, shown] = [0, 0];
/** The folder as the list shows it. */
let listedFolder: Pick<FolderContents, 'mark' | 'count'> = {};

/** The rest of a list that comes in parts; nothing when the worker no longer has it. */
async function allFiles({ data = [], mark = '', count = 0 }: FolderContents) {
  const files = [...data];
  while (files.length < count) {
    const more = await invokeBackend('getMoreFiles', { mark, from: files.length });
    if (more.length === 0) return undefined;
    files.push(...more);
  }
  return files;
}

/**
 * The files of the documents folder, or a mark alone when the list shows them already. Neither comes when the folder could not be read,
 * or a later reading tells what lies there.
 */
const readArchive =
  (reading: number): AppThunk<Promise<FolderContents>> =>
  async (_, getState) => {
    for (;;) {
      const { mark: known, count: before } = listedFolder;
      // A run lists what it has made before the folder is read.
      const isListed = getState().documents.localDocuments.length === before;
      const folder = DATA_PATHS.DEFAULT_DOCUMENTS_DIR;
      const found = await invokeBackend('getChangedFolder', { folder, ...(isListed && { known }) });
      if (found.mark === undefined) return found;
      const data = found.data && (await allFiles(found));
      if (data) return { ...found, data };
      // An earlier reading may have changed the list in between, or taken the place of the rest.
      if (!found.data && found.mark === listedFolder.mark) return found;
      if (reading < begun) return { errorMsgs: found.errorMsgs };
    }
  };

/**
 * Reads the documents folder anew. When it cannot be read, the list stays as it was. What nobody has asked for neither shows
 * that it is under way nor tells of failures.
 */
export const reloadLocalDocuments =
  ({ isUnasked = false } = {}): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const reading = ++begun;
    const show = (action: UnknownAction) => void (isUnasked || dispatch(action));
    show(documentsActions.setDocumentsLoading(true));
    try {
      const { data, errorMsgs, mark, count } = await dispatch(readArchive(reading));
      // Answers may overtake each other.
      if (mark !== undefined && reading > shown) {
        shown = reading;
        if (data) {
          listedFolder = { mark, count };
          dispatch(documentsActions.saveLocalDocuments(listed(data)));
        }
      }
      show(notifyFailure(ROUTE, errorMsgs));
    } catch (error) {
      show(notifyFailure(ROUTE, error));
    } finally {
      show(documentsActions.setDocumentsLoading(false));
    }
  };

/** Where the archive is not shown: whoever saw nothing would save the files again. */
const tellSaved = (route: string, count: number, onlyName?: string): UnknownAction => {
  const title = onlyName
    ? `Сохранено в Архив: ${onlyName}`
    : `Сохранено файлов в Архив: ${count.toLocaleString('ru')}`;
  return notifySuccess(route, { title, operation: 'Сохранение в Архив' });
};

/** Copies files into the documents folder under free names. */
export const copyToArchive =
  (files: readonly FileToCopy[], route = ROUTE): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (files.length === 0) return;
    const isShown = () => route === ROUTE && getState().documents.departmentToDisplay === 'documents';
    await dispatch(
      withFailureNotice(route, async () => {
        const { errorMsgs, onlyName } = await dispatch(
          trackSaving(route, () => requestMain('copyFiles', files)),
        );
        dispatch(notifyFailure(route, errorMsgs));
        if (!isShown() && errorMsgs.length === 0) dispatch(tellSaved(route, files.length, onlyName));
      }),
    );
    await dispatch(reloadLocalDocuments({ isUnasked: true }));
  };

/** Deletes files of the documents folder for good. When the current row is among them, the next one becomes it. */
export const deleteFromArchive =
  (files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    await dispatch(
      withFailureNotice(ROUTE, async () => {
        const outcomes = await invokeBackend(
          'removeFiles',
          // Somebody may write into one of them while the user is asked.
          files.map(({ path, size, mtime }) => ({ path, size, mtime })),
        );
        const gone = outcomes.flatMap((outcome) => ('data' in outcome ? outcome.data.id : []));
        const documentId = remainingNeighbour(getState(), new Set(gone));
        dispatch(documentsActions.changeSelectedDocumentId({ fullRoute: ROUTE, documentId }));
        dispatch(documentsActions.removeLocalDocuments(gone));
        const errorMsgs = outcomes.flatMap((outcome) => ('errorMsgs' in outcome ? outcome.errorMsgs : []));
        dispatch(notifyFailure(ROUTE, errorMsgs));
      }),
    );
    // What others have deleted before is gone as well.
    await dispatch(reloadLocalDocuments({ isUnasked: true }));
  };

/** The current row, or else the nearest one that stays. */
function remainingNeighbour(state: RootState, gone: ReadonlySet<string>): string {
  const { ids } = selectArchiveDocuments(state);
  return (
    nearestRemainingRow(ids, state.documents.selectedDocumentId[ROUTE] ?? '', (id) => !gone.has(id)) ?? ''
  );
}
