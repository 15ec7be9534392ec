import type { DataPaths } from '../constants/dataPaths';
import { requestMain } from './requests/requestMain';

/** The folders and files of the workstation; filled before the window is drawn, since a page cannot compute them. */
export const DATA_PATHS = {} as DataPaths;

export async function learnDataPaths(): Promise<void> {
  Object.assign(DATA_PATHS, await requestMain('getDataPaths'));
}
