import type { DataPaths } from '../../constants/dataPaths';
import type { SyncNotice } from '../syncProgress';

export interface WindowRequests {
  getDataPaths(): DataPaths;
}

export interface WindowPushes {
  /** The progress of a synchronisation, at most every 150 ms. */
  appNotification: SyncNotice;
}
