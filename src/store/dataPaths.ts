import type { DataPaths } from '../constants/dataPaths';
import { requestMain } from './requests/requestMain';

/** Paths of the program's folders and files. Filled before the window is drawn, because a page cannot determine them itself. */
export const DATA_PATHS = {} as DataPaths;

export async function loadDataPaths(): Promise<void> {
  Object.assign(DATA_PATHS, await requestMain('getDataPaths'));
}
