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

/** Adds the `id` that lists need: the path. */
export const withPathAsId = <File extends { readonly path: string }>(
  files: readonly File[] = [],
): (File & Pick<DocumentFileEntry, 'id'>)[] => files.map((file) => ({ ...file, id: file.path }));

/**
 * Numbers of two reads of the folder: the last one that has started, and the one whose result the list shows. They keep a late
 * response from replacing a newer list.
 */
let [latestRead, shownRead] = [0, 0];
/** Hash and length of the list as it was last read from the folder. Results of runs may have been added since. */
let listedFolder: Pick<FolderContents, 'mark' | 'count'> = {};

/** Fetches the rest of a list that comes in chunks. Returns undefined if the backend worker no longer has it. */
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
 * Reads the folder of the Archive. Returns only `mark` if the list is up to date. Returns neither `mark` nor files if the folder
 * cannot be read, or if a later read has taken the place of this one.
 */
const readArchive =
  (reading: number): AppThunk<Promise<FolderContents>> =>
  async (_, getState) => {
    for (;;) {
      const { mark: known, count: before } = listedFolder;
      // `known` is the hash of the list as it was read from the folder. If a run has added its results since, request the whole
      // list.
      const isListed = getState().documents.localDocuments.length === before;
      const folder = DATA_PATHS.DEFAULT_DOCUMENTS_DIR;
      const found = await invokeBackend('getChangedFolder', { folder, ...(isListed && { known }) });
      if (found.mark === undefined) return found;
      const data = found.data && (await allFiles(found));
      if (data) return { ...found, data };
      // No files means that the folder has not changed since `known`. If the list still has this hash, it is up to date.
      // Otherwise another read has replaced the list, or the chunks that were still to be fetched, so read again.
      if (!found.data && found.mark === listedFolder.mark) return found;
      if (reading < latestRead) return { errorMsgs: found.errorMsgs };
    }
  };

/** Reloads the Archive. If that fails, the old list stays. With `isUnasked`, shows neither progress nor errors. */
export const reloadLocalDocuments =
  ({ isUnasked = false } = {}): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const reading = ++latestRead;
    const show = (action: UnknownAction) => void (isUnasked || dispatch(action));
    show(documentsActions.setDocumentsLoading(true));
    try {
      const { data, errorMsgs, mark, count } = await dispatch(readArchive(reading));
      // Responses may arrive in the wrong order. An older one must not replace the list.
      if (mark !== undefined && reading > shownRead) {
        shownRead = reading;
        if (data) {
          listedFolder = { mark, count };
          dispatch(documentsActions.saveLocalDocuments(withPathAsId(data)));
        }
      }
      show(notifyFailure(ROUTE, errorMsgs));
    } catch (error) {
      show(notifyFailure(ROUTE, error));
    } finally {
      show(documentsActions.setDocumentsLoading(false));
    }
  };

/** Tells users who do not see the Archive that their files were saved. Without this, they would save them again. */
const tellSaved = (route: string, count: number, onlyName?: string): UnknownAction => {
  const title = onlyName
    ? `Сохранено в Архив: ${onlyName}`
    : `Сохранено файлов в Архив: ${count.toLocaleString('ru')}`;
  return notifySuccess(route, { title, operation: 'Сохранение в Архив' });
};

/** Copies files into the Archive, with new names if theirs are taken. */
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

/** Permanently deletes files of the Archive. If the selected row is among them, selects the nearest one that is left. */
export const deleteFromArchive =
  (files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    await dispatch(
      withFailureNotice(ROUTE, async () => {
        const outcomes = await invokeBackend(
          'removeFiles',
          // With size and time, so that a file that changed while the user was asked is not deleted.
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
    // Files that other programs have deleted must disappear from the list as well.
    await dispatch(reloadLocalDocuments({ isUnasked: true }));
  };

/** Returns the id of the selected row, or else of the nearest one that is left. */
function remainingNeighbour(state: RootState, gone: ReadonlySet<string>): string {
  const { ids } = selectArchiveDocuments(state);
  return (
    nearestRemainingRow(ids, state.documents.selectedDocumentId[ROUTE] ?? '', (id) => !gone.has(id)) ?? ''
  );
}
