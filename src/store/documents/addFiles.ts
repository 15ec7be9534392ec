import type { ServiceResult } from '../../types/errors';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { listed } from './archive';
import type { DocumentList } from './documentsState';

type Found = ServiceResult<DocumentList>;

/** What was dropped on the window, read in one go: a folder gives all that is in it. */
export async function findDropped(dropped: readonly File[]): Promise<Found> {
  const paths = await Promise.all(dropped.map((file) => window.quorvex.filePath(file)));
  return invokeBackend('getDroppedFiles', { paths: paths.filter(Boolean) });
}

/** What the user chooses in the system's dialog; nothing when it was cancelled. */
export async function findChosen(): Promise<Found> {
  const chosen = await requestMain('selectFilesInDialog', { props: ['multiSelections'] });
  return { ...chosen, data: listed(chosen?.data) };
}

/** By tab, how many times files were dropped or chosen that are not there yet: a large folder or a network drive takes its time. */
const underWay = new Map<string, number>();
const count = (route: string, by: 1 | -1) => underWay.set(route, (underWay.get(route) ?? 0) + by);

export const areFilesToCome = (route: string): boolean => Boolean(underWay.get(route));

/** Whatever cannot be read is told under `route`, and the rest is given. */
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
