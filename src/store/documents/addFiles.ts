import type { ServiceResult } from '../../types/errors';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { withPathAsId } from './archive';
import type { DocumentList } from './documentsState';

type Found = ServiceResult<DocumentList>;

/** Reads the files dropped on the window. A folder is replaced by all files in it. */
export async function findDropped(dropped: readonly File[]): Promise<Found> {
  const paths = await Promise.all(dropped.map((file) => window.quorvex.filePath(file)));
  return invokeBackend('getDroppedFiles', { paths: paths.filter(Boolean) });
}

/** Reads the files that the user chooses in the system's dialog. */
export async function findChosen(): Promise<Found> {
  const chosen = await requestMain('selectFilesInDialog', { props: ['multiSelections'] });
  return { ...chosen, data: withPathAsId(chosen?.data) };
}

/** Number of drops and choices whose files are still being read, by tab. Large folders and network drives take a while. */
const pendingReads = new Map<string, number>();
const count = (route: string, by: 1 | -1) => pendingReads.set(route, (pendingReads.get(route) ?? 0) + by);

export const areFilesToCome = (route: string): boolean => Boolean(pendingReads.get(route));

/** Returns the files that can be read, and shows errors in the tab `route`. */
const found =
  (route: string, find: () => Promise<Found>): AppThunk<Promise<DocumentList>> =>
  async (dispatch) => {
    count(route, 1);
    const { data, errorMsgs } = (await dispatch(withFailureNotice(route, find))) ?? {};
    count(route, -1);
    dispatch(notifyFailure(route, errorMsgs));
    return data ?? [];
  };

export const readDroppedFiles = (route: string, dropped: readonly File[]) =>
  found(route, () => findDropped(dropped));

export const chooseFiles = (route: string) => found(route, findChosen);
